/*
 * Computes the volume averages and writes volumes and averages as the canvas rich text of the
 * readout. An unknown value passes through as null and ends up as `NO_VALUE`, also for an index
 * without a bar.
 */
import { NO_VALUE } from '@/utils/text'
import { toNumberOrNull } from '@/utils/values'
import { withoutTrailingZeros } from '../../results/format/numberText'
import type { ChartReadoutItem } from '../readouts/readoutItem'

type Volumes = (number | null)[]

export interface VolumeReadoutModel {
  volumes: Volumes
  /** One list for each of `VolumeAveragePeriods`. */
  averages: Volumes[]
  volumeColors: string[]
  narrow: boolean
  layout: Omit<ChartReadoutItem, 'text'>
}

export const VolumeAveragePeriods = [5, 10, 20]

/**
 * Largest first, because `formatVolume` takes the first unit that fits.
 */
const VolumeUnits = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const

export function formatVolume(value: unknown): string {
  const volume = toNumberOrNull(value)
  if (volume === null) return NO_VALUE
  const unit = VolumeUnits.find(([size]) => Math.abs(volume) >= size)
  return unit ? withoutTrailingZeros((volume / unit[0]).toFixed(3)) + unit[1] : String(volume)
}

export function formatWholeVolume(volume: number | null | undefined): string {
  // A missing volume becomes NaN, which `formatVolume` writes as `NO_VALUE`; a bare null would
  // round to 0.
  return formatVolume(Math.round(volume ?? NaN))
}

/** Null until there are `period` bars, and wherever one of them has no volume. */
export function movingAverage(volumes: Volumes, period: number): Volumes {
  let sum = 0
  let knownInARow = 0
  return volumes.map((volume, index) => {
    knownInARow = volume === null ? 0 : knownInARow + 1
    // A running sum: the new volume enters and the one `period` bars back leaves. For 100 to 600
    // and a period of 5, the last step is 1500 + 600 - 100 = 2000, an average of 400. Nulls enter
    // and leave as 0.
    sum += (volume ?? 0) - (volumes[index - period] ?? 0)
    return knownInARow >= period ? sum / period : null
  })
}

/** The rich text for the bar at `index`. */
export function volumeReadout({ volumes, averages, narrow }: VolumeReadoutModel, index: number): string {
  const heading = `{heading|VOL(${VolumeAveragePeriods.join(',')})}`
  const [short, middle, long] = VolumeAveragePeriods.map(
    (period, at) => `{ma${period}|MA${period}: ${formatWholeVolume(averages[at][index])}}`,
  )
  const volume = `{volume|VOLUME: ${formatWholeVolume(volumes[index])}}`
  return narrow
    ? `${heading} ${short}\n${middle} ${long}\n${volume}`
    : `${heading} ${short} ${middle}\n${long} ${volume}`
}
