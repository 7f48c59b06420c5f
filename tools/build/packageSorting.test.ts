/*
 * Sorts one small invented app twice, without and with a folder to keep in the main package, and
 * compares the paths and texts that come out.
 */
import { expect, it } from 'vitest'
import { sortIntoPackages } from './packageSorting'

/**
 * `components/Card` is reached only through the JSON of `sub/a/index`, and `stores/cards.js` only
 * through `Card`, so both belong to `sub/a/`. `utils/shared.js` is needed from both sub-packages
 * and stays in the main package.
 */
const built = new Map(
  Object.entries({
    'app.json': JSON.stringify({
      pages: ['pages/home'],
      subPackages: ['sub/a', 'sub/b'].map(root => ({ root, pages: ['index'] })),
    }),
    'pages/home.js': 'go("/sub/a/index")',
    'sub/a/index.js': 'require("../../utils/shared.js")',
    'sub/a/index.json': '{"usingComponents":{"x":"../../components/Card"}}',
    'sub/b/index.js': 'require("../../utils/shared.js")',
    'components/Card.js': 'require("../stores/cards.js");require("../utils/shared.js");show("./notes.md")',
    'components/Card.wxml': '<view/>',
    'stores/cards.js': '',
    'utils/shared.js': '',
  }),
)

it('moves what one sub-package uses into it, and corrects the references', () => {
  // "./notes.md" names no built file, so this text in a script must come out unchanged.
  expect(Object.fromEntries(sortIntoPackages(built))).toMatchObject({
    'sub/a/index.json': '{"usingComponents":{"x":"./components/Card"}}',
    'sub/a/components/Card.js': 'require("../stores/cards.js");require("../../../utils/shared.js");show("./notes.md")',
    'sub/a/components/Card.wxml': '<view/>',
    'sub/a/stores/cards.js': '',
    'utils/shared.js': '',
  })
})

// Claiming `Card` for the main package passes on to `stores/cards.js`, so no path changes.
it('keeps a named folder in the main package, with all it needs', () => {
  expect([...sortIntoPackages(built, ['components/']).keys()]).toEqual([...built.keys()])
})
