import { crc32 } from '../core/crc32'

/** A name that ends in "/" is a directory. */
export type ZipEntry = [name: string, content: Buffer | string]

const VERSION = 20
const NAMES_ARE_UTF8 = 0x800
const STORED = 0
/** 1 January 2025 as a DOS date. */
const FILE_DATE = (45 << 9) | (1 << 5) | 1

function numbers(width: 2 | 4, ...values: number[]): Buffer {
  const bytes = Buffer.alloc(width * values.length)
  values.forEach((value, index) => bytes.writeUIntLE(value, index * width, width))
  return bytes
}

/** An archive without compression. */
export function zip(entries: ZipEntry[]): Buffer {
  const files: Buffer[] = []
  const index: Buffer[] = []
  let offset = 0
  for (const [path, content] of entries) {
    const [name, data] = [Buffer.from(path), Buffer.from(content)]
    const description = Buffer.concat([
      numbers(2, VERSION, NAMES_ARE_UTF8, STORED, 0, FILE_DATE),
      numbers(4, crc32(data), data.length, data.length),
      numbers(2, name.length, 0),
    ])
    const file = Buffer.concat([numbers(4, 0x04034b50), description, name, data])
    index.push(
      numbers(4, 0x02014b50),
      numbers(2, VERSION),
      description,
      numbers(2, 0, 0, 0),
      numbers(4, 0, offset),
      name,
    )
    files.push(file)
    offset += file.length
  }
  const directory = Buffer.concat(index)
  const counts = numbers(2, 0, 0, entries.length, entries.length)
  const end = [numbers(4, 0x06054b50), counts, numbers(4, directory.length, offset), numbers(2, 0)]
  return Buffer.concat([...files, directory, ...end])
}
