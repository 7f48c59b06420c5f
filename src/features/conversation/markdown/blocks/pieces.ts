/**
 * Long tables and code are drawn in pieces. While an answer arrives only the last piece changes, so a new row costs
 * no more in a long table than in a short one. No piece is too big for the mini-program to send to its view.
 */

/** Remembers what was made of a text in the last round, so that only new text is converted. */
export interface PieceMemory {
  startRound(): void
  /** Keys of different things must differ. */
  recall<Piece>(key: string, make: () => Piece): Piece
}

const MAX_CHARACTERS = 8000
const MAX_CODE_LINES = 100
const MAX_TABLE_ROWS = 32
const MAX_TABLE_CELLS = 256

export function createPieceMemory(): PieceMemory {
  let earlier = new Map<string, unknown>()
  let current = new Map<string, unknown>()
  return {
    startRound() {
      earlier = current
      current = new Map()
    },
    recall<Piece>(key: string, make: () => Piece) {
      const piece = (current.get(key) ?? earlier.get(key) ?? make()) as Piece
      current.set(key, piece)
      return piece
    },
  }
}

/** Cuts only after full pieces, so the cuts stay where they are when more lines follow. */
function cutIntoPieces(lines: readonly string[], maxLines: number, minCharacters = 0): string[][] {
  const pieces: string[][] = []
  let characters = 0
  for (const line of lines) {
    const last = pieces[pieces.length - 1]
    const isFull = last?.length >= maxLines || characters >= MAX_CHARACTERS
    if (last && (!isFull || characters < minCharacters)) last.push(line)
    else {
      pieces.push([line])
      characters = 0
    }
    characters += line.length
  }
  return pieces
}

export function codePieces(lines: readonly string[]): string[][] {
  return cutIntoPieces(lines, MAX_CODE_LINES)
}

/** Each piece knows all columns. Short rows share one, or thousands of them would cost far more than their text. */
export function rowPieces(lines: readonly string[], columns: number): string[][] {
  const maxRows = Math.max(1, Math.min(MAX_TABLE_ROWS, Math.floor(MAX_TABLE_CELLS / columns)))
  return cutIntoPieces(lines, maxRows, columns)
}
