/** Where the keyboard goes when the control that had it is gone. */
export const FocusTargets = {
  openButton: 'button[aria-label="打开工作区"]',
  closeButton: 'button[aria-label="收起工作区"]',
  currentTab: '.tab-strip [role="tab"][aria-selected="true"]',
}
