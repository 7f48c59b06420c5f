/*
 * Lets the user pick documents in Android's system chooser and copies each one into the app's
 * cache folder, working on Java objects through the bridge. A pick starts the chooser, waits for
 * the activity's result, reads the document addresses out of it and then handles them one after
 * another: ask for name and size, make a folder, note the path, copy the bytes. The activity's
 * result handler is shared with the rest of the app, so it is replaced only while the chooser
 * shows. A cancel, a document over the limit or a failed read rejects the whole pick.
 */
import { attempt } from '@/utils/attempt'
import { callJava, mainActivity, type JavaObject } from '../androidBridge'
import { safeFileName } from './fileNames'
import { assertCopyableSize, copyFolderName, type NoteCopy } from './pickedCopies'
import { pickCancelled, type PickedFile } from './pickedFile'

const REQUEST_CODE = 52173
/**
 * Android reports success as -1 and a cancel as 0, so a test for a positive code would refuse each
 * good result.
 */
const RESULT_OK = -1
const FLAG_GRANT_READ_URI_PERMISSION = 1
/**
 * Also bounds how far a copy can run past the size limit before it is stopped: by one step, 1 MiB.
 */
const COPY_STEP_BYTES = 1024 * 1024

type ResultHandler = (requestCode: number, resultCode: number, data: JavaObject | null) => void
type Activity = JavaObject & { onActivityResult?: ResultHandler }

function newJava(className: string, ...args: unknown[]): JavaObject {
  // Like `invoke`, it takes any number of arguments, which its declared type does not say.
  return (plus.android as unknown as { newObject(...all: unknown[]): JavaObject }).newObject(className, ...args)
}

function openDocumentIntent(count: number): JavaObject {
  const intent = newJava('android.content.Intent', 'android.intent.action.OPEN_DOCUMENT')
  callJava(intent, 'setType', '*/*')
  callJava(intent, 'addCategory', 'android.intent.category.OPENABLE')
  // The chooser learns only "one" or "several", never the number; `documentAddresses` cuts the
  // surplus.
  if (count > 1) callJava(intent, 'putExtra', 'android.intent.extra.ALLOW_MULTIPLE', true)
  callJava(intent, 'addFlags', FLAG_GRANT_READ_URI_PERMISSION)
  return intent
}

/** The activity has one result handler for the whole app, so results of other requests are passed on. */
function startForResult(activity: Activity, intent: JavaObject): Promise<JavaObject> {
  return new Promise((resolve, reject) => {
    const previous = activity.onActivityResult
    activity.onActivityResult = (requestCode, resultCode, data) => {
      if (requestCode !== REQUEST_CODE) return previous?.call(activity, requestCode, resultCode, data)
      // Put back before the promise settles, so that a next pick doesn't take this handler for the
      // app's own.
      activity.onActivityResult = previous
      if (resultCode === RESULT_OK && data) resolve(data)
      else reject(pickCancelled())
    }
    try {
      callJava(activity, 'startActivityForResult', intent, REQUEST_CODE)
    } catch (failure) {
      // A chooser that failed to start sends no result, so the handler has to be put back here.
      activity.onActivityResult = previous
      reject(failure)
    }
  })
}

function documentAddresses(result: JavaObject, count: number): JavaObject[] {
  const clip = callJava<JavaObject | null>(result, 'getClipData')
  if (!clip) return [callJava(result, 'getData')]
  // Several documents come as clip data, a lone one may come as plain data. With a count of 2 and
  // 3 picked, the first 2 are taken.
  const length = Math.min(count, callJava<number>(clip, 'getItemCount'))
  return Array.from({ length }, (_, index) => callJava(callJava(clip, 'getItemAt', index), 'getUri'))
}

function describeDocument(resolver: JavaObject, address: JavaObject): { name?: string; size?: number } {
  const cursor = callJava<JavaObject | null>(resolver, 'query', address, null, null, null, null)
  if (!cursor) return {}
  const column = <Value>(name: string, getter: string) => {
    const index = callJava<number>(cursor, 'getColumnIndex', name)
    // A provider may lack a column, which gives -1; the getter would fail on that index.
    return index < 0 ? undefined : callJava<Value>(cursor, getter, index)
  }
  try {
    // A cursor starts before its first row, so nothing can be read until it has moved.
    if (!callJava<boolean>(cursor, 'moveToFirst')) return {}
    return { name: column<string>('_display_name', 'getString'), size: column<number>('_size', 'getLong') }
  } finally {
    attempt(() => callJava(cursor, 'close'))
  }
}

/** Channel to channel, because bytes that cross the bridge would be copied as text. Returns their number. */
async function copyDocument(resolver: JavaObject, address: JavaObject, target: string, name: string): Promise<number> {
  const opened: JavaObject[] = []
  const open = (closable: JavaObject | null) => {
    // The bridge answers a Java exception with nothing.
    if (!closable) throw new Error('读取所选文档失败')
    // Newest first, so that the channels are closed before the streams they were made from.
    opened.unshift(closable)
    return closable
  }
  try {
    const input = open(callJava(resolver, 'openInputStream', address))
    const source = open(callJava('java.nio.channels.Channels', 'newChannel', input))
    const output = open(newJava('java.io.FileOutputStream', target))
    const sink = open(callJava(output, 'getChannel'))
    // `copied` is both the sum so far and the position to write at. A document of 2.5 MiB can move
    // 1, 1 and 0.5 MiB, then 0, which ends the loop.
    for (let copied = 0; ;) {
      const moved = callJava<number | null>(sink, 'transferFrom', source, copied, COPY_STEP_BYTES)
      // `null <= 0` is true, so without this test a failed transfer would pass for the end and
      // leave a cut-off copy.
      if (typeof moved !== 'number') throw new Error('读取所选文档失败')
      if (moved <= 0) return copied
      copied += moved
      assertCopyableSize(name, copied)
      // Each step blocks the app's one thread.
      await new Promise<void>(resolve => setTimeout(resolve, 0))
    }
  } finally {
    opened.forEach(closable => attempt(() => callJava(closable, 'close')))
  }
}

export async function pickAndroidDocuments(count: number, noteCopy: NoteCopy): Promise<PickedFile[]> {
  const activity = mainActivity()
  const result = await startForResult(activity, openDocumentIntent(count))
  const resolver = callJava(activity, 'getContentResolver')
  const cacheFolder = callJava<string>(callJava(activity, 'getCacheDir'), 'getAbsolutePath')

  const files: PickedFile[] = []
  for (const [index, address] of documentAddresses(result, count).entries()) {
    const described = describeDocument(resolver, address)
    const name = described.name || `document-${index + 1}`
    // An untold size counts as 0 and passes here; `copyDocument` checks again with the bytes it
    // has really moved.
    assertCopyableSize(name, described.size ?? 0)

    const folder = `${cacheFolder}/${copyFolderName(index)}`
    callJava(newJava('java.io.File', folder), 'mkdirs')
    const target = `${folder}/${safeFileName(name)}`
    // Noted before the first byte is written, so that a copy that breaks off halfway is known too.
    const path = noteCopy(target)
    const size = await copyDocument(resolver, address, target, name)
    files.push({ name, size, path, type: callJava<string | null>(resolver, 'getType', address) ?? '' })
  }
  return files
}
