/**
 * Tables and code are drawn in pieces. Only the last one changes while rows or lines arrive, so another costs the same at
 * any length, and no piece is too big for the mini-program to send to its view.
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
function cutIntoPieces(lines: readonly string[], maxLines: number): string[][] {
  const pieces: string[][] = []
  let room = 0
  for (const line of lines) {
    const last = pieces[pieces.length - 1]
    if (last && last.length < maxLines && room > 0) last.push(line)
    else {
      pieces.push([line])
      room = MAX_CHARACTERS
    }
    room -= line.length
  }
  return pieces
}

export function codePieces(lines: readonly string[]): string[][] {
  return cutIntoPieces(lines, MAX_CODE_LINES)
}

export function rowPieces(lines: readonly string[], columns: number): string[][] {
  return cutIntoPieces(lines, Math.max(1, Math.min(MAX_TABLE_ROWS, Math.floor(MAX_TABLE_CELLS / columns))))
}
