/*
 * Runs the real charting library through a Vite server with the plugin in place and counts how
 * often the buffered canvas is committed. The canvas is a recording one that notes each call, so
 * no browser is needed. Library modules must come from this server, because only there does the
 * plugin change their source.
 */
import { createServer as createHttpServer } from 'node:http'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createServer } from 'vite'
import { createRecordingCanvas } from '@test/harness/weixinHost/canvas'
import { chartsOnBufferedCanvas } from './platformMends'

it('keeps the picture of a buffered canvas while there is nothing to paint', async () => {
  // Any value but "h5" turns the library's buffered canvas on.
  vi.stubEnv('UNI_PLATFORM', 'app')
  const server = await createServer({
    configFile: false,
    plugins: [chartsOnBufferedCanvas()],
    // By default its socket takes a fixed port, which another test run may hold.
    server: { middlewareMode: true, hmr: { server: createHttpServer() } },
    ssr: { noExternal: ['zrender'] },
  })
  onTestFinished(() => server.close())
  const { init, registerPainter } = await server.ssrLoadModule('zrender/lib/zrender.js')
  const { default: Painter } = await server.ssrLoadModule('zrender/lib/canvas/Painter.js')
  const { default: Rect } = await server.ssrLoadModule('zrender/lib/graphic/shape/Rect.js')
  registerPainter('canvas', Painter)

  const calls: unknown[][] = []
  const renderer = init({ ...createRecordingCanvas(calls), addEventListener() {} }, { width: 100, height: 100 })
  renderer.add(new Rect({ shape: { width: 10, height: 10 } }))
  // The first refresh paints the rectangle and commits it. The second finds nothing changed, so it
  // must not add another "draw", which would clear the picture.
  renderer.refreshImmediately()
  renderer.refreshImmediately()
  expect(calls.filter(([name]) => name === 'draw')).toHaveLength(1)
})
