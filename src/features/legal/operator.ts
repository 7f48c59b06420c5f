/** Who runs the app, as the consent notice and both agreements name them. Placeholders until the operator sets them. */
export const Operator = {
  name: 'Velmora 公司',
  email: 'support@mirt.invalid',
  website: 'www.mirt.invalid',
} as const
