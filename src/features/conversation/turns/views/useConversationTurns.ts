import { computed, type ComputedRef } from 'vue'
import type { TurnRecord, UserInputRequest } from '@/services/api/records/sessions'
import { buildTurnView, userInputsOf, type TurnView } from './turnView'

interface TurnSource {
  /** With the live runs laid over them. A turn that did not change has to be the same object. */
  turns(): readonly TurnRecord[]
  inputs(): readonly UserInputRequest[]
}

/** One view for each turn. A view stays the same object until its turn or one of its questions is replaced. */
export function useConversationTurns(source: TurnSource): ComputedRef<TurnView[]> {
  const views = new WeakMap<TurnRecord, { view: TurnView; checkedAgainst: readonly UserInputRequest[] }>()
  // A copy, so that a list that was changed in place counts as another one.
  const requests = computed(() => [...source.inputs()])

  function viewOf(turn: TurnRecord, all: readonly UserInputRequest[]): TurnView {
    const held = views.get(turn)
    if (held?.checkedAgainst === all) return held.view

    const own = userInputsOf(turn, all)
    const isUnchanged =
      held?.view.userInputs.length === own.length &&
      own.every((request, index) => request === held.view.userInputs[index])
    const view = isUnchanged ? held.view : buildTurnView(turn, own)
    views.set(turn, { view, checkedAgainst: all })
    return view
  }

  return computed(() => {
    const all = requests.value
    return source.turns().map(turn => viewOf(turn, all))
  })
}
