import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { chartPalette } from '@/components/colors/chartPalette'
import { useColorTheme } from '@/components/colors/useColorTheme'
import { isRecord } from '@/utils/values'
import { scaledFontSize, useFontScale } from '../../charts/theme/useFontScale'
import { groupReturnSurface, projectSurface, type FactorSurfaceData } from '../../results/factor/returnSurface'
import type { SurfaceCanvasHandle } from './canvasContract'
import { paintSurface, surfaceValueText } from './paintSurface'
import {
  beginGesture,
  DefaultAngle,
  faceAt,
  moveGesture,
  surfaceHeight,
  type Point,
  type SurfaceGesture,
} from './surfaceView'

interface SurfaceSources {
  payload(): unknown
  runId(): string | undefined
  visible(): boolean
  width(): number
  canvas(): SurfaceCanvasHandle | null
}

/** Thousands of faces are painted each time; a drag asks far more often than a phone can. */
const REDRAW_DELAY_MS = 45
const LABEL_FONT_PX = 9

const converted = new WeakMap<object, FactorSurfaceData | null>()

function surfaceOf(payload: unknown): FactorSurfaceData | null {
  if (!isRecord(payload)) return null
  if (!converted.has(payload)) converted.set(payload, groupReturnSurface(payload))
  return converted.get(payload) ?? null
}

export function useSurface({ payload, runId, visible, width, canvas }: SurfaceSources) {
  const theme = useColorTheme()
  const fontScale = useFontScale()
  const angle = shallowRef(DefaultAngle)
  const data = shallowRef<FactorSurfaceData | null>(null)
  const readout = ref('')
  let gesture: SurfaceGesture | null = null
  let redrawTimer: ReturnType<typeof setTimeout> | undefined

  const height = computed(() => surfaceHeight(width()))
  // Read only when painting or on a tap, so the moves between two redraws project nothing.
  const projection = computed(() => {
    const { rotation, tilt, zoom } = angle.value
    return data.value && projectSurface(data.value, width(), height.value, rotation, tilt, zoom)
  })

  function paint() {
    redrawTimer = undefined
    if (!data.value || !projection.value) return
    const scene = {
      data: data.value,
      projection: projection.value,
      width: width(),
      height: height.value,
      palette: chartPalette(theme.value),
      fontSize: scaledFontSize(LABEL_FONT_PX, fontScale.value),
    }
    canvas()?.paint(scene.width, scene.height, pen => paintSurface(pen, scene))
  }

  function rest() {
    clearTimeout(redrawTimer)
    redrawTimer = undefined
    gesture = null
  }

  function press(points: Point[]) {
    if (points.length) gesture = beginGesture(points, angle.value)
  }

  function drag(points: Point[]) {
    if (!gesture || !points.length) return
    const moved = moveGesture(gesture, points)
    gesture = moved.gesture
    angle.value = moved.angle
  }

  function release(point?: Point) {
    const face = point && gesture?.hasMoved === false ? faceAt(projection.value?.faces ?? [], point) : undefined
    gesture = null
    if (!face || !data.value) return
    const { dates, groups } = data.value
    readout.value = `${dates[face.date]} · ${groups[face.group].name} · ${surfaceValueText(face.value)}`
  }

  watch(
    [runId, payload, visible],
    ([id], [previousId]) => {
      if (id !== previousId) {
        readout.value = ''
        data.value = null
      }
      if (visible()) data.value = surfaceOf(payload())
    },
    { immediate: true },
  )
  watch([visible, canvas, data, width, angle, theme, fontScale], () => {
    if (visible()) redrawTimer ??= setTimeout(paint, REDRAW_DELAY_MS)
    else rest()
  })
  onScopeDispose(rest)

  return { data, angle, height, readout, press, drag, release }
}
