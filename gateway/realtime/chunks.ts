import { randomUUID } from 'node:crypto'

export const CHUNK_BYTES = 32_768
export const MAX_FRAME_BYTES = 2_097_152

/** The frames that carry `text` in chunks. The cuts fall between bytes, also inside a character. */
export function chunkFrames(text: string, id: string = randomUUID()): object[] {
  const bytes = Buffer.from(text)
  const total = Math.ceil(bytes.length / CHUNK_BYTES)
  const chunks = Array.from({ length: total }, (_, index) => ({
    type: 'blob.chunk',
    id,
    index,
    data: bytes.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES).toString('base64'),
  }))
  return [{ type: 'blob.begin', id, bytes: bytes.length, total }, ...chunks, { type: 'blob.end', id }]
}
