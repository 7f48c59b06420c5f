/** The platform's own full-screen picture viewer. */
import { attempt, ignore } from '@/utils/attempt'
import { isWeixinPlatform } from './probes'

declare const wx: { env: { USER_DATA_PATH: string } }

const DATA_ADDRESS = /^data:image\/(\w+);base64,/

let lastCopy = ''
let copyCount = 0

/** The mini-program's viewer takes no data address. It caches by path, so each copy gets a new one. */
function copyToFile(source: string): string {
  const header = DATA_ADDRESS.exec(source)
  if (!header) return source
  const files = uni.getFileSystemManager()
  if (lastCopy) attempt(() => files.unlinkSync(lastCopy))
  lastCopy = `${wx.env.USER_DATA_PATH}/picture-${++copyCount}.${header[1]}`
  files.writeFileSync(lastCopy, source.slice(header[0].length), 'base64')
  return lastCopy
}

export function showSystemPicture(source: string): void {
  attempt(() => {
    const address = isWeixinPlatform() ? copyToFile(source) : source
    uni.previewImage({ urls: [address], current: address, fail: ignore })
  })
}
