import type { Page } from 'playwright-core'

interface Watched {
  /** Resolves once the step that was last announced has changed an answer and been drawn. */
  drawn: Promise<void>
}

/**
 * The main thread's processor time for each group of `groupSize` steps, in ms: script, style, layout and paint. The
 * page's clock gains a parse interval with each step, so that every step is drawn by itself without a wait.
 */
export async function stepCosts(
  page: Page,
  steps: readonly string[],
  groupSize: number,
  deliver: (step: string) => unknown,
  answerSelector: string,
): Promise<number[]> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })
  async function busyMs() {
    const { metrics } = await devTools.send('Performance.getMetrics')
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
  }

  const watcher = await page.evaluateHandle(selector => {
    const realNow = Date.now
    let skippedMs = 0
    let onChange = () => {}
    Date.now = () => realNow() + skippedMs
    const answer = [...document.querySelectorAll(selector)].pop()!
    new MutationObserver(() => onChange()).observe(answer, { subtree: true, childList: true, characterData: true })
    return {
      drawn: Promise.resolve(),
      announce(this: Watched) {
        skippedMs += 80
        this.drawn = new Promise(resolve => (onChange = () => requestAnimationFrame(() => setTimeout(resolve))))
      },
    }
  }, answerSelector)

  await watcher.evaluate(own => own.announce())
  const costs: number[] = []
  for (let from = 0; from < steps.length; from += groupSize) {
    const before = await busyMs()
    for (const step of steps.slice(from, from + groupSize)) {
      await deliver(step)
      await watcher.evaluate(own => own.drawn.then(() => own.announce()))
    }
    costs.push((await busyMs()) - before)
  }
  return costs
}
