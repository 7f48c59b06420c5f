import { spawn } from 'node:child_process'
import { projectRoot } from './project'

export interface RunOptions {
  cwd?: string
  env?: Record<string, string>
  /** Shows the output as it comes instead of collecting it. */
  isLive?: boolean
}

export interface RunResult {
  ok: boolean
  output: string
}

/** Runs a Node script to its end. It does not outlive this process. */
export function runNode(args: string[], { cwd = projectRoot, env, isLive }: RunOptions = {}): Promise<RunResult> {
  const child = spawn(process.execPath, args, {
    cwd,
    env: { ...process.env, ...env },
    stdio: isLive ? 'inherit' : ['ignore', 'pipe', 'pipe'],
  })
  const stop = () => child.kill()
  process.once('exit', stop)

  const chunks: Buffer[] = []
  child.stdout?.on('data', chunk => chunks.push(chunk))
  child.stderr?.on('data', chunk => chunks.push(chunk))

  return new Promise((resolve, reject) => {
    child.on('error', reject)
    child.on('close', code => {
      process.off('exit', stop)
      resolve({ ok: code === 0, output: Buffer.concat(chunks).toString() })
    })
  })
}

/** Makes Ctrl-C and `kill` an ordinary exit, so that the scripts this process started end with it. */
export function exitOnSignals() {
  process.setMaxListeners(0)
  process.once('SIGINT', () => process.exit(130))
  process.once('SIGTERM', () => process.exit(143))
}
