/*
 * Runs the Android and iOS pickers through the public `chooseFiles`, against fake bridges that
 * keep the written files in a map. `android` and `ios` each build such a device with the same
 * handles: `disk` for what was written, `answer` to act as the user and `held` for streams or
 * access rights not yet given back. That lets one set of tests run on both systems. A device has
 * to be built before a pick starts, and answered after it.
 */
import { describe, expect, it, vi } from 'vitest'
import { useNativeFiles } from '@test/support/fakeFiles'
import { chooseFiles } from './chooseFiles'
import { removePickedCopies } from './pickedCopies'
import { readPickedFileBytes } from './readPickedFile'

/**
 * One shape for both systems. A name or size left out is one that Android's provider does not
 * tell.
 */
interface Document {
  name?: string
  content: Buffer
  /** What the system says before the document is read. */
  size?: number
}

type Methods = Record<string, (...args: never[]) => unknown>
type Disk = Map<string, Buffer>

/**
 * The text's length is its number of bytes only as long as it is plain ASCII.
 */
const aDocument = (name?: string, text = 'abc'): Document => ({ name, content: Buffer.from(text), size: text.length })
/**
 * One byte over the limit: 52,428,801.
 */
const TOO_LARGE = Buffer.alloc(50 * 1024 * 1024 + 1)
const textOf = async (file: Parameters<typeof readPickedFileBytes>[0]) =>
  Buffer.from(await readPickedFileBytes(file)).toString()

/** Objects of the bridges are plain objects here; a method that one lacks does nothing. */
const invokeOn =
  (classes: Record<string, Methods>) =>
  (target: string | Methods, method: string, ...args: never[]) =>
    (typeof target === 'string' ? classes[target] : target)[method]?.(...args)

function android() {
  const disk: Disk = new Map()
  const earlierHandler = vi.fn()
  const streams = { open: 0 }
  // Counts up when a thing is made and down when it is closed, so 0 in the end means that as many
  // were closed as opened.
  const closable = <Fields>(fields: Fields) => (streams.open++, { ...fields, close: () => streams.open-- })
  const resolver = {
    query: ({ name, size }: Document) =>
      closable({
        moveToFirst: () => true,
        // The index 0 serves for both columns, because the getters below ignore it.
        getColumnIndex: (column: string) => ((column === '_size' ? size : name) === undefined ? -1 : 0),
        getString: () => name,
        getLong: () => size,
      }),
    openInputStream: ({ content }: Document) => closable({ content }),
    getType: () => 'text/plain',
  }
  const activity = {
    onActivityResult: earlierHandler as (...args: unknown[]) => void,
    getContentResolver: () => resolver,
    getCacheDir: () => ({ getAbsolutePath: () => '/cache' }),
  }
  // Writes the document's start up to the end of this step and returns how much of that is new.
  // For "abc" the first call gives 3 and the next, from position 3, gives 0, which ends the
  // picker's loop.
  function transferTo(path: string, { content }: Document, position: number, count: number) {
    disk.set(path, content.subarray(0, position + count))
    return disk.get(path)!.length - position
  }
  const bridge = {
    runtimeMainActivity: () => activity,
    invoke: invokeOn({ 'java.nio.channels.Channels': { newChannel: (input: object) => closable(input) } }),
    // The bound path comes first, then source, position and count as the picker passes them.
    // Objects of other classes stay empty, so calls on an intent or a folder do nothing.
    newObject: (className: string, path: string) =>
      className === 'java.io.FileOutputStream'
        ? closable({ getChannel: () => closable({ transferFrom: transferTo.bind(null, path) }) })
        : {},
  }
  useNativeFiles('android', { android: bridge }, disk)

  function answer(documents: Document[] | null) {
    const clip = {
      getItemCount: () => documents?.length,
      getItemAt: (at: number) => ({ getUri: () => documents?.[at] }),
    }
    // A single document comes without clip data and several come with it, so both ways of reading
    // the result are used.
    const data = documents?.length === 1 ? { getData: () => documents[0] } : { getClipData: () => clip }
    // The number must equal the picker's request code, or the answer would go to the earlier
    // handler and the pick would wait forever. No documents means a cancel: code 0 and no data.
    activity.onActivityResult(52173, documents ? -1 : 0, documents && data)
  }
  // A function, because a plain number would keep the count of this moment.
  return { disk, answer, activity, earlierHandler, held: () => streams.open }
}

function ios() {
  const disk: Disk = new Map()
  let delegate: Record<string, (...args: unknown[]) => void>
  let picked: Document[] = []
  let accessCount = 0
  // A source path is here the document's place in `picked`, not a text; `path` in `answer` hands
  // it out.
  const fileManager = {
    'attributesOfItemAtPath:error:': (at: number) => ({ 'objectForKey:': () => picked[at].content.length }),
    'createDirectoryAtPath:withIntermediateDirectories:attributes:error:': () => true,
    'copyItemAtPath:toPath:error:': (at: number, target: string) => Boolean(disk.set(target, picked[at].content)),
  }
  const bridge = {
    newObject: () => ({ 'initWithDocumentTypes:inMode:': () => ({}) }),
    // Keeps the picker's callbacks, through which `answer` speaks to it.
    implements: (_protocol: string, methods: typeof delegate) => (delegate = methods),
    deleteObject() {},
    invoke: invokeOn({
      UIApplication: { sharedApplication: () => ({ keyWindow: () => ({ rootViewController: () => ({}) }) }) },
      NSFileManager: { defaultManager: () => fileManager },
    }),
  }
  useNativeFiles('ios', { ios: bridge }, disk)

  function answer(documents: Document[] | null) {
    if (!documents) return delegate['documentPickerWasCancelled:']()
    picked = documents
    const urlAt = (at: number) => ({
      // Counts the access and grants it in one: the raised count is above 0, so the answer is
      // true.
      startAccessingSecurityScopedResource: () => ++accessCount > 0,
      stopAccessingSecurityScopedResource: () => accessCount--,
      lastPathComponent: () => documents[at].name,
      path: () => at,
    })
    delegate['documentPicker:didPickDocumentsAtURLs:']({}, { count: () => documents.length, 'objectAtIndex:': urlAt })
  }
  return { disk, answer, held: () => accessCount }
}

describe.each([
  ['Android', android],
  ['iOS', ios],
])('the document picker of %s', (_name, start) => {
  // Answers without waiting in between, so the picker must have its handler or delegate in place
  // by the time `chooseFiles` returns.
  function pick(device: ReturnType<typeof start>, count: number, documents: Document[] | null) {
    const picking = chooseFiles(count)
    device.answer(documents)
    return picking
  }

  it('copies documents under harmless names, and removes only its own copies', async () => {
    const device = start()
    const files = await pick(device, 5, [aDocument('a/b:c.txt', 'one'), aDocument('..', 'two')])
    expect(files.map(file => [file.name, file.size])).toEqual([
      ['a/b:c.txt', 3],
      ['..', 3],
    ])
    // The name shown to the user stays as it was; only the path gets the harmless one. Android
    // writes below `/cache`, iOS below `/doc`.
    expect(files[0].path).toMatch(/^file:\/\/\/(cache|doc)\/mirt-upload-\d+-0\/a_b_c\.txt$/)
    expect(files[1].path).toMatch(/-1\/document$/)
    expect(await Promise.all(files.map(textOf))).toEqual(['one', 'two'])

    // A file that no pick made, in a folder named like those of the picker: it must survive
    // although its path is handed over for removal.
    device.disk.set('/doc/mirt-upload-1-0/other.txt', Buffer.from('x'))
    await removePickedCopies([...files.map(file => file.path), 'file:///doc/mirt-upload-1-0/other.txt'])
    expect([...device.disk.keys()]).toEqual(['/doc/mirt-upload-1-0/other.txt'])
    expect(device.held()).toBe(0)
  })

  // The wanted number is kept between 1 and 10, and the 12 documents offered exceed both ends.
  it.each([
    [0, 1],
    [20, 10],
  ])('takes, asked for %i, at most %i', async (count, taken) => {
    const documents = Array.from({ length: 12 }, (_, index) => aDocument(`${index}.txt`))
    expect(await pick(start(), count, documents)).toHaveLength(taken)
  })

  it('leaves nothing behind when a later document is too large, though its size was not told', async () => {
    const device = start()
    // The first document is already copied when the second fails, so the empty disk shows that
    // finished copies go too. Android notices the size only while copying; iOS reads it from the
    // file's attributes beforehand.
    const picking = pick(device, 2, [aDocument('a.txt'), { name: 'big.bin', content: TOO_LARGE }])
    await expect(picking).rejects.toThrow('文件 big.bin 超过 50 MiB')
    expect([device.disk.size, device.held()]).toEqual([0, 0])
  })

  it('opens once at a time, and again after a cancel', async () => {
    const device = start()
    const first = chooseFiles(1)
    // The refusal must leave the first pick alone, which is still answered below.
    await expect(chooseFiles(1)).rejects.toThrow('文件选择器已打开')
    device.answer(null)
    await expect(first).rejects.toThrow('已取消选择文件')
    expect(await pick(device, 1, [aDocument('a.txt')])).toHaveLength(1)
  })
})

it('passes other results on while the Android picker shows, and numbers unnamed documents by their place', async () => {
  const { activity, earlierHandler, answer } = android()
  const picking = chooseFiles(2)
  // A result with a foreign number, 7, arrives in the middle of the pick: it goes to the earlier
  // handler and leaves the pick waiting.
  activity.onActivityResult(7, -1, null)
  answer([aDocument('a.txt'), aDocument()])
  expect((await picking).map(file => file.name)).toEqual(['a.txt', 'document-2'])
  expect(earlierHandler.mock.calls).toEqual([[7, -1, null]])
  // The app's own handler is back in its place once the pick has ended.
  expect(activity.onActivityResult).toBe(earlierHandler)
})
