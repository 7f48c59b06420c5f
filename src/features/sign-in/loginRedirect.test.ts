import { expect, it } from 'vitest'
import { readLoginRedirect } from './loginRedirect'

const MAIN = '/pages-sub/next/index'
const FILES = `${MAIN}?section=files&session_id=a%3Ab`

const encoded = (text: string, times: number): string => (times ? encoded(encodeURIComponent(text), times - 1) : text)

it.each([
  ['decoded by the platform', FILES, FILES],
  ['encoded once', encoded(FILES, 1), FILES],
  ['encoded twice', encoded(FILES, 2), FILES],
  ['encoded three times', encoded(FILES, 3), FILES],
  ['encoded four times', encoded(FILES, 4), MAIN],
  ['with an id that holds a blank', `${MAIN}?section=files&session_id=a b`, `${MAIN}?section=files`],
  ['with stray pairs and a second query', `${MAIN}?=1&x&run_id=r1?section=files`, `${MAIN}?section=chat&run_id=r1`],
  ['of another page', '/pages-sub/login/forgot?section=files', MAIN],
  ['of another site', `https://example.com${FILES}`, MAIN],
  ['that cannot be decoded', `${MAIN}?section=%E0`, MAIN],
  ['that is missing', undefined, MAIN],
])('reads a target %s', (_name, redirect, target) => {
  expect(readLoginRedirect(redirect)).toBe(target)
})
