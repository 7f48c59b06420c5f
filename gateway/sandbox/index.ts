/** Each user's sandbox: it starts with a run or a prewarm, and stops when it has been idle for the chosen time. */
import type { SandboxStatus } from '../../src/services/api/records/sandbox'
import type { Billing } from '../billing'
import type { ConversationControls } from '../conversation'
import { fieldsOf, integerField, invalid } from '../core/body'
import type { Routes } from '../core/routes'
import { isoTime } from '../core/time'
import type { WorkspaceControls } from '../workspace'
import { Machine, MachineSize, MinuteBilling } from './machine'
import { createMeter } from './meter'

/**
 * In seconds; the config route refuses any other value.
 */
const IDLE_PRESETS = [60, 300, 600]

interface SandboxSetup {
  routes: Routes
  conversation: ConversationControls
  workspace: WorkspaceControls
  billing: Billing
}

/**
 * Invents a load that swings smoothly with the clock, as `wave` moves between 0 and 1 in about 44
 * seconds. A working machine shows 35 to 85 percent CPU and 28 to 40 percent memory, an idle one
 * 0.3 to 1.3 and 9 to 10.
 */
function metricsAt(now: number, isWorking: boolean): SandboxStatus['metrics'] {
  const wave = (1 + Math.sin(now / 7_000)) / 2
  const memory_percent = isWorking ? 28 + 12 * wave : 9 + wave
  return {
    cpu_percent: isWorking ? 35 + 50 * wave : 0.3 + wave,
    memory_percent,
    memory_used_bytes: Math.round((MachineSize.memory_bytes * memory_percent) / 100),
    memory_limit_bytes: MachineSize.memory_bytes,
    sampled_at: isoTime(now),
    stale: false,
  }
}

export function createSandbox({ routes, conversation, workspace, billing }: SandboxSetup) {
  const machines = new Map<number, Machine>()
  const overrides = new Map<number, Partial<SandboxStatus>>()
  // Added to the real time in `clock`. Machines and meter get their time from there, so moving it
  // shifts states and bills together.
  let clockLeadMs = 0

  const clock = () => Date.now() + clockLeadMs

  // Makes the machine on first use and keeps it, so the meter, the routes and the run events share
  // one per user.
  function machineOf(userId: number): Machine {
    const machine = machines.get(userId) ?? new Machine()
    machines.set(userId, machine)
    return machine
  }

  function usedBytes(userId: number): number {
    const files = workspace.filesOf(userId)
    return files.walk().reduce((sum, node) => sum + (files.read(node.path)?.length ?? 0), 0)
  }

  function statusOf(userId: number): SandboxStatus {
    // Read once, so that state, deadlines, metrics and billing in one status agree on the instant.
    const now = clock()
    const machine = machineOf(userId)
    const state = machine.stateAt(now)
    return {
      state,
      idle_seconds: machine.idleSeconds,
      idle_deadline_at: state === 'idle' ? isoTime(machine.idleUntil) : undefined,
      server_time: isoTime(now),
      prewarm_until: now < machine.prewarmUntil ? isoTime(machine.prewarmUntil) : undefined,
      configuration: MachineSize,
      metrics: state === 'running' || state === 'idle' ? metricsAt(now, state === 'running') : undefined,
      storage: { state: 'ready', used_bytes: usedBytes(userId), sampled_at: isoTime(now) },
      billing: {
        ...MinuteBilling,
        mode: 'enforced',
        ...machine.useAt(now),
      },
      ...overrides.get(userId),
    }
  }

  const meter = createMeter(billing, machineOf, clock)

  conversation.onRunStart((userId, runId) => {
    // The old bill must be settled first: if the sandbox has stopped since, `startRun` wakes it
    // and sets its active time to zero, and the last use would be lost.
    meter.closeStopped()
    machineOf(userId).startRun(runId, clock())
    meter.read(userId)
  })
  conversation.onRunEnd((userId, run) => {
    machineOf(userId).endRun(run.id ?? '', clock())
    // A run without an id is looked up as the empty string. A run that the machine doesn't know
    // changes nothing there, and the bill is just read again.
    meter.read(userId)
  })

  routes.add('GET', 'sandbox', ({ user }) => statusOf(user.id))

  routes.add('POST', 'sandbox/prewarm', ({ user }) => {
    // A prewarm can wake the machine as well, so a stopped one is settled first here too. It opens
    // no bill; that waits for a run.
    meter.closeStopped()
    machineOf(user.id).prewarm(clock())
    return { accepted: true }
  })

  routes.add('PUT', 'user/config/sandbox', ({ user, body }) => {
    const idle_seconds = integerField(fieldsOf(body), 'idle_seconds')
    if (!IDLE_PRESETS.includes(idle_seconds)) throw invalid('idle_seconds')
    // Applies at once if the sandbox is up, by counting the new time from now. A stopped one keeps
    // it for its next start.
    machineOf(user.id).setIdleSeconds(idle_seconds, clock())
    return { idle_seconds }
  })

  return {
    statusOf,
    close: meter.close,
    /** Lays the fields over every later status of this user, unchecked. */
    override: (userId: number, fields: Partial<SandboxStatus>) => void overrides.set(userId, fields),
    /** Puts the sandboxes' clock forward, and so ahead of the device's. */
    passTime(ms: number): void {
      clockLeadMs += ms
      // Settles at once what the jump has stopped, without waiting for the meter's next tick.
      meter.closeStopped()
    },
  }
}
