import type { TimelineBlock } from '@/services/api/records/runs'
import { textOf } from '@/utils/values'
import { elapsedMs, withFields } from './fields'

/** The place of one block. The block in it is replaced at every change, so blocks handed out earlier stay as they were. */
export interface Slot {
  block: TimelineBlock
  index: number
  /** How many process blocks stand before it. */
  processIndex: number
}

export type TextKind = 'text' | 'thinking'

function isText(block: TimelineBlock): boolean {
  return block.kind === 'text' || block.kind === 'thinking'
}

function isProcessStep(block: TimelineBlock): boolean {
  return block.kind === 'thinking' || block.kind === 'tool' || block.kind === 'compaction'
}

/** A list that is edited in place and handed out as a copy, the same copy for as long as nothing changes. */
class BlockList {
  private readonly blocks: TimelineBlock[] = []
  private copy: TimelineBlock[] | undefined

  get length(): number {
    return this.blocks.length
  }

  set(index: number, block: TimelineBlock): void {
    this.blocks[index] = block
    this.copy = undefined
  }

  cutAt(length: number): void {
    if (length === this.blocks.length) return
    this.blocks.length = length
    this.copy = undefined
  }

  snapshot(): TimelineBlock[] {
    return (this.copy ??= this.blocks.slice())
  }
}

/** The blocks of a run in order of creation, indexed so that no ordinary event has to search them. */
export class Timeline {
  private readonly slots: Slot[] = []
  private readonly allBlocks = new BlockList()
  private readonly processBlocks = new BlockList()
  private readonly slotsById = new Map<string, Slot>()
  /** Text and thinking that belongs to no message stands under undefined. */
  private readonly firstSlotsByMessage = new Map<string | undefined, Slot>()
  private readonly runningSlots = new Set<Slot>()

  blocks(): TimelineBlock[] {
    return this.allBlocks.snapshot()
  }

  process(): TimelineBlock[] {
    return this.processBlocks.snapshot()
  }

  find(id: string): Slot | undefined {
    return this.slotsById.get(id)
  }

  last(): Slot | undefined {
    return this.slots[this.slots.length - 1]
  }

  firstOfMessage(messageId: string | undefined): Slot | undefined {
    return this.firstSlotsByMessage.get(messageId)
  }

  running(): Slot[] {
    return [...this.runningSlots]
  }

  /** Of any name when none is given. */
  latestRunningTool(name?: string): Slot | undefined {
    let latest: Slot | undefined
    for (const slot of this.runningSlots) {
      const matches = slot.block.kind === 'tool' && (name === undefined || slot.block.name === name)
      if (matches && (!latest || slot.index > latest.index)) latest = slot
    }
    return latest
  }

  append(block: TimelineBlock): Slot {
    const slot: Slot = { block, index: 0, processIndex: 0 }
    this.slotsById.set(block.id, slot)
    if (isText(block) && !this.firstSlotsByMessage.has(block.message_id)) {
      this.firstSlotsByMessage.set(block.message_id, slot)
    }
    this.placeAtEnd(slot)
    return slot
  }

  /** Sets fields of a block; undefined removes one. */
  update(slot: Slot, fields: Partial<TimelineBlock>): void {
    slot.block = withFields(slot.block, fields)
    this.write(slot)
  }

  /** Nearly every event of a run ends here, so it goes without the general `update`. */
  extend(slot: Slot, delta: string): void {
    slot.block = { ...slot.block, content: slot.block.content + delta }
    this.write(slot)
  }

  /** Completes the running text and thinking blocks, or only those of one kind. */
  closeText(at: string | undefined, kind?: TextKind): void {
    for (const slot of this.runningSlots) {
      if (kind ? slot.block.kind !== kind : !isText(slot.block)) continue
      this.update(slot, {
        status: 'completed',
        finished_at: textOf(at),
        duration_ms: elapsedMs(slot.block.started_at, at),
      })
    }
  }

  /** Puts new blocks where the message's first block stood, or at the end, and removes the message's former ones. */
  replaceMessage(messageId: string | undefined, blocks: readonly TimelineBlock[]): void {
    const first = this.firstOfMessage(messageId)
    const displaced = first ? this.cutFrom(first) : []
    const others: Slot[] = []
    this.firstSlotsByMessage.delete(messageId)

    for (const slot of displaced) {
      if (isText(slot.block) && slot.block.message_id === messageId) {
        this.slotsById.delete(slot.block.id)
        this.runningSlots.delete(slot)
      } else {
        others.push(slot)
      }
    }
    for (const block of blocks) this.append(block)
    for (const slot of others) this.placeAtEnd(slot)
  }

  private cutFrom(slot: Slot): Slot[] {
    this.allBlocks.cutAt(slot.index)
    this.processBlocks.cutAt(slot.processIndex)
    return this.slots.splice(slot.index)
  }

  private placeAtEnd(slot: Slot): void {
    slot.index = this.slots.length
    slot.processIndex = this.processBlocks.length
    this.slots.push(slot)
    this.write(slot)
  }

  private write(slot: Slot): void {
    this.allBlocks.set(slot.index, slot.block)
    if (isProcessStep(slot.block)) this.processBlocks.set(slot.processIndex, slot.block)
    if (slot.block.status === 'running') this.runningSlots.add(slot)
    else this.runningSlots.delete(slot)
  }
}
