import cli from '@dcloudio/uni-cli-shared'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

// Unit tests see the web branches of `#ifdef`; what differs by platform is decided by the stand-in platform.
cli.initPreContext('h5')

const root = import.meta.dirname
const builtInTags = /^(view|text|scroll-view|image|picker|swiper|swiper-item|root-portal|page-meta)$/

export default defineConfig({
  plugins: [
    cli.uniPrePlugin({} as never, { include: ['**/*'] } as never),
    vue({ template: { compilerOptions: { isCustomElement: tag => builtInTags.test(tag) } } }),
  ],
  resolve: {
    alias: {
      '@dcloudio/uni-app': `${root}/test/support/pageHooks.ts`,
      '@test': `${root}/test`,
      '@gateway': `${root}/gateway`,
      '@': `${root}/src`,
    },
  },
  test: {
    include: ['{src,gateway,tools}/**/*.test.ts'],
    setupFiles: ['test/support/setup.ts'],
    // Generous, because the builds of `npm test` share the machine.
    testTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    onConsoleLog: line => !line.includes('[api-timing]'),
    // The stand-in platform sends this host to the gateway that a test has started.
    env: {
      VITE_DATA_MODE: 'real',
      VITE_API_BASE_URL: 'http://mirt.localhost/velmoApi/mirt',
      VITE_GATEWAY_ORIGIN: 'http://mirt.localhost',
      VITE_AUTH_ORIGIN: 'http://mirt.localhost',
      VITE_WS_URL: 'ws://mirt.localhost/velmoApi/mirt/api/mobile/ws',
      VITE_MARKET_WS_URL: 'ws://mirt.localhost/ws-native',
      VITE_APP_UPDATE_URL: 'http://mirt.localhost/velmoApi/mirt/api/app/updates/android',
      VITE_TIMEOUT: '15000',
    },
  },
})
