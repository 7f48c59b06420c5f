/*
 * Offers a restart once a new mini-program version is ready. Registration hooks listeners onto the
 * platform's update manager, and the ready listener asks the user before applying the update.
 */
import { attempt } from '@/utils/attempt'
import { showSystemConfirm, showToast } from '../feedback'

interface UpdateManager {
  onUpdateReady?(listener: () => void): void
  onUpdateFailed?(listener: () => void): void
  applyUpdate(): void
}

interface UpdatePlatform {
  getUpdateManager?(): UpdateManager | undefined
}

declare const wx: Required<UpdatePlatform>

const weixin: UpdatePlatform = {
  // Looked up on each call, not on loading. Where `uni` has no manager, `wx` is tried; either name
  // may be missing, and the attempt absorbs the error.
  getUpdateManager: () => attempt(() => uni.getUpdateManager()) ?? attempt(() => wx.getUpdateManager()),
}

let miniProgramUpdateRegistered = false

async function offerRestart(manager: UpdateManager): Promise<void> {
  const isWanted = await showSystemConfirm({
    title: '更新提示',
    content: '新版本已就绪，是否立即重启应用？',
    confirmText: '立即重启',
    cancelText: '稍后',
  })
  if (!isWanted) return
  try {
    manager.applyUpdate()
  } catch {
    showToast('重启失败，请手动重启小程序')
  }
}

/** WeChat downloads a new version by itself; all that is left to us is to offer the restart. */
export function registerMiniProgramUpdate(platform = weixin): 'registered' | 'already' | 'unsupported' {
  const manager = platform.getUpdateManager?.()
  if (!manager?.onUpdateReady) return 'unsupported'
  if (miniProgramUpdateRegistered) return 'already'
  // Set only once support is certain, so an 'unsupported' answer leaves a later call free to
  // register.
  miniProgramUpdateRegistered = true
  manager.onUpdateReady(() => offerRestart(manager))
  manager.onUpdateFailed?.(() => showToast('新版本下载失败，请检查网络后重启重试', { durationMs: 3000 }))
  return 'registered'
}
