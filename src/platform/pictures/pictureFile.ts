/** Pictures that are too large for an update of the mini-program's view, which refuses more than 1 MB. */
import { ignore } from '@/utils/attempt'
import { uniqueId } from '@/utils/uniqueId'
import { decodeDataUrl } from '../files/dataUrl'
import { weixinFileSystem, weixinUserFolder } from '../files/weixinFiles'
import { isWeixinPlatform } from '../probes'

const MAX_ADDRESS_LENGTH = 200_000
const PREFIX = 'shown-picture'

let removingLeftovers: Promise<unknown> | undefined

export function needsPictureFile(source: string): boolean {
  return source.length > MAX_ADDRESS_LENGTH && source.startsWith('data:') && isWeixinPlatform()
}

/** The path of a file with the picture of a data address. Remove it when it is shown no longer. */
export async function writePictureFile(source: string): Promise<string> {
  const files = weixinFileSystem()
  const folder = weixinUserFolder()
  if (!files || !folder) throw new Error('There is no folder for files.')

  // An app that the system has ended could not remove its own, and they would fill the quota.
  removingLeftovers ??= files
    .list(folder)
    .then(names =>
      Promise.all(names.filter(name => name.startsWith(PREFIX)).map(name => files.remove(`${folder}/${name}`))),
    )
    .catch(ignore)
  await removingLeftovers

  const [, format] = /^data:image\/(\w+)/.exec(source) ?? []
  const path = `${folder}/${uniqueId(PREFIX)}.${format}`
  await files.write(path, await decodeDataUrl(source))
  return path
}
