// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, it } from 'vitest'
import NextFileTypeIcon from './NextFileTypeIcon.vue'

// In 'a.md\\c.PY' the backslash separates folders and case is ignored; '.md' and 'a.' have no
// usable extension, and 'a.constructor' must not find an inherited object member. A known kind
// beats the path's extension.
it.each([
  [{ path: 'data/archive.tar.gz' }, 'archive'],
  [{ path: 'a.md\\c.PY' }, 'python'],
  [{ path: 'home/.bashrc' }, 'shell'],
  [{ path: '.md' }, 'generic'],
  [{ path: 'a.' }, 'generic'],
  [{ path: 'a.constructor' }, 'generic'],
  [{}, 'generic'],
  [{ kind: 'factor_analysis', path: 'a.py' }, 'factor'],
  [{ kind: 'strategy_backtest' }, 'strategy'],
])('draws %j as %s', (props, kind) => {
  expect(mount(NextFileTypeIcon, { props, global: { plugins: [createPinia()] } }).attributes('data-kind')).toBe(kind)
})
