import { ignore } from '@/utils/attempt'
import { resolveNativePath } from './nativeFileSystem'
import { weixinFileSystem } from './weixinFiles'

/** Outside the web. A file that cannot be removed is left to the system, which clears its cache by itself. */
export function removeTemporaryFile(path: string): void {
  const removal =
    weixinFileSystem()?.remove(path) ?? resolveNativePath(path).then(entry => entry.remove(ignore, ignore))
  removal.catch(ignore)
}
