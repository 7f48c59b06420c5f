import { attempt } from '@/utils/attempt'
import { clamp } from '@/utils/values'
import { isAndroidApp, isIosApp, isWeixinPlatform } from '../probes'
import { pickAndroidDocuments } from './androidPicker'
import { pickIosDocuments } from './iosPicker'
import { withPickedCopies } from './pickedCopies'
import type { PickedFile } from './pickedFile'
import { chooseMessageFiles } from './weixinFiles'

const MAX_NATIVE_DOCUMENTS = 10

let isPickerOpen = false

async function pickNativeDocuments(count: number): Promise<PickedFile[]> {
  if (isPickerOpen) throw new Error('文件选择器已打开')
  if (!attempt(() => plus)) throw new Error('原生文件选择器尚未就绪')
  if (!isAndroidApp() && !isIosApp()) throw new Error('当前平台不支持原生文档选择')

  const pick = isAndroidApp() ? pickAndroidDocuments : pickIosDocuments
  isPickerOpen = true
  try {
    return await withPickedCopies(noteCopy => pick(clamp(count, 1, MAX_NATIVE_DOCUMENTS), noteCopy))
  } catch (failure) {
    throw failure instanceof Error ? failure : new Error('读取所选文档失败')
  } finally {
    isPickerOpen = false
  }
}

/** Lets the user pick up to `count` files; fails when they cancel. Hand the paths to `removePickedCopies` in the end. */
export function chooseFiles(count: number): Promise<PickedFile[]> {
  return isWeixinPlatform() ? chooseMessageFiles(count) : pickNativeDocuments(count)
}

/** A pick ends however its chooser is closed. Only older browsers don't tell. */
export const IS_END_OF_PICK_CERTAIN: boolean = true

/** Safari ignores a chooser that is opened later than in the user's press, without any event. */
export const OPENS_ONLY_IN_PRESS: boolean = false
