/**
 * Stands in for the chart host's surface in jsdom: the real charting library on a canvas that draws nothing.
 *
 *   vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))
 *   const rig = installChartRig() // in the test, or before each
 */
import { vi } from 'vitest'
import { defineComponent, h, onBeforeUnmount, onMounted } from 'vue'
import type { Chart } from '@/features/research/charts/chartOption'
import { echarts } from '@/features/research/charts/host/echarts'
import { createRecordingCanvas } from '../harness/weixinHost/canvas'
import { platform } from './fakePlatform'

function createRig() {
  return {
    /** What every element measures. */
    box: { width: 400, height: 280 },
    /** False keeps a surface from ever making its chart. */
    starts: true,
    /** Oldest first. `setOption` and `resize` are spies. */
    charts: [] as Chart[],
    /** The calls of the canvases, as `[name, ...arguments]`. */
    canvasCalls: [] as unknown[][],
  }
}

let rig = createRig()

export function installChartRig() {
  rig = createRig()
  const boundingClientRect = (answer: (box: object) => void) => ({ exec: () => answer({ ...rig.box }) })
  const query = { in: () => query, select: () => ({ boundingClientRect }) }
  platform.uni.createSelectorQuery = () => query
  return rig
}

const createCanvas = () => Object.assign(document.createElement('canvas'), createRecordingCanvas(rig.canvasCalls))

echarts.setPlatformAPI({ createCanvas })

export default defineComponent({
  props: { pinch: Object },
  emits: ['inited', 'failed'],
  setup(_, { emit }) {
    let chart: Chart | undefined
    onMounted(() => {
      if (!rig.starts) return
      chart = echarts.init(createCanvas(), null, { ...rig.box })
      vi.spyOn(chart, 'setOption')
      vi.spyOn(chart, 'resize')
      rig.charts.push(chart)
      emit('inited', chart)
    })
    onBeforeUnmount(() => chart?.dispose())
    return () => h('div')
  },
})
