/** What the dialog says about a figure whose label was pressed. */
export interface MetricHelp {
  label: string
  help: string
}
