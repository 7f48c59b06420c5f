/** What follows the sent words, which were trimmed; undefined when the draft does not begin with them. */
export function restAfter(sentText: string, draft: string): string | undefined {
  const [words, typed] = [sentText.trim(), draft.trimStart()]
  if (!words) return draft
  return typed.startsWith(words) ? typed.slice(words.length).trimStart() : undefined
}
