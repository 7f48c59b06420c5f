/** What the user types in place of a message. */
export const CommandNames = {
  new: '/new',
  stop: '/stop',
  clone: '/clone',
  compact: '/compact',
  createSkill: '/create_skill',
} as const
