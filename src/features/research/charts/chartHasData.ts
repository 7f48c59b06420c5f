import { listOrEmpty, objectOrEmpty } from '@/utils/values'
import { isPresent, lastNumber } from '../results/format/looseValues'
import { entriesOf } from './chartOption'

/** Whether an option, or the handle of a factor chart, has anything to draw. */
export function chartHasData(option: unknown): boolean {
  const { series, dataset } = objectOrEmpty(option)
  const hasNumber = (data: unknown) => listOrEmpty(data).some(point => lastNumber(point) !== null)
  return isPresent(dataset) || entriesOf(series).some(({ data }) => hasNumber(data))
}
