import path from 'node:path'

/** From top to bottom: a file may import from its own layer and from those below. */
const LAYERS = [
  /^(App\.vue|main\.ts|boot\/|pages\/|pages-sub\/)/,
  /^components\/shell\//,
  /^features\//,
  /^components\//,
  /^stores\//,
  /^services\//,
  /^platform\//,
  /^/,
]

/** The features that build on each other, in order, with the folders that each offers to those after it. */
const FEATURES = {
  conversation: ['model', 'markdown', 'transfer', 'amounts'],
  research: ['charts', 'results', 'tables'],
  schedules: ['zonedTime'],
  account: ['amounts'],
  workbench: [],
  simulation: [],
  market: [],
}
const FEATURE_ORDER = Object.keys(FEATURES)

/** The rules of runs and links, on which the stores are built. */
const MODEL = 'features/conversation/model/'

const layerOf = file => LAYERS.findIndex(pattern => pattern.test(file))

function mayUseFeature(importer, imported) {
  const [, user] = importer.split('/')
  const [, owner, folder] = imported.split('/')
  if (user === owner) return true
  return FEATURES[owner]?.includes(folder) === true && FEATURE_ORDER.indexOf(owner) < FEATURE_ORDER.indexOf(user)
}

/** Both paths lie below src/; the imported one ends in "/", so that a folder and its index look alike. */
function isAllowed(importer, imported) {
  if (importer.startsWith(MODEL)) return imported.startsWith(MODEL) || layerOf(imported) > layerOf('stores/')
  if (importer.startsWith('stores/') && imported.startsWith(MODEL)) return true
  if (importer.startsWith('features/') && imported.startsWith('features/')) return mayUseFeature(importer, imported)
  if (/^components\/(?!shell\/)/.test(importer) && imported.startsWith('stores/')) {
    return /^stores\/(theme|fontSize)\/$/.test(imported)
  }
  return layerOf(imported) >= layerOf(importer)
}

/** @type {import('eslint').Rule.RuleModule} */
export const importDirection = {
  meta: {
    type: 'problem',
    schema: [],
    messages: {
      upwards:
        'Imports point one way: pages, components/shell, features, components, stores, services, platform, utils. ' +
        'The kit reads no store but theme and fontSize. ' +
        'A feature uses only what earlier features offer: see the table in tools/lint/importDirection.mjs.',
    },
  },
  create(context) {
    const importer = path.relative(path.join(context.cwd, 'src'), context.filename).replaceAll(path.sep, '/')

    function check({ source }) {
      const name = source?.value
      if (typeof name !== 'string' || !/^(@\/|\.)/.test(name)) return
      const imported = name.startsWith('@/') ? name.slice(2) : path.posix.join(path.posix.dirname(importer), name)
      if (!isAllowed(importer, `${imported}/`)) context.report({ node: source, messageId: 'upwards' })
    }

    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}
