/*
 * Makes a live page from a route: its config names the child components, its script supplies the
 * definition and the compiler its template. `register` works through the children first and hands
 * the engine one definition per file, wrapped by `withReady`. That wrapper also measures each
 * update and reports it through `onChange`.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { compiler, components, type EngineNode } from './engine'
import type { Sandbox } from './sandbox'

interface Definition {
  options?: object
  lifetimes: { attached?(): void; detached?(): void }
}

type Templates = (file: string) => unknown

const templatesByBuild = new Map<string, Templates>()

function compileTemplates(root: string) {
  // Compiling is done once per build folder and kept for the whole process, so later renderers of
  // the same build reuse it.
  if (!templatesByBuild.has(root)) {
    // Compiled templates keep their tables in a global, which two builds must not share.
    const load = new Function('window', '__WXML_GLOBAL__', compiler.wxmlToJs(root, { maxBuffer: 2 ** 28 }))
    // They also extend the built-in prototypes, which works only once in a process.
    const tables = { wxs_nf_init: templatesByBuild.size > 0 ? true : undefined }
    templatesByBuild.set(root, load({ __webview_engine_version__: 0.02 }, tables))
  }
  return templatesByBuild.get(root)!
}

/** Turns built components into live ones, with templates from the official compiler. */
export function createRenderer(root: string, sandbox: Sandbox, onChange: () => void) {
  const templates = compileTemplates(root)
  const ids = new Map<string, string>()
  const awaitingReady = new Set<EngineNode>()
  // How a script hands over its definition: it calls `Component` while it runs, and `register`
  // reads the value straight afterwards.
  let lastDefinition: Definition

  sandbox.provide({
    Component: (definition: Definition) => (lastDefinition = definition),
    Behavior: (definition: object) => components.behavior(definition),
    Page() {},
  })

  /** The engine leaves "ready" to its host. WeChat sends it after drawing, children first. */
  function sendReady() {
    // Each attached component schedules a call, but the first one takes them all and the rest find
    // the set empty. Attached in the order page, a, b, they become ready as b, a, page.
    const nodes = [...awaitingReady].reverse()
    awaitingReady.clear()
    for (const node of nodes) node.triggerLifeTime('ready')
  }

  function withReady({ attached, detached, ...others }: Definition['lifetimes']) {
    return {
      ...others,
      attached(this: { _exparserNode: EngineNode; setData(data: object, done?: () => void): void }) {
        // Replaced before the app's own `attached` runs, so that updates made there are measured
        // too.
        const setData = this.setData.bind(this)
        this.setData = (data, done) => {
          sandbox.updateBytes.push(Buffer.byteLength(JSON.stringify(data)))
          setData(data, done)
          onChange()
        }
        awaitingReady.add(this._exparserNode)
        sandbox.later(sendReady)
        attached?.call(this)
      },
      detached(this: { _exparserNode: EngineNode }) {
        // A component that is removed before its turn gets no "ready".
        awaitingReady.delete(this._exparserNode)
        detached?.call(this)
      },
    }
  }

  function register(file: string, tagName: string): string {
    const known = ids.get(file)
    if (known) return known
    const id = `c${randomUUID()}`
    // Noted before the children are looked at, so that a component that contains itself, directly
    // or through others, finds its id instead of recursing forever.
    ids.set(file, id)

    const config = JSON.parse(readFileSync(path.join(root, `${file}.json`), 'utf8'))
    const children = Object.entries<string>(config.usingComponents ?? {}).map(([tag, reference]) => {
      // Both kinds of reference end up relative to the root: from `pages/home/index`,
      // `../../ui/button` and `/ui/button` both give `ui/button`.
      const child = path.posix.resolve('/', path.posix.dirname(file), reference).slice(1)
      return [tag, register(child, tag)]
    })

    // Must come after the children, whose scripts overwrite `lastDefinition`.
    sandbox.run(file)
    return components.register({
      ...lastDefinition,
      lifetimes: withReady(lastDefinition.lifetimes),
      id,
      tagName,
      template: templates(`${file}.wxml`),
      usingComponents: Object.fromEntries(children),
    })
  }

  return <Instance>(route: string) => components.create<Instance>(register(route, 'page'))
}
