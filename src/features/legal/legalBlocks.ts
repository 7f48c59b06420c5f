interface LegalRun {
  text: string
  isBold: boolean
}

export interface LegalBlock {
  kind: 'title' | 'heading' | 'paragraph' | 'break'
  runs: LegalRun[]
}

function runsOf(text: string): LegalRun[] {
  const pieces = text.split('**').map((piece, index) => ({ text: piece, isBold: index % 2 === 1 }))
  return pieces.filter(run => run.text)
}

function blockOf(line: string): LegalBlock {
  if (line.startsWith('# ')) return { kind: 'title', runs: runsOf(line.slice(2)) }
  if (line.startsWith('## ')) return { kind: 'heading', runs: runsOf(line.slice(3)) }
  return { kind: line ? 'paragraph' : 'break', runs: runsOf(line) }
}

/**
 * Reads a legal text, which is written so that a lawyer can edit it: one paragraph a line, "# " before the title,
 * "## " before a heading, "**" around what is bold, and an empty line between groups.
 */
export function legalBlocks(wording: string): LegalBlock[] {
  return wording.trim().split('\n').map(blockOf)
}
