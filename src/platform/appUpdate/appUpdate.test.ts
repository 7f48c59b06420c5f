/*
 * Runs the update flows against a fake phone and a test gateway, after checking the decision and
 * the address rules on their own. Each phone test builds a host with aPhone, offers a package and
 * then compares the outcome with the recorded steps and downloads. The time of the last automatic
 * check and the mini-program's registration live in the modules and outlast a test, so each of
 * them is covered within a single test.
 */
import { platform, usePlatform } from '@test/support/fakePlatform'
import { lendCredential, useGateway } from '@test/support/gateway'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { credentialHeaders } from '@/services/api/http'
import { createAndroidUpdateHost, registerMiniProgramUpdate, runAutoAppUpdate, runManualAppUpdate } from '.'
import { decideUpdate } from './decision'
import { resolvePackageUrl } from './packageUrl'

const gateway = useGateway()
const MANIFEST_URL = 'https://h.invalid/mirt/api/app/updates/android'
const OUR_APP = { packageName: 'com.mirt', signatures: ['our certificate'] }

// Undoes the spies on the console and on Date.now, so that a clock moved by one test does not
// reach the next.
afterEach(() => void vi.restoreAllMocks())

// The installed code is 222. The offered code may be text, but a minimum counts only as a number:
// 300 forces the update because 222 is below it, while '300' does not. An equal code is no update,
// and 222.5 is no version code. Only the fields named in a row are compared.
it.each([
  [
    { versionCode: '223', minVersionCode: 300 },
    { kind: 'apk', force: true, versionName: 'v223', changelog: '' },
  ],
  [
    { versionCode: 223, minVersionCode: '300', versionName: ' 1.4 ' },
    { kind: 'apk', force: false, versionName: '1.4' },
  ],
  [{ versionCode: 223, forceUpdate: true }, { force: true }],
  [{ versionCode: 222 }, { reason: 'latest' }],
  [{ versionCode: 223, enabled: false }, { reason: 'disabled' }],
  [{ versionCode: 222.5 }, { reason: 'invalid' }],
  [{ versionCode: 223, apkUrl: ' ' }, { reason: 'invalid' }],
])('decides on %j', (fields, decision) => {
  expect(decideUpdate({ apkUrl: '/a.apk', ...fields }, 222, MANIFEST_URL)).toMatchObject(decision)
})

it.each([
  ['HTTP://cdn.invalid/a.apk', MANIFEST_URL, 'HTTP://cdn.invalid/a.apk'],
  ['/files/a.apk', MANIFEST_URL, 'https://h.invalid/mirt/files/a.apk'],
  ['.evil.invalid/a.apk', 'https://h.invalid/api/app/updates/android', 'https://h.invalid/.evil.invalid/a.apk'],
  ['../b/./a.apk?v=../1', 'https://h.invalid/x/y/manifest?q=/1', 'https://h.invalid/x/b/a.apk?v=../1'],
  ['/a.apk', 'https://h.invalid/x/manifest', 'https://h.invalid/a.apk'],
  ['//cdn.invalid/a.apk', 'https://h.invalid/manifest', 'https://cdn.invalid/a.apk'],
])('finds the package %s of %s', (apkUrl, manifestUrl, expected) => {
  expect(resolvePackageUrl(apkUrl, manifestUrl)).toBe(expected)
})

describe('in the Android app', () => {
  /** A phone with our app on it. A package file is the JSON of what Android would read from it. */
  function aPhone({ canInspect = true, accepts = true } = {}) {
    // Keyed by system path: the download stores "/data/update.apk", which is what
    // convertLocalFileSystemURL makes of "update.apk".
    const files = new Map<string, string>()
    const steps: string[] = []
    const downloads: { url: string; header: Record<string, string> }[] = []
    // Stands in for the bridge by method name alone. The target is ignored, so a signature is
    // simply its own text.
    const java: Record<string, (target: unknown, argument: string) => unknown> = {
      getPackageName: () => OUR_APP.packageName,
      getPackageManager: () => ({}),
      // Without the installed package's info the comparison ends as 'unknown', which leaves HTTPS
      // to decide.
      getPackageInfo: () => (canInspect ? OUR_APP : null),
      getPackageArchiveInfo: (_, path) => JSON.parse(files.get(path)!),
      toCharsString: signature => signature,
    }
    usePlatform('android')
    // Has to be in place before the host is created, which is null without `plus.runtime`.
    Object.assign(globalThis, {
      plus: {
        runtime: { versionCode: '222', version: '1.3.6', install: (path: string) => steps.push(`install ${path}`) },
        io: { convertLocalFileSystemURL: (path: string) => `/data/${path}` },
        android: {
          runtimeMainActivity: () => ({}),
          invoke: (target: unknown, method: string, argument: string) => java[method](target, argument),
          getAttribute: (target: Record<string, unknown>, field: string) => target[field],
        },
      },
    })
    platform.uni.downloadFile = async ({
      url,
      header,
      success,
    }: (typeof downloads)[0] & { success(reply: object): void }) => {
      downloads.push({ url, header })
      const isOurs = new URL(url).host === 'mirt.localhost'
      const reply = isOurs
        ? await fetch(gateway.url + new URL(url).pathname, { headers: header })
        : Response.json(OUR_APP)
      // Stored before success is reported, because the check of the file follows from that call.
      files.set('/data/update.apk', await reply.text())
      success({ statusCode: reply.status, tempFilePath: 'update.apk' })
    }
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    lendCredential(gateway)

    const confirmDialog = vi.fn(async () => accepts)
    const host = createAndroidUpdateHost({
      credentialHeaders,
      confirmDialog,
      showProgressDialog: () => steps.push('progress'),
      hideProgressDialog: () => steps.push('done'),
    })!
    return { host, steps, downloads, confirmDialog }
  }

  // Null content is stored as the text "null", which the phone reads back as no package info, as
  // Android answers for a file that is no package.
  function publish(fields: object = {}, content: object | null = OUR_APP) {
    gateway.appUpdate.publish({ versionCode: 223, ...fields }, JSON.stringify(content))
  }

  it('asks, downloads and installs', async () => {
    const { host, steps, confirmDialog } = aPhone()
    publish({ versionName: '1.4.0', forceUpdate: true })
    expect(await runManualAppUpdate(host)).toBe('updated')
    expect(confirmDialog).toHaveBeenCalledWith(
      expect.objectContaining({ title: '发现新版本 1.4.0', cancellable: false }),
    )
    // The progress dialog is gone before the installer opens. A forced update still asks, but
    // without a way to cancel.
    expect(steps).toEqual(['progress', 'done', 'install update.apk'])
  })

  it('downloads nothing that is declined or not on offer', async () => {
    const { host, downloads } = aPhone({ accepts: false })
    publish()
    expect(await runManualAppUpdate(host)).toBe('declined')
    // A refused connection gives no manifest, hence the decision 'invalid', which the manual flow
    // reports as 'latest'.
    gateway.faults.refuseConnection('GET app/updates/android')
    expect(await runManualAppUpdate(host)).toBe('latest')
    expect(await runManualAppUpdate(host, '')).toBe('no-config')
    // Null has to be passed explicitly, since undefined would bring in the default host.
    expect(await runManualAppUpdate(null)).toBe('unavailable')
    expect(downloads).toEqual([])
  })

  it.each([
    ['another name', {}, { ...OUR_APP, packageName: 'com.other' }],
    ['another certificate', {}, { ...OUR_APP, signatures: ['their certificate'] }],
    ['no certificate', {}, { ...OUR_APP, signatures: null }],
    ['unreadable content', {}, null],
    ['a dead address', { apkUrl: '/api/gone' }, OUR_APP],
  ])('does not install a package with %s', async (_, fields, content) => {
    const { host, steps } = aPhone()
    publish(fields, content)
    expect(await runManualAppUpdate(host)).toBe('failed')
    // The progress dialog is closed after a failure too, and no install step follows.
    expect(steps).toEqual(['progress', 'done'])
  })

  // Both addresses must be HTTPS here: the second row fails for the package's address, the third
  // for the manifest's.
  it.each([
    ['https://cdn.invalid/a.apk', MANIFEST_URL, 'updated'],
    ['http://cdn.invalid/a.apk', MANIFEST_URL, 'failed'],
    ['https://cdn.invalid/a.apk', MANIFEST_URL.replace('https', 'http'), 'failed'],
  ])('where packages cannot be inspected, %s named by %s ends as %s', async (apkUrl, manifestUrl, outcome) => {
    const { host } = aPhone({ canInspect: false })
    // Answers whatever address is asked, so the manifest can seem to come from either scheme.
    platform.uni.request.mockImplementation(({ success }) => {
      success?.({ statusCode: 200, data: { versionCode: 223, apkUrl }, header: {} })
      return { abort: vi.fn() }
    })
    expect(await runManualAppUpdate(host, manifestUrl)).toBe(outcome)
  })

  // The second address merely begins like the gateway's host, and the third hides its real host
  // behind "@", for which httpOriginOf answers null. The download itself still goes ahead, with
  // empty headers.
  it.each(['https://cdn.invalid/a', 'http://mirt.localhost.evil.invalid/a', 'http://mirt.localhost@evil.invalid/a'])(
    'keeps the credential from %s',
    async apkUrl => {
      const { host, downloads } = aPhone()
      publish({ apkUrl })
      await runManualAppUpdate(host)
      expect(downloads).toEqual([{ url: apkUrl, header: {} }])
    },
  )

  it('checks by itself once in four hours, and tells of a failed download', async () => {
    const { host } = aPhone()
    const start = Date.now()
    publish({ apkUrl: '/api/gone' })
    // At 239 minutes the interval is not over; at 240 the difference equals it, which is enough.
    // The time is noted before the check, so a failed attempt uses up the interval too.
    for (const [minutes, checks] of [
      [0, 1],
      [239, 1],
      [240, 2],
    ]) {
      vi.spyOn(Date, 'now').mockReturnValue(start + minutes * 60_000)
      await runAutoAppUpdate(host)
      expect(gateway.requests('GET app/updates/android')).toHaveLength(checks)
    }
    // Two toasts for three calls: the one at 239 minutes returns without a word.
    expect(platform.toasts).toEqual(['更新检查失败，请稍后重试', '更新检查失败，请稍后重试'])
  })
})

it('offers the restart of the mini-program, registering only once', async () => {
  // Comes first because an unsupported platform must not use up the one registration.
  expect(registerMiniProgramUpdate()).toBe('unsupported')
  const manager = { onUpdateReady: vi.fn(), onUpdateFailed: vi.fn(), applyUpdate: vi.fn() }
  platform.uni.getUpdateManager = () => manager
  expect([registerMiniProgramUpdate(), registerMiniProgramUpdate()]).toEqual(['registered', 'already'])

  const announceUpdate = manager.onUpdateReady.mock.calls[0][0]
  await announceUpdate()
  // Until showModal is made to confirm, the restart counts as declined.
  expect(manager.applyUpdate).not.toHaveBeenCalled()
  platform.uni.showModal.mockImplementation(({ success }) => success?.({ confirm: true }))
  await announceUpdate()
  expect(manager.applyUpdate).toHaveBeenCalledOnce()
})
