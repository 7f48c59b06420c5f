/*
 * Gathers the chunks of one frame in a buffer of the announced size and hands on the decoded text
 * at the end. The order is begin, chunks by rising index, end; whatever departs from it is
 * reported as a failure. A failure does not discard the partial frame: only `clear` does, and it
 * also stops the timer.
 */
import { decodeUtf8 } from '@/utils/utf8'
import type { CancelTimer, Clock } from './clock'
import { passingFailure, type Failure } from './failures'
import { CHUNK_BYTES, type BlobFrame } from './parseFrame'

const ASSEMBLY_LIMIT_MS = 30_000

interface AssemblyListener {
  onText(text: string): void
  onFailure(failure: Failure): void
}

interface PartialFrame {
  id: string
  bytes: Uint8Array
  receivedBytes: number
  cancelTimeout: CancelTimer
}

/** Joins a frame that arrives in chunks. Chunks are cut inside characters too, so only the whole is decoded. */
export class ChunkAssembly {
  private partial: PartialFrame | null = null

  constructor(
    private readonly clock: Clock,
    private readonly listener: AssemblyListener,
  ) {}

  get isUnderWay(): boolean {
    return this.partial !== null
  }

  receive(frame: BlobFrame): void {
    if (!this.accept(frame)) this.listener.onFailure(passingFailure('实时数据分片无效，正在恢复连接'))
  }

  clear(): void {
    this.partial?.cancelTimeout()
    this.partial = null
  }

  private accept(frame: BlobFrame): boolean {
    if (frame.type === 'blob.invalid') return false
    if (frame.type === 'blob.begin') return this.begin(frame.id, frame.bytes)
    // Also refuses a chunk or an end when no frame has begun, as the id is then undefined.
    if (this.partial?.id !== frame.id) return false
    return frame.type === 'blob.chunk' ? this.add(this.partial, frame.index, frame.data) : this.finish(this.partial)
  }

  /**
   * The time limit covers the frame as a whole and is not extended by arriving chunks.
   */
  private begin(id: string, size: number): boolean {
    if (this.partial) return false
    const cancelTimeout = this.clock.after(ASSEMBLY_LIMIT_MS, () =>
      this.listener.onFailure(passingFailure('实时数据分片接收超时')),
    )
    this.partial = { id, bytes: new Uint8Array(size), receivedBytes: 0, cancelTimeout }
    return true
  }

  /**
   * Every chunk but the last must be full. With chunks of 32,768 bytes, a frame of 40,000 takes
   * 32,768 at index 0 and exactly 7,232 at index 1. Requiring missing bytes keeps out an empty
   * chunk after the last.
   */
  private add(partial: PartialFrame, index: number, chunk: Uint8Array): boolean {
    const missingBytes = partial.bytes.length - partial.receivedBytes
    const isNext = missingBytes > 0 && index * CHUNK_BYTES === partial.receivedBytes
    if (!isNext || chunk.length !== Math.min(CHUNK_BYTES, missingBytes)) return false
    partial.bytes.set(chunk, partial.receivedBytes)
    partial.receivedBytes += chunk.length
    return true
  }

  private finish({ bytes, receivedBytes }: PartialFrame): boolean {
    const text = receivedBytes === bytes.length ? decodeUtf8(bytes) : null
    if (text === null) return false
    // Cleared before the text is handed on, so the listener finds no frame under way and the timer
    // cannot fire.
    this.clear()
    this.listener.onText(text)
    return true
  }
}
