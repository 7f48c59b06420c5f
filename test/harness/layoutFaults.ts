/**
 * What is wrong with the layout as it stands, one line for each fault: the page scrolls sideways, a control is out of
 * reach or covered, text is cut without an ellipsis, leaves its button or card or runs into other text, a number is broken
 * over two lines. What a scroller holds out of sight is checked too, except for being covered.
 */
export const layoutFaults = (view: { evaluate(find: typeof findFaults): Promise<string[]> }) =>
  view.evaluate(findFaults)

/** Runs in the page, so all that it needs stands inside it. */
function findFaults(): string[] {
  type Box = { left: number; right: number; top: number; bottom: number }
  const CONTROLS = 'button, a[href], input, textarea, select, [role=button], [role=tab], [role=combobox]'
  /** What is meant to lie over other things. */
  const FLOATING = '[role=dialog], [role=alertdialog], [role=menu], [role=listbox], [role=tooltip], [role=status]'
  const NUMBER = /(?<![\w.])[-+]?\d[\d,]*\.\d+%?(?![\w.])/g
  const SLACK_PX = 1.5

  const faults = new Set<string>()
  const styleOf = (element: Element) => getComputedStyle(element)
  const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll'
  const sticksOut = (inner: Box, outer: Box) =>
    inner.left < outer.left - SLACK_PX || inner.right > outer.right + SLACK_PX

  function report(fault: string, element: Element) {
    const words = (element.getAttribute('aria-label') ?? element.textContent ?? '').trim().slice(0, 30)
    faults.add(`${fault}: "${words}" in .${element.closest('[class]')?.className}`)
  }

  function withAncestors(element: Element | null): Element[] {
    return element ? [element, ...withAncestors(element.parentElement)] : []
  }

  function isShown(element: Element) {
    const isDrawn = element.checkVisibility({ visibilityProperty: true, opacityProperty: true })
    return isDrawn && !element.closest('.visually-hidden, [inert]')
  }

  /** The elements that can clip this one's content: positioning lets it escape the others. */
  function framesOf(element: Element): Element[] {
    const { position } = styleOf(element)
    if (position === 'fixed') return [element]
    const parent = position === 'absolute' ? (element as HTMLElement).offsetParent : element.parentElement
    // The body's overflow is the window's.
    return parent && parent !== document.body ? [element, ...framesOf(parent)] : [element]
  }

  /** Cuts the box down as its frames do, up to the first scroller, and says whether anything was lost unannounced. */
  function clip(whole: Box, element: Element) {
    const box = { left: whole.left, right: whole.right, top: whole.top, bottom: whole.bottom }
    let isCut = false
    for (const frame of framesOf(element)) {
      const style = styleOf(frame)
      if (style.overflowX === 'visible' || style.display === 'inline') continue
      const edges = frame.getBoundingClientRect()
      // A scroller without height never shows what it holds.
      if (scrolls(style.overflowY) && edges.height < SLACK_PX) isCut = true
      if (scrolls(style.overflowX)) return { box, isCut }
      const isAnnounced = style.textOverflow === 'ellipsis' || style.maskImage !== 'none'
      if (!isAnnounced && sticksOut(box, edges)) isCut = true
      box.left = Math.max(box.left, edges.left)
      box.right = Math.min(box.right, edges.right)
      if (scrolls(style.overflowY)) return { box, isCut }
      box.top = Math.max(box.top, edges.top)
      box.bottom = Math.min(box.bottom, edges.bottom)
    }
    return { box, isCut: isCut || sticksOut(box, { left: 0, right: innerWidth, top: 0, bottom: 0 }) }
  }

  /** Things in different layers may pass over each other. */
  function layerOf(element: Element) {
    return withAncestors(element).find(one => {
      const { position, overflowX, overflowY } = styleOf(one)
      return !['static', 'relative'].includes(position) || scrolls(overflowX) || scrolls(overflowY)
    })
  }

  function isCovered(control: Element) {
    const { left, top, width, height } = control.getBoundingClientRect()
    const stack = document.elementsFromPoint(left + width / 2, top + height / 2)
    if (!stack.includes(control) || control.contains(stack[0])) return false
    const cover = withAncestors(stack[0]).filter(one => !one.contains(control))
    const fillsWindow = (one: Element) => one.clientWidth > innerWidth * 0.7 && one.clientHeight > innerHeight * 0.7
    const floats = (one: Element) => {
      const { position, boxShadow } = styleOf(one)
      const isPopup = one.matches(FLOATING) || (position === 'absolute' && boxShadow !== 'none')
      return isPopup || position === 'fixed' || position === 'sticky'
    }
    return !cover.some(one => floats(one) || fillsWindow(one))
  }

  /** Whether the scrollers around it, all together, can bring the control up or down into sight. */
  function canComeIntoSight(control: Element, { top, bottom }: Box) {
    const middle = (top + bottom) / 2
    let [up, down] = [0, 0]
    for (const frame of framesOf(control)) {
      const { overflowY, display } = styleOf(frame)
      if (overflowY === 'visible' || display === 'inline') continue
      if (scrolls(overflowY)) {
        up += frame.scrollHeight - frame.clientHeight - frame.scrollTop
        down += frame.scrollTop
      }
      const edges = frame.getBoundingClientRect()
      up = Math.min(up, middle - edges.top)
      down = Math.min(down, edges.bottom - middle)
      if (up + down < -SLACK_PX) return false
    }
    const end = Math.max(innerHeight, document.documentElement.scrollHeight)
    return top + down + scrollY >= -SLACK_PX && bottom - up <= end + SLACK_PX
  }

  function checkControl(control: Element) {
    const box = control.getBoundingClientRect()
    if (box.width < 2 || !control.parentElement) return
    if (clip(box, control).isCut || !canComeIntoSight(control, box)) report('control out of reach', control)
    if (isCovered(control)) report('control covered', control)
  }

  function linesOf(text: Node, start = 0, end = text.textContent!.trimEnd().length) {
    const range = document.createRange()
    range.setStart(text, start)
    range.setEnd(text, end)
    return [...range.getClientRects()].filter(line => line.width > 0)
  }

  const drawnLines = new Map<Element | undefined, { box: Box; element: Element }[]>()

  function checkText(text: Node, element: Element) {
    const layer = layerOf(element)
    const neighbours = drawnLines.get(layer) ?? []
    drawnLines.set(layer, neighbours)
    const holder = withAncestors(element).find(one => one.matches('button') || styleOf(one).borderRightWidth !== '0px')
    const isHeld = holder && layer === layerOf(holder) && !scrolls(styleOf(holder).overflowX)

    for (const line of linesOf(text)) {
      // A font's line box is taller than its letters.
      const inset = line.height / 4
      const letters = { left: line.left, right: line.right, top: line.top + inset, bottom: line.bottom - inset }
      const { box, isCut } = clip(letters, element)
      if (box.bottom <= box.top) continue
      if (isCut) report('text cut', element)
      if (isHeld && sticksOut(box, holder.getBoundingClientRect())) report('text leaves its box', element)
      const other = neighbours.find(
        ({ box: its, element: owner }) =>
          owner !== element &&
          Math.min(box.right, its.right) - Math.max(box.left, its.left) > SLACK_PX &&
          Math.min(box.bottom, its.bottom) - Math.max(box.top, its.top) > SLACK_PX,
      )
      if (other) report(`text runs into "${other.element.textContent!.slice(0, 20)}"`, element)
      neighbours.push({ box, element })
    }

    if (/mono/i.test(styleOf(element).fontFamily)) return
    for (const { 0: number, index } of text.textContent!.matchAll(NUMBER)) {
      const tops = linesOf(text, index, index + number.length).map(line => Math.round(line.top))
      if (new Set(tops).size > 1) report('number broken', element)
    }
  }

  if (document.documentElement.scrollWidth > document.documentElement.clientWidth) faults.add('page scrolls sideways')
  for (const control of document.querySelectorAll(CONTROLS)) if (isShown(control)) checkControl(control)
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const { currentNode: text } = texts
    // Icon fonts draw beyond their box on purpose.
    if (/[^\s\p{Private_Use}]/u.test(text.textContent!) && isShown(text.parentElement!))
      checkText(text, text.parentElement!)
  }
  return [...faults]
}
