/*
 * Pins down which links in a message count as references and how they are written, read, found and
 * kept in step with the lists beside the text. Canonical links are tested in both directions, then
 * the looser forms found in answers, then appending and reconciling. The shared constants recur
 * throughout, so changing one shifts many expected values.
 */
import { describe, expect, it } from 'vitest'
import type { AssetReference, WorkspaceReference } from '@/services/api/records/references'
import {
  appendReferenceLinks,
  codeRanges,
  extractReferences,
  extractResourceUris,
  findReferenceLinks,
  formatReferenceLink,
  parseCanonicalReferenceLinks,
  reconcileReferences,
  referenceKey,
  type Reference,
} from './referenceLinks'

const ID = '65f0a1b2c3d4e5f6a7b8c9d0'
const FENCE = '```'
/**
 * Canonical form of the reference `aFile('a.md', 'a')`, which several expectations below compare
 * with.
 */
const LINK = '[a](./a.md "mirt-ref:file")'
const aFile = (path: string, name?: string): WorkspaceReference => ({ kind: 'file', path, name })

describe('a canonical link', () => {
  it.each<[Reference, string, boolean?]>([
    [aFile('out/a b (1).csv', '[表]\\'), '[\\[表\\]\\\\](./out/a%20b%20%281%29.csv "mirt-ref:file")'],
    [{ kind: 'directory', path: '数据', name: 'd' }, '[d](./%E6%95%B0%E6%8D%AE "mirt-ref:directory")'],
    [aFile('Skills/CustomSkills/x/SKILL.md', 'x'), '[x](./Skills/CustomSkills/x/SKILL.md "mirt-ref:skill")', true],
    [{ kind: 'factor_analysis', id: "it's", title: 't' }, '[t](mirt://factor-analysis/it%27s "mirt-ref:asset")'],
  ])('is written and read back: %j', (reference, link, skill = false) => {
    expect(formatReferenceLink(reference, undefined, skill)).toBe(link)
    // The text holds two backslashes before the link: they escape each other, so the bracket still
    // opens a link. With the character in front, it starts at 3.
    expect(parseCanonicalReferenceLinks(`看\\\\${link}。`)).toEqual([
      { from: 3, to: 3 + link.length, reference, skill },
    ])
  })

  // The lone surrogate has no valid percent encoding, and a skill must be a `SKILL.md` under the
  // right folder, never an asset.
  it.each<[Reference, boolean?]>([
    [aFile('.env')],
    [aFile('a/../b')],
    [aFile('/a')],
    [aFile('c:a')],
    [aFile('a', 'two\nlines')],
    [aFile('\ud83d')],
    [aFile('Skills/Other/x/SKILL.md'), true],
    [{ kind: 'factor', id: ID }, true],
    [{ kind: 'factor', id: '..' }],
    [{ kind: 'factor', id: 'a?b' }],
  ])('is not written for %j', (reference, skill) => {
    expect(formatReferenceLink(reference, undefined, skill)).toBe('')
  })

  // One backslash escapes the bracket, unlike the pair above. `%E6` is a cut-off UTF-8 sequence,
  // `%2E%2E` decodes to `..`, and `constructor` would be found on any plain object if kinds were
  // looked up without an own-property check.
  it.each([
    `!${LINK}`,
    `\\${LINK}`,
    '[a\\b](./a "mirt-ref:file")',
    '[](./a "mirt-ref:file")',
    '[a](./a%2fb "mirt-ref:file")',
    '[a](./it\'s "mirt-ref:file")',
    '[a](./%E6 "mirt-ref:file")',
    '[a](./.git/config "mirt-ref:file")',
    '[a](./Skills/Other/x/SKILL.md "mirt-ref:skill")',
    '[a](./a "mirt-ref:asset")',
    '[a](mirt://factor/1 "mirt-ref:file")',
    '[a](mirt://constructor/1 "mirt-ref:asset")',
    '[a](mirt://factor/. "mirt-ref:asset")',
    '[a](mirt://factor/.. "mirt-ref:asset")',
    '[a](mirt://factor/%2E%2E "mirt-ref:asset")',
  ])('is not seen in %s, nor taken for a plain link', text => {
    expect(findReferenceLinks(text)).toEqual([])
  })
})

describe("the agent's answer", () => {
  // Undefined means that no link may be found. An id one digit short or followed directly by a dot
  // is refused, and `strategy-` addresses become backtests only under a label that says so.
  it.each([
    ['[r](./out/r.csv)', 'workspace:out/r.csv'],
    ['[r](workspace://out/r.csv "title")', 'workspace:out/r.csv'],
    ['[r](/home/mirt/workspace/out/r.csv#top)', 'workspace:out/r.csv'],
    ['[r](out/r%20s.csv?v=1)', 'workspace:out/r s.csv'],
    ['[r](https://example.com/r.csv)', undefined],
    ['[r](/etc/passwd)', undefined],
    ['[r](out/%2E%2E/r.csv)', undefined],
    ['[r](out%2Fr.csv)', undefined],
    [`见 MIRT://FACTOR/${ID.toUpperCase()}`, `asset:factor:${ID}`],
    [`<mirt://factor_analysis-${ID}>`, `asset:factor_analysis:${ID}`],
    [`mirt://factor/${ID.slice(1)}`, undefined],
    [`mirt://factor/${ID}.`, undefined],
    [`[动量回测结果](mirt://strategy-${ID})`, `asset:strategy_backtest:${ID}`],
    [`[Backtest Results ](mirt://strategy-${ID})`, `asset:strategy_backtest:${ID}`],
    [`[动量](mirt://strategy-${ID})`, undefined],
    [`[回测](mirt://factor-${ID})`, undefined],
  ])('%s points at %s', (text, key) => {
    expect(findReferenceLinks(text).map(link => referenceKey(link.reference))).toEqual(key ? [key] : [])
    // With true as the second argument none of these looser forms is reported.
    expect(findReferenceLinks(text, true)).toEqual([])
  })

  // The middle link has an address in its label; only the outer link may be reported. Slicing the
  // text by `from` and `to` checks the exact bounds.
  it('gives its links in order, none inside another', () => {
    const parts = [`mirt://factor/${ID}`, `[b mirt://strategy/${ID} c](b.md)`, LINK]
    const text = parts.join(' ')
    const links = findReferenceLinks(text)
    expect(links.map(link => text.slice(link.from, link.to))).toEqual(parts)
    expect(links.map(link => link.label)).toEqual(['因子', `b mirt://strategy/${ID} c`, 'a'])
  })

  // A fence closes only with a run at least as long as its opening and nothing after it, so `~~~`
  // does not end `~~~~`, and a fence followed by `js` leaves the block open to the end of the
  // text.
  it.each([
    [`x\n${FENCE}md\n${LINK}\n${FENCE}\ny`, `${FENCE}md\n${LINK}\n${FENCE}`],
    [`> ~~~~\n> ~~~\n> ${LINK}\n> ~~~~\ny`, `> ~~~~\n> ~~~\n> ${LINK}\n> ~~~~`],
    [`x\n${FENCE}\n${FENCE}js\n${LINK}`, `${FENCE}\n${FENCE}js\n${LINK}`],
    [`x \`\` \` ${LINK} \`\` and a lone \``, `\`\` \` ${LINK} \`\``],
  ])('has no links in its code: %j', (text, code) => {
    expect(codeRanges(text).map(range => text.slice(range.from, range.to))).toEqual([code])
    expect(findReferenceLinks(text)).toEqual([])
    // Canonical links are still extracted inside code, unlike those of `findReferenceLinks`.
    expect(extractReferences(text).workspaceReferences).toEqual([aFile('a.md', 'a')])
  })

  // The second link has an opening bracket without its partner, so it is not a link at all.
  it('takes a pair of brackets in an address for a part of it', () => {
    const links = findReferenceLinks('[报告](./数据(1).csv "t")) [b](b(.md)')
    expect(links.map(link => link.reference)).toEqual([aFile('数据(1).csv', '报告')])
  })

  // The factor appears first as a bare address and later as a link: it keeps the first place but
  // takes the link's unescaped label. The address between backticks is code and is left out.
  it('names each asset once, by its link rather than its bare address', () => {
    const text = `mirt://factor/${ID} \` mirt://factor-tuning/${ID} \` mirt://strategy/${ID} [\\[动量\\]](mirt://factor/${ID} "t")`
    expect(extractResourceUris(text)).toEqual([
      { kind: 'factor', id: ID, title: '[动量]' },
      { kind: 'strategy', id: ID, title: '策略' },
    ])
  })
})

// Unfinished openings are the worst case for a scanner that searches to the end from each one. The
// second text has 25,000 × 18 = 450,000 characters, so quadratic work would overrun the generous
// limit.
it.each([
  ['\\[', 100_000],
  ['[a](mirt://factor/', 25_000],
])('reads a text of nothing but %j in no time', (piece, count) => {
  const start = performance.now()
  expect(extractResourceUris(piece.repeat(count))).toEqual([])
  expect(performance.now() - start).toBeLessThan(3000)
})

describe('the lists beside a text', () => {
  // Both references share a path, so the second is a repeat despite its other name. After a
  // closing fence the link needs a new line, or it would keep the code block open; a plain link to
  // the same file already counts as linked.
  it.each([
    ['', LINK],
    ['看', `看 ${LINK}`],
    ['看\n', `看\n${LINK}`],
    [`${FENCE}\nx\n${FENCE} `, `${FENCE}\nx\n${FENCE} \n${LINK}`],
    ['[这个](a.md)', '[这个](a.md)'],
  ])('get their missing links after %j', (text, expected) => {
    expect(appendReferenceLinks(text, [aFile('a.md', 'a'), aFile('a.md', 'again')])).toBe(expected)
  })

  it('get default labels, and no link for what is malformed', () => {
    // Parsed from JSON so that values breaking the declared types get past the compiler.
    // `toString` exists on every object by inheritance and must not pass for an asset kind.
    const files = JSON.parse(
      '[null, {"kind": "file", "path": 7}, {"kind": "link", "path": "a"}, {"kind": "file", "path": "d/b.md"}]',
    )
    const assets = JSON.parse(`[{"kind": "toString", "id": "1"}, {"kind": "strategy", "id": "${ID}"}]`)
    expect(appendReferenceLinks('', files, assets)).toBe(
      `[b.md](./d/b.md "mirt-ref:file") [策略 · 65f0a1b2](mirt://strategy/${ID} "mirt-ref:asset")`,
    )
  })

  // `a.md` is linked before and after, so it keeps its place and takes the new label. The factor
  // lost its link and goes, `attached.md` never had one and stays, and `new.md` joins at the end.
  it('follow an edit: a reference goes with its link, one that never had a link stays', () => {
    const factor: AssetReference = { kind: 'factor', id: ID, title: '动量' }
    const before = `${LINK} ${formatReferenceLink(factor)}`
    const after = `${formatReferenceLink(aFile('new.md'))} ${formatReferenceLink(aFile('a.md', 'renamed'))}`
    expect(reconcileReferences(before, after, [aFile('a.md', 'a'), aFile('attached.md')], [factor])).toEqual({
      workspaceReferences: [aFile('a.md', 'renamed'), aFile('attached.md'), aFile('new.md', 'new.md')],
      assetReferences: [],
    })
  })
})
