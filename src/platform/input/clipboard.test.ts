// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from 'vitest'
import { platform, usePlatform } from '@test/support/fakePlatform'
import { copyText } from './clipboard'

interface Callbacks {
  success(answer?: object): void
  fail(): void
}

const succeed = (answer?: object) => (callbacks: Callbacks) => callbacks.success(answer)
const fail = (callbacks: Callbacks) => callbacks.fail()
const needsConsent = succeed({ needAuthorization: true })

afterEach(() => void vi.unstubAllGlobals())

describe('in the mini-program', () => {
  it.each([
    ['there is no privacy interface', {}, true],
    ['no consent is needed', { getPrivacySetting: succeed({ needAuthorization: false }) }, true],
    ['the user agrees', { getPrivacySetting: needsConsent, requirePrivacyAuthorize: succeed() }, true],
    ['the user declines', { getPrivacySetting: needsConsent, requirePrivacyAuthorize: fail }, false],
    ['consent cannot be asked for', { getPrivacySetting: needsConsent }, false],
    ['the setting cannot be read', { getPrivacySetting: fail }, false],
  ])('when %s', async (_, wx, isCopied) => {
    usePlatform('weixin')
    vi.stubGlobal('wx', wx)
    const write = vi.fn(succeed())
    platform.uni.setClipboardData = write
    expect(await copyText('600519')).toBe(isCopied)
    expect(write).toHaveBeenCalledTimes(isCopied ? 1 : 0)
  })
})

it.each([
  ['fails', fail],
  ['is missing', undefined],
])('reports a native write that %s', async (_, write) => {
  usePlatform('android')
  platform.uni.setClipboardData = write
  expect(await copyText('600519')).toBe(false)
})

describe('on the web', () => {
  it.each([
    { isSecure: false, commandWorks: true },
    { isSecure: true, commandWorks: true },
    { isSecure: true, commandWorks: false },
  ])('falls back to the copy command and keeps the focus: %j', async ({ isSecure, commandWorks }) => {
    const writeText = vi.fn().mockRejectedValue(new Error('denied'))
    vi.stubGlobal('isSecureContext', isSecure)
    vi.stubGlobal('navigator', { clipboard: { writeText } })
    const button = document.body.appendChild(document.createElement('button'))
    button.focus()
    let offered: string | undefined
    document.execCommand = () => {
      const area = document.querySelector('textarea')
      area?.focus()
      offered = area?.value
      return commandWorks
    }

    expect(await copyText('600519')).toBe(commandWorks)
    expect(writeText).toHaveBeenCalledTimes(isSecure ? 1 : 0)
    expect(offered).toBe('600519')
    expect(document.querySelector('textarea')).toBeNull()
    expect(document.activeElement).toBe(button)
  })
})
