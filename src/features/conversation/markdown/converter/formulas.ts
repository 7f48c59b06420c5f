const Command = /\\[a-z{},;:!|\\]/i
const MarkupOrLink = /\*\*|__|\]\(/
const Subscript = /\S_[a-z\d{]/i
/** "$x$": nothing in it needs help, but its second dollar sign must not begin another formula. */
const Plain = /^[a-z(][a-z\d+\-*/=^(){}., ]*$/i
const ClauseEnd = /[\n，。；！？]/
/** What has begun at the end of an arriving text, without the marks that close a bold text around it. */
const Unfinished = /^[^\s\d*[][^*[]*(?=\**$)/

const isBlankAt = (text: string, at: number) => text.charAt(at).trim() === ''

/** "$5 和 $6": the sign of a price touches what follows, and only that. */
function isEnclosed(inside: string, after: string): boolean {
  if (inside.endsWith('\\') || (/^\d/.test(inside) && /^\d/.test(after))) return false
  return isBlankAt(inside, 0) === isBlankAt(inside, inside.length - 1)
}

function isFormula(text: string): boolean {
  if (text.includes('\ue000')) return false
  return Command.test(text) || (Subscript.test(text) && !MarkupOrLink.test(text) && !ClauseEnd.test(text.trim()))
}

/** Replaces the formulas between dollar signs: "$w_i$" without its underscore would be another variable. */
export function replaceFormulas(text: string, write: (formula: string) => string): string {
  const [before, ...stretches] = text.split('$')
  let result = before
  for (let index = 0; index < stretches.length; index++) {
    const inside = stretches[index]
    const after = stretches[index + 1] as string | undefined
    if (after === undefined) {
      const begun = Unfinished.exec(inside)?.[0] ?? ''
      result += isFormula(begun) ? write(`$${begun}`) + inside.slice(begun.length) : `$${inside}`
    } else if (isEnclosed(inside, after) && (isFormula(inside) || Plain.test(inside))) {
      result += write(`$${inside}$`) + after
      index++
    } else result += `$${inside}`
  }
  return result
}
