import { openBrowser } from './browser'
import { existingBuild } from './builds'
import { beginApp } from './openApps'
import { routesOf, startWeixin, type WeixinOptions } from './weixin'
import { createWeixinFiles } from './weixinHost/files'
import { openView } from './weixinPage/view'

interface ViewOptions extends WeixinOptions {
  /** Device pixels per CSS pixel: 2 gives sharp screenshots. */
  scale?: number
}

/** By the documentation of `setData`. */
const MAX_UPDATE_BYTES = 2 ** 20

/**
 * Runs the built mini-program as `openWeixin` does, and shows it in a Chromium page with its layout. Templates, styles
 * and components are WeChat's own. Its built-in elements, the order of the style sheets and the passing of events are
 * imitated, so doubt them first. The keyboard and pickers are missing.
 */
export async function openWeixinView(options: ViewOptions = {}) {
  const root = existingBuild(options.build ?? 'weixin')
  const files = options.files ?? createWeixinFiles()
  const begun = await beginApp(options)
  const { page, close } = await openBrowser(begun.app, { viewport: 'phone', reducedMotion: true, scale: options.scale })
  begun.onClose(close)
  const view = await openView(page, root, routesOf(root), files)
  begun.onClose(view.stop)

  const mp = startWeixin(begun, view.display, { ...options, files, wx: { ...view.calls, ...options.wx } })

  /** What WeChat would refuse, drop or cover on the way so far. */
  async function platformFaults() {
    const covered = await view.coveredByMenuButton()
    const largest = Math.max(0, ...mp.updateBytes)
    return [
      ...view.faults,
      ...covered.map(name => `under the menu button: ${name}`),
      ...(largest > MAX_UPDATE_BYTES ? [`an update had ${largest} bytes`] : []),
    ]
  }

  return { ...mp, page, drawn: view.drawn, platformFaults }
}
