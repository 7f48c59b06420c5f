/*
 * Packs named contents into an uncompressed ZIP archive and reads an archive back into a map, all
 * in memory. `zip` writes each file behind a local header and notes its offset in a directory
 * record; the directory and the end record follow the last file. `unzip` goes the other way: it
 * finds the end record from the back, walks the directory and follows each offset to the data. It
 * also inflates entries that are not stored plainly.
 */
import { inflateRawSync } from 'node:zlib'
import { crc32 } from '../core/crc32'

/** A name that ends in "/" is a directory. */
export type ZipEntry = [name: string, content: Buffer | string]

const VERSION = 20
const NAMES_ARE_UTF8 = 0x800
const STORED = 0
/** 1 January 2025 as a DOS date. */
const FILE_DATE = (45 << 9) | (1 << 5) | 1

/**
 * Lays the values side by side in little-endian order: `numbers(2, 20, 0x800)` gives the bytes 14
 * 00 00 08. A value too large for its width throws, so `zip` fails at 65536 entries.
 */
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
    // These 26 bytes are the same in the local header and in the directory record. The length
    // stands twice because stored data is as long packed as unpacked.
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
    // A file of 3 bytes named "a.txt" takes 30 + 5 + 3 = 38 bytes, so the next one starts at 38.
    // After the loop this is where the directory begins.
    offset += file.length
  }
  const directory = Buffer.concat(index)
  const counts = numbers(2, 0, 0, entries.length, entries.length)
  const end = [numbers(4, 0x06054b50), counts, numbers(4, directory.length, offset), numbers(2, 0)]
  return Buffer.concat([...files, directory, ...end])
}

/** The files of an archive by name. Throws when it is none. */
export function unzip(archive: Buffer): Map<string, Buffer> {
  const end = archive.lastIndexOf(numbers(4, 0x06054b50))
  const files = new Map<string, Buffer>()
  let entry = archive.readUInt32LE(end + 16)
  for (let left = archive.readUInt16LE(end + 10); left > 0; left--) {
    const [nameLength, extraLength, commentLength] = [28, 30, 32].map(field => archive.readUInt16LE(entry + field))
    const header = archive.readUInt32LE(entry + 42)
    // The local header has its own name and extra lengths, and the extra one may differ from the
    // directory's, so both are read again here.
    const start = header + 30 + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28)
    const data = archive.subarray(start, start + archive.readUInt32LE(entry + 20))
    const name = archive.toString('utf8', entry + 46, entry + 46 + nameLength)
    // Stored data is a view into the archive, so a write to one shows in the other. Of two entries
    // with the same name the later one stays.
    files.set(name, archive.readUInt16LE(entry + 10) === STORED ? data : inflateRawSync(data))
    entry += 46 + nameLength + extraLength + commentLength
  }
  return files
}
