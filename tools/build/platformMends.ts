import type { Plugin } from 'vite'
import type { CompilerOptions } from 'vue/compiler-sfc'

type NodeTransform = NonNullable<CompilerOptions['nodeTransforms']>[number]

/**
 * Three seconds after each start the framework fetches a shadow picture from its vendor's CDN: on the web through a
 * style rule, in the mini-program through a preload. We draw no platform navigation bar, so nothing needs it.
 */
export function noVendorCalls(): Plugin {
  return {
    name: 'no-vendor-calls',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type === 'chunk') {
            file.code = file.code.replace(/wx\.preloadAssets\(\{/g, '(()=>{})({')
          } else if (/\.(css|wxss)$/.test(file.fileName)) {
            file.source = String(file.source).replace(/url\(https:\/\/cdn\d*\.dcloud\.net\.cn[^)]*\)/g, 'none')
          }
        }
      },
    },
  }
}

/**
 * The mini-program wraps every component in an element of its own, which breaks flex layouts and swallows `class`
 * and `style`. With a virtual host a component's root takes its place, as on the other platforms.
 */
export function weixinVirtualHosts(): Plugin {
  const registration = /wx\.createComponent ?= ?([\w$]+)/
  const withVirtualHost =
    'wx.createComponent=c=>$1(Object.assign(c,{options:Object.assign({virtualHost:true},c.options)}))'

  return {
    name: 'weixin-virtual-hosts',
    enforce: 'post',
    apply: () => process.env.UNI_PLATFORM === 'mp-weixin',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const runtime = Object.values(bundle).find(file => file.type === 'chunk' && registration.test(file.code))
        if (runtime?.type !== 'chunk') return this.error('The framework no longer registers components as expected.')
        runtime.code = runtime.code.replace(registration, withVirtualHost)
      },
    },
  }
}

/**
 * The mini-program wraps slot content that has no single root in a plain view, which breaks every flex row and every
 * height that passes through the slot. With this style the wrapper takes no part in the layout.
 */
export const weixinSlotWrappers: NodeTransform = node => {
  if (!('props' in node) || node.tag !== 'template') return
  const { loc, props } = node
  // The content of a scoped slot names its slot in a bound attribute.
  const isSlotContent = props.some(
    prop => prop.name === 'slot' || ('arg' in prop && prop.arg && 'content' in prop.arg && prop.arg.content === 'slot'),
  )
  if (!isSlotContent) return
  // By the compiler's numbers, 6 is an attribute and 2 its text.
  props.push({ type: 6, name: 'style', value: { type: 2, content: 'display: contents', loc }, loc, nameLoc: loc })
}

/**
 * For each event the web framework climbs from the target to the nearest element of its own. A real button that its
 * own press has removed has none above it any more: the climb throws, and the listeners further up never run.
 */
export function webRemovedEventTargets(): Plugin {
  const mends = [
    ['while (!isBuiltInElement(target))', 'while (target && !isBuiltInElement(target))'],
    ['target : findUniTarget(target)', 'target : findUniTarget(target) || currentTarget'],
  ]

  return {
    name: 'web-removed-event-targets',
    transform(source, id) {
      if (!id.includes('@dcloudio/uni-h5/dist/uni-h5.es.js')) return
      let code = source
      for (const [faulty, mended] of mends) {
        if (!code.includes(faulty)) this.error('The framework no longer finds event targets as expected.')
        code = code.replace(faulty, mended)
      }
      return { code, map: null }
    },
  }
}

/**
 * The charting library draws on a buffered canvas where it finds a global `wx`, meant for the mini-program, and goes
 * wrong on both other platforms without any error. The native app has that canvas but calls it `uni`: its charts would
 * stay blank. On the web the framework supplies a `wx` of its own: every touch would land in the chart's top left corner.
 *
 * Committing the buffer clears the canvas first. The library also does it when it had nothing to paint, and a chart
 * went blank when its zoom handle was let go.
 */
export function chartsOnBufferedCanvas(): Plugin {
  const mends = [
    {
      file: 'zrender/lib/core/env.js',
      faulty: "typeof wx === 'object' && typeof wx.getSystemInfoSync === 'function'",
      mended: () => String(process.env.UNI_PLATFORM !== 'h5'),
    },
    {
      file: 'zrender/lib/canvas/Painter.js',
      faulty: 'if (env.wxa)',
      mended: () => 'if (env.wxa && layerList.length > 0)',
    },
  ]

  return {
    name: 'charts-on-buffered-canvas',
    enforce: 'pre',
    // The development server would bundle the library ahead, past every plugin.
    config: () => ({ optimizeDeps: { exclude: ['echarts', 'zrender'] } }),
    transform(source, id) {
      const mend = mends.find(({ file }) => id.includes(file))
      if (!mend) return
      if (!source.includes(mend.faulty)) this.error('The charting library no longer draws as expected.')
      return { code: source.replace(mend.faulty, mend.mended()), map: null }
    },
  }
}

/**
 * The web framework hands every query parameter of an address to the page as a prop: "?innerHTML=<img onerror=…>"
 * would run script, and "?onVnodeMounted=x" stop the page. Pages read their query in `onLoad`, which needs no props.
 */
export function webPagesWithoutQueryProps(): Plugin {
  const withQuery = 'extend({},props,{ref: "page"})'

  return {
    name: 'web-pages-without-query-props',
    enforce: 'post',
    apply: () => process.env.UNI_PLATFORM === 'h5',
    transform(source, id) {
      if (!id.endsWith('pages-json-js')) return
      if (!source.includes(withQuery)) this.error('The framework no longer draws pages as expected.')
      return { code: source.replace(withQuery, '{ref: "page"}'), map: null }
    },
  }
}
