const Entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Safe between tags and inside a quoted attribute. */
export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, character => Entities[character])
}

/** Undoes `escapeHtml`, and knows no other entities. */
export function unescapeHtml(html: string): string {
  const characterOf = (entity: string) => Object.keys(Entities).find(character => Entities[character] === entity)
  return html.replace(/&#?\w+;/g, entity => characterOf(entity) ?? entity)
}
