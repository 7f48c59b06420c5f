import type { PickedFile } from '@/platform/files/pickedFile'
import { workInSlices } from '@/utils/slices'

const FNV_OFFSET = 2166136261
const FNV_PRIME = 16777619

/** Tells whether two picks are the same file. Two cheap hashes: it guards against mistakes, not against attacks. */
export async function fileFingerprint(file: Pick<PickedFile, 'name' | 'size'>, content: ArrayBuffer): Promise<string> {
  const bytes = new Uint8Array(content)
  const hashes = Int32Array.of(FNV_OFFSET, 0)
  await workInSlices(bytes.length, (from, to) => {
    let fnv = hashes[0]
    let polynomial = hashes[1]
    for (let index = from; index < to; index++) {
      fnv = Math.imul(fnv ^ bytes[index], FNV_PRIME)
      polynomial = (Math.imul(polynomial, 31) + bytes[index]) | 0
    }
    hashes.set([fnv, polynomial])
  })
  return [file.name, file.size, hashes[0] >>> 0, hashes[1] >>> 0].join('\0')
}
