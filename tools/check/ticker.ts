/** Tells a person at a terminal what is running, and for how long: some steps are silent for minutes. */
export function createTicker(output: NodeJS.WriteStream = process.stdout) {
  const running = new Map<string, number>()

  function erase() {
    if (output.isTTY) output.write('\r\x1b[K')
  }

  function show() {
    const texts = [...running].map(([name, startedAt]) => {
      const seconds = Math.round((Date.now() - startedAt) / 1000)
      return `${name} ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
    })
    erase()
    output.write(`…  ${texts.join('  ')}`.slice(0, (output.columns || 80) - 1))
  }

  // Not in a log, where nothing can be erased.
  if (output.isTTY) setInterval(() => running.size > 0 && show(), 1000).unref()

  return {
    begin: (name: string) => void running.set(name, Date.now()),
    end(name: string) {
      running.delete(name)
      erase()
    },
  }
}
