/** What a canvas was told: a call with its arguments, a value set on its context, or a new width or height. */
export type CanvasStep =
  [kind: 'call', name: string, args: unknown[]] | [kind: 'set' | 'size', name: string, value: unknown]

export interface GradientRecord {
  gradient: 'createLinearGradient' | 'createRadialGradient'
  args: number[]
  stops: [offset: number, color: string][]
}

interface Context {
  [name: string]: unknown
  font: string
}

/** A 2D canvas that draws nothing and tells every step, so that another canvas can repeat it. */
export function createCanvas(tell: (...step: CanvasStep) => void) {
  let state: Context = { font: '10px sans-serif' }
  const saved: (typeof state)[] = []

  const gradient =
    (kind: GradientRecord['gradient']) =>
    (...args: number[]) => {
      const stops: GradientRecord['stops'] = []
      const record: GradientRecord = { gradient: kind, args, stops }
      const addColorStop = (...stop: (typeof stops)[number]) => void stops.push(stop)
      // Hidden from JSON, in which the record travels.
      return Object.defineProperty(record, 'addColorStop', { value: addColorStop })
    }

  const answering: Record<string, (...args: never[]) => unknown> = {
    save() {
      saved.push({ ...state })
      tell('call', 'save', [])
    },
    restore() {
      state = saved.pop() ?? state
      tell('call', 'restore', [])
    },
    createLinearGradient: gradient('createLinearGradient'),
    createRadialGradient: gradient('createRadialGradient'),
    measureText: (text: string) => ({ width: estimateWidth(String(text), String(state.font)) }),
  }
  const context: Context = new Proxy(state, {
    get: (_, name: string) => answering[name] ?? state[name] ?? ((...args: unknown[]) => tell('call', name, args)),
    set(_, name: string, value) {
      state[name] = value
      tell('set', name, value)
      return true
    },
  })

  return new Proxy(
    { getContext: () => context },
    {
      set(own, name: string, value) {
        tell('size', name, value)
        return Reflect.set(own, name, value)
      },
    },
  )
}

/** The width is wanted at once, so no browser can be asked. Chinese letters are square. */
function estimateWidth(text: string, font: string) {
  const size = Number(/([\d.]+)px/.exec(font)?.[1] ?? 10)
  const shareOf = (sign: string) => (sign > '\u2e7f' ? 1 : /[.,: ]/.test(sign) ? 0.28 : 0.56)
  return Array.from(text).reduce((width, sign) => width + size * shareOf(sign), 0)
}

/** Notes every call of the context as `[name, ...arguments]`. */
export function createRecordingCanvas(calls: unknown[][]) {
  return createCanvas((kind, name, value) => {
    if (kind === 'call') calls.push([name, ...(value as unknown[])])
  })
}
