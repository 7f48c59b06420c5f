/*
 * Shows the iOS document picker and copies what the user chose into the app's own document folder,
 * by sending Objective-C messages through the bridge. The delegate's callbacks settle one promise:
 * picked documents resolve it, a cancel rejects it. Only then are the documents copied, one after
 * another and without a pause, each inside its own period of granted access. However the pick
 * ends, the picker is dismissed and both native objects are released a moment later.
 */
import { attempt } from '@/utils/attempt'
import { safeFileName } from './fileNames'
import { assertCopyableSize, copyFolderName, type NoteCopy } from './pickedCopies'
import { pickCancelled, type PickedFile } from './pickedFile'

/**
 * In this mode the documents stay where they are, outside the app's own folders, so `copyDocument`
 * has to ask for access to each.
 */
const OPEN_MODE = 1
const FULL_SCREEN = 0

type NativeObject = object

/** The bridge to Objective-C as it really is: its declared types know neither selectors nor several arguments. */
interface Bridge {
  newObject(className: string): NativeObject
  implements(protocol: string, methods: Record<string, (...args: NativeObject[]) => void>): NativeObject
  invoke<Result>(target: NativeObject | string, selector: string, ...args: unknown[]): Result
  deleteObject(object: NativeObject): void
}

/** The picker holds its delegate weakly; without this reference it could be collected while the picker shows. */
let delegate: NativeObject | undefined

/**
 * Looked up at each call, so that this module can be loaded where `plus` does not exist.
 */
const bridge = () => plus.ios as unknown as Bridge

/** Sends a message to an object, or to the class of that name. */
function send<Result = NativeObject>(target: NativeObject | string, selector: string, ...args: unknown[]): Result {
  return bridge().invoke<Result>(target, selector, ...args)
}

function topViewController(): NativeObject {
  // A controller that already presents another cannot present the picker, so the walk goes up to
  // the last one shown.
  let top = send(send(send('UIApplication', 'sharedApplication'), 'keyWindow'), 'rootViewController')
  for (;;) {
    const presented = send<NativeObject | null>(top, 'presentedViewController')
    if (!presented) return top
    top = presented
  }
}

function createPicker(count: number): NativeObject {
  const allocated = bridge().newObject('UIDocumentPickerViewController')
  // An initialiser may return another object than the allocated one, so only its result is used
  // from here on.
  const picker = send(allocated, 'initWithDocumentTypes:inMode:', ['public.item'], OPEN_MODE)
  send(picker, 'setAllowsMultipleSelection:', count > 1)
  send(picker, 'setModalPresentationStyle:', FULL_SCREEN)
  return picker
}

function copyDocument(url: NativeObject, index: number, noteCopy: NoteCopy): PickedFile {
  // Each granted access must be given back exactly once, and one that was not granted not at all;
  // hence the flag for the `finally` below.
  const hasAccess = send<boolean>(url, 'startAccessingSecurityScopedResource')
  try {
    const fileManager = send('NSFileManager', 'defaultManager')
    const name = send<string>(url, 'lastPathComponent')
    const source = send<string>(url, 'path')
    const attributes = send(fileManager, 'attributesOfItemAtPath:error:', source, null)
    const size = Number(send(attributes, 'objectForKey:', 'NSFileSize'))
    assertCopyableSize(name, size)

    // The index keeps documents of the same name in separate folders. A slash at the end is cut
    // off, as one is added here.
    const folder = `${plus.io.convertLocalFileSystemURL('_doc/').replace(/\/$/, '')}/${copyFolderName(index)}`
    const makeFolder = 'createDirectoryAtPath:withIntermediateDirectories:attributes:error:'
    // The `true` creates missing parent folders too, and lets a folder that already exists count
    // as success.
    if (!send<boolean>(fileManager, makeFolder, folder, true, null, null)) throw new Error('无法准备文件缓存目录')
    const target = `${folder}/${safeFileName(name)}`
    // Noted before copying, so that whatever a failed copy leaves is known as well.
    const path = noteCopy(target)
    if (!send<boolean>(fileManager, 'copyItemAtPath:toPath:error:', source, target, null)) {
      throw new Error('无法复制所选文档')
    }
    return { name, size, path }
  } finally {
    if (hasAccess) send(url, 'stopAccessingSecurityScopedResource')
  }
}

/** Not at once: the picker is still inside its call to the delegate. */
function releaseLater(objects: (NativeObject | undefined)[]): void {
  setTimeout(() => objects.forEach(object => object && attempt(() => bridge().deleteObject(object))), 0)
}

export async function pickIosDocuments(count: number, noteCopy: NoteCopy): Promise<PickedFile[]> {
  let picker: NativeObject | undefined
  try {
    const urls = await new Promise<NativeObject>((resolve, reject) => {
      try {
        picker = createPicker(count)
        // The callbacks only settle the promise; size checks and copying wait until the picker's
        // call has returned.
        delegate = bridge().implements('UIDocumentPickerDelegate', {
          'documentPicker:didPickDocumentsAtURLs:': (_picker, picked) => resolve(picked),
          'documentPickerWasCancelled:': () => reject(pickCancelled()),
        })
        send(picker, 'setDelegate:', delegate)
        send(topViewController(), 'presentViewController:animated:completion:', picker, true, null)
      } catch (failure) {
        // What the bridge throws need not be an `Error`; callers get one in either case.
        reject(failure instanceof Error ? failure : new Error('无法打开系统文档选择器'))
      }
    })
    const length = Math.min(count, send<number>(urls, 'count'))
    // The first failure throws out of the loop, so later documents are not touched and the pick
    // gives no files.
    return Array.from({ length }, (_, index) => copyDocument(send(urls, 'objectAtIndex:', index), index, noteCopy))
  } finally {
    // There is no picker if its creation failed.
    attempt(() => picker && send(picker, 'dismissViewControllerAnimated:completion:', true, null))
    // The list takes hold of the delegate before the next line clears the variable, so the delayed
    // release still reaches it.
    releaseLater([delegate, picker])
    delegate = undefined
  }
}
