import { HEIGHT, withEdges, type Rectangle } from './phone'
import type { Sandbox } from './sandbox'

type Maybe<T> = T | undefined

export interface FoundElement {
  box: object
  /** What a query for the node of a canvas gets. */
  canvas(): object
}

export interface Observation {
  selector: string
  /** The component that asks. */
  owner: unknown
  /** The element whose edges count instead of the screen's, and how far they are moved. */
  frame?: string
  margins: Partial<Rectangle>
  thresholds: number[]
  initialRatio: number
}

/** What shows the mini-program: it knows where things lie and learns of each change. */
export interface Display {
  find(selector: string, owner: unknown): Maybe<FoundElement> | Promise<Maybe<FoundElement>>
  /** Gives the function that ends the observation. */
  observe(observation: Observation, report: (result: object) => void): () => void
  /** The scripts have sent an update to this page, which is on top, or it has come there. */
  changed(page: HTMLElement | undefined): void
}

const CHART_SELECTOR = /^#(chart-canvas-|uni-chart|research-viewport-)/
const CHART_BOX = { left: 16, top: 100, width: 358, height: 280 }

/** Shows nothing. An element counts as missing unless `rectangleOf` says where it lies or it is a chart. */
export function createBlindDisplay(createCanvas: () => object, rectangleOf?: (selector: string) => Maybe<Rectangle>) {
  function find(selector: string) {
    const box = rectangleOf?.(selector) ?? (CHART_SELECTOR.test(selector) ? CHART_BOX : undefined)
    return box && { box: withEdges(box), canvas: createCanvas }
  }

  const display: Display = {
    find,
    /** Reports once: an element is in sight when its rectangle begins above the bottom of the screen. */
    observe({ selector }, report) {
      const top = find(selector)?.box.top
      if (top !== undefined) report({ intersectionRatio: top < HEIGHT ? 1 : 0 })
      return () => {}
    },
    changed() {},
  }
  return display
}

/** WeChat's calls that ask for places and sizes. */
export function layoutCalls(sandbox: Sandbox, display: Display) {
  function createSelectorQuery() {
    type Done = (result: object | null) => void
    const steps: { selector: string; wantsNode?: boolean; done?: Done }[] = []
    let owner: unknown

    async function answerOf({ selector, wantsNode }: (typeof steps)[number]) {
      const found = await display.find(selector, owner)
      if (!found) return null
      return wantsNode ? { ...found.box, node: found.canvas() } : found.box
    }

    const query = {
      in(component: unknown) {
        owner = component
        return query
      },
      select(selector: string) {
        function fields({ node }: { node?: boolean }, done?: Done) {
          steps.push({ selector, wantsNode: node, done })
          return query
        }
        const measure = (done?: Done) => fields({}, done)
        return { fields, boundingClientRect: measure, scrollOffset: measure }
      },
      exec(done?: (results: (object | null)[]) => void) {
        sandbox.later(async () => {
          const results = await Promise.all(steps.map(answerOf))
          sandbox.enter(() => {
            steps.forEach((step, index) => step.done?.(results[index]))
            done?.(results)
          })
        })
      },
    }
    return query
  }

  function createIntersectionObserver(owner: unknown, { thresholds = [0], initialRatio = 0 } = {}) {
    const releases: (() => void)[] = []
    let isConnected = true
    let frame: string | undefined
    let margins = {}
    const observer = {
      relativeTo(selector: string, changes = {}) {
        ;[frame, margins] = [selector, changes]
        return observer
      },
      relativeToViewport(changes = {}) {
        margins = changes
        return observer
      },
      observe(selector: string, report: (result: object) => void) {
        const observation = { selector, owner, frame, margins, thresholds, initialRatio }
        releases.push(display.observe(observation, result => sandbox.later(() => isConnected && report(result))))
      },
      disconnect() {
        isConnected = false
        for (const release of releases.splice(0)) release()
      },
    }
    return observer
  }

  return { createSelectorQuery, createIntersectionObserver }
}
