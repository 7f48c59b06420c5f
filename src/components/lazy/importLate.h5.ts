const failedStyleSheets = new Set<HTMLLinkElement>()

function noteFailedStyleSheet({ target }: Event) {
  if (target instanceof HTMLLinkElement && target.rel === 'stylesheet') failedStyleSheets.add(target)
}

function loadAgain(failed: HTMLLinkElement): Promise<unknown> {
  failedStyleSheets.delete(failed)
  const link = failed.cloneNode() as HTMLLinkElement
  return new Promise((resolve, reject) => {
    link.onload = resolve
    link.onerror = reject
    failed.replaceWith(link)
  })
}

/**
 * An `import()` that can be tried again. The bundler asks for each style sheet only once, so without this a second
 * try would succeed and show the screen unstyled.
 */
export async function importLate<Module>(load: () => Promise<Module>): Promise<Module> {
  document.addEventListener('error', noteFailedStyleSheet, true)
  const [module] = await Promise.all([load(), ...[...failedStyleSheets].map(loadAgain)])
  return module
}
