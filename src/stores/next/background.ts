/** Lets a step run that nobody waits for. Its failure changes nothing on screen, and a later step makes up for it. */
export function inBackground(step: Promise<unknown>): void {
  step.catch(() => undefined)
}
