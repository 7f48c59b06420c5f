// @vitest-environment jsdom
import { config, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { beforeEach, describe, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { useThemeStore } from '@/stores/theme'
import AppIcon from './AppIcon.vue'
import { AppIcons } from './AppIcons'
import { iconArtwork, iconColor } from './iconStyle'

describe('the icon table', () => {
  it('holds 102 well-formed pictures, of which seven pairs share a drawing', () => {
    const addresses = Object.values(AppIcons)
    expect(addresses).toHaveLength(102)
    // A shared drawing counts once in the set, which leaves 93 different addresses.
    expect(new Set(addresses).size).toBe(102 - 7 - 2) // in two of the pairs both names have a thin variant
    for (const address of addresses) {
      const [kind, base64] = address.split(',')
      const svg = Buffer.from(base64, 'base64').toString()
      expect(kind).toBe('data:image/svg+xml;base64')
      // Decoding from base64 skips characters that don't belong and forgives missing padding.
      // Encoding the text again shows such damage, and also bytes that are not valid UTF-8.
      expect(Buffer.from(svg).toString('base64')).toBe(base64)
      const root = new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement
      // The parser doesn't throw on malformed XML but returns a document that describes the error,
      // whose root has no such `viewBox`.
      expect(root.getAttribute('viewBox')).toBe('0 0 24 24')
      expect(root.children.length).toBeGreaterThan(0)
    }
  })

  it.each([
    ['pin', true, 2, 'pin-filled'],
    ['pin', true, 1.8, 'pin-filled'],
    ['chat', true, 2, 'chat'],
    ['chat', false, 1.8, 'chat-thin'],
    ['chat', false, 1.5, 'chat'],
    ['settings', false, 1.8, 'settings'],
    ['constructor', false, 2, 'close'],
  ])('draws %s (filled %s, stroke %s) as %s', (name, filled, strokeWidth, key) => {
    // An ordinary object inherits `constructor`, so a bare lookup by that name would find a
    // function instead of nothing. The row expects the picture for `close`.
    expect(iconArtwork(name, filled, strokeWidth)).toBe(AppIcons[key])
  })
})

describe('AppIcon', () => {
  beforeEach(() => {
    // Stores belong to their Pinia, so a new one keeps the theme store of one test from being
    // handed to the next.
    config.global.plugins = [createPinia()]
  })

  it.each([
    ['', 'close'],
    ['no-such-icon', 'no-such-icon'],
  ])('marks the name "%s" as %s', (name, mark) => {
    expect(mount(AppIcon, { props: { name } }).attributes('data-icon')).toBe(mark)
  })

  it('is an image when it has a label, and skipped otherwise', () => {
    const labelled = mount(AppIcon, { props: { label: '关闭' } }).attributes()
    expect(labelled).toMatchObject({ role: 'img', 'aria-label': '关闭' })
    // The attribute has to be absent: with `aria-hidden="true"` a screen reader would skip the
    // icon in spite of its role and label.
    expect(labelled).not.toHaveProperty('aria-hidden')
    expect(mount(AppIcon).attributes('aria-hidden')).toBe('true')
  })

  it('has no colour of its own without a known tone', () => {
    // `toString` is the same trap as `constructor` above: it is inherited, not a tone, and must
    // give no colour.
    expect([iconColor('inherit', 'light'), iconColor('toString', 'dark')]).toEqual([undefined, undefined])
  })

  it('falls back to the token of the current theme', async () => {
    const icon = mount(AppIcon, { props: { tone: 'muted' } })
    // The test's document drops colours that it cannot parse, so look at what was handed to it.
    const color = () => icon.vm.$.subTree.props?.style.color
    expect(color()).toBe('var(--muted-foreground, rgb(115, 115, 115))')

    // Outside a component the store comes from the Pinia that was installed last, so the icon has
    // to be mounted before this call.
    useThemeStore().setPreference('dark')
    await nextTick()
    // Vue draws again only after the tick. The token's name stays and just the fallback changes,
    // from 115 to 161 in each channel.
    expect(color()).toBe('var(--muted-foreground, rgb(161, 161, 161))')
  })
})
