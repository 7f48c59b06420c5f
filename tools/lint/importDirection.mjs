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

const layerOf = file => LAYERS.findIndex(pattern => pattern.test(file))

/** Both paths lie below src/; the imported one ends in "/", so that a folder and its index look alike. */
function isAllowed(importer, imported) {
  if (importer.startsWith('stores/') && imported.startsWith('features/conversation/model/')) return true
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
        'The kit reads no store but theme and fontSize.',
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
