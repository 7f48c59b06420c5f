import uniModule from '@dcloudio/vite-plugin-uni'
import { defineConfig } from 'vite'
import { libraryNotices } from './tools/build/libraryNotices'
import { nativeView } from './tools/build/nativeView'
import {
  chartsOnBufferedCanvas,
  noVendorCalls,
  webPagesWithoutQueryProps,
  webRemovedEventTargets,
  weixinSlotWrappers,
  weixinVirtualHosts,
} from './tools/build/platformMends'
import { webTwins } from './tools/build/webTwins'
import { weixinPackages } from './tools/build/weixinPackages'

// The plugin is CommonJS: imported from an ES module, its function sits one level down.
const uni = (uniModule as unknown as { default: typeof uniModule }).default

const isWeixin = process.env.UNI_PLATFORM === 'mp-weixin'

export default defineConfig({
  plugins: [
    webTwins(),
    uni({ vueOptions: { template: { compilerOptions: { nodeTransforms: isWeixin ? [weixinSlotWrappers] : [] } } } }),
    noVendorCalls(),
    libraryNotices(),
    webPagesWithoutQueryProps(),
    chartsOnBufferedCanvas(),
    webRemovedEventTargets(),
    weixinVirtualHosts(),
    weixinPackages(),
    nativeView(),
  ],
  // The native Android engine is as old as Chrome 83.
  build: { target: 'es2018' },
  server: {
    host: '127.0.0.1',
    // Both are set by tools/dev.ts.
    port: Number(process.env.MIRT_DEV_PORT) || undefined,
    proxy: { '^/(velmoApi|zentrafol|ws-native)': { target: process.env.MIRT_DEV_GATEWAY, ws: true } },
  },
})
