/**
 * One script of intentions is lived twice, by two users: in peace, and with everything going wrong at random.
 * `HISTORY_SEEDS=17` replays a seed, `HISTORY_SEEDS=100-400` tries a range. The seed fixes the script and the faults;
 * the sockets are real, so a failure that hangs on a close race may take a few replays.
 */
import { drawIntentions } from '@test/support/history/intentions'
import { User } from '@test/support/history/user'
import { World } from '@test/support/history/world'
import { useNextRig } from '@test/support/nextStore'
import { expect, it, onTestFailed } from 'vitest'

const rig = useNextRig()

const [first, last = first] = (process.env.HISTORY_SEEDS ?? '1-8').split('-').map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

it.each(seeds)('ends in the same state whatever goes wrong (seed %i)', { timeout: 120_000 }, async seed => {
  const { gateway } = rig
  const intentions = drawIntentions(seed)
  let world = new World(gateway, seed, false)
  onTestFailed(() => console.error([...world.diary, `Replay with HISTORY_SEEDS=${seed}`].join('\n')))

  const undisturbed = await new User(rig, world, 1002, 1001).live(intentions)
  world = new World(gateway, seed, true)
  const disturbed = await new User(rig, world, 1001, 1002).live(intentions)

  expect(disturbed).toEqual(undisturbed)
  const requestIds = gateway.conversation.effects().map(effect => effect.requestId)
  expect(requestIds).toEqual([...new Set(requestIds)])
})
