/*
 * Draws a 640 by 320 PNG once, when the module loads, and describes it in a record whose id is the
 * SHA-256 of its bytes. Each pixel gets a palette index from colourAt, drawChart lays the indices
 * out in rows and deflates them, and pngChunk frames each part. There is no random or timed input,
 * so every picture event that carries the record names the same image.
 */
import { createHash } from 'node:crypto'
import { deflateSync } from 'node:zlib'
import { crc32 } from '../../core/crc32'

const WIDTH = 640
const HEIGHT = 320
const GRID_STEP = 64
const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
const Palette = { paper: [255, 255, 255], grid: [229, 231, 235], area: [254, 226, 226], line: [220, 38, 38] }
const [PAPER, GRID, AREA, LINE] = [0, 1, 2, 3]

/**
 * Twelve bytes surround the data: length, type and CRC, four each. The CRC covers type and data
 * but not the length, hence subarray(4, -4). The 13-byte header gives a 25-byte chunk with its CRC
 * at 21.
 */
function pngChunk(type: string, data: Buffer): Buffer {
  const chunk = Buffer.alloc(data.length + 12)
  chunk.writeUInt32BE(data.length)
  chunk.write(type, 4)
  data.copy(chunk, 8)
  chunk.writeUInt32BE(crc32(chunk.subarray(4, -4)), data.length + 8)
  return chunk
}

/**
 * y grows downwards, so a falling curveY is a rising curve: 250 at x = 0, about 53 at the right
 * edge. The line is tested first so that the grid never cuts it.
 */
function colourAt(x: number, y: number): number {
  const curveY = 250 - x * 0.27 + 26 * Math.sin(x / 58) + 9 * Math.sin(x / 17) + 3 * Math.sin(x / 5)
  if (Math.abs(y - curveY) < 2) return LINE
  if (x % GRID_STEP === 0 || y % GRID_STEP === 0) return GRID
  return y > curveY ? AREA : PAPER
}

function drawChart(): Buffer {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(WIDTH)
  header.writeUInt32BE(HEIGHT, 4)
  // Eight bits a pixel, read through a palette.
  header.set([8, 3], 8)

  // Every row begins with a filter byte, left at 0.
  const rows = Buffer.alloc((WIDTH + 1) * HEIGHT)
  for (let y = 0; y < HEIGHT; y++) {
    // The extra 1 skips the row's filter byte: pixel (0, 1) lands at 1 * 641 + 0 + 1 = 642. The
    // indices must follow the order of the entries in Palette, which becomes the PLTE chunk.
    for (let x = 0; x < WIDTH; x++) rows[y * (WIDTH + 1) + x + 1] = colourAt(x, y)
  }
  return Buffer.concat([
    PNG_SIGNATURE,
    pngChunk('IHDR', header),
    pngChunk('PLTE', Buffer.from(Object.values(Palette).flat())),
    pngChunk('IDAT', deflateSync(rows)),
    pngChunk('IEND', Buffer.alloc(0)),
  ])
}

/** The one picture the agent can draw: a rising net value curve. */
export const chartBytes = drawChart()

export const ChartImage = {
  content_index: 0,
  image_id: createHash('sha256').update(chartBytes).digest('hex'),
  mime_type: 'image/png',
  size_bytes: chartBytes.length,
}
