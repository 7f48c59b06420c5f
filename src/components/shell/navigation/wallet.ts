import { copyText } from '@/platform/input/clipboard'
import { AppConfig, isRealMode } from '@/platform/config'
import { openAddress } from '@/platform/routes/openAddress'
import { isAndroidApp, isAppPlatform } from '@/platform/probes'
import { unwrapAccountReply } from '@/services/api/account/accountReply'
import { apiRequest } from '@/services/api/http'
import { attempt } from '@/utils/attempt'
import { isRecord, numberBlankAsZero } from '@/utils/values'
import { isWebAddress } from '@/utils/webAddress'

interface Wallet {
  computingPower: number
  acorn: number
}

/** Null in mock mode, and when the account service refuses or names no balance. Rejects when the request fails. */
export async function fetchWallet(): Promise<Wallet | null> {
  if (!isRealMode()) return null
  const reply = await apiRequest('/velmoApi/userWallet/myWallet', { method: 'GET', target: 'gateway' })
  const data = attempt(() => unwrapAccountReply(reply, 'WALLET_FAILED'))
  if (!isRecord(data)) return null
  const computingPower = numberBlankAsZero(data.computingPower)
  return computingPower === null ? null : { computingPower, acorn: numberBlankAsZero(data.acorn) ?? 0 }
}

/** The iOS app may not lead to a payment outside its store. */
export function isTopUpAvailable(): boolean {
  return !isAppPlatform() || isAndroidApp()
}

export function openTopUp(): void {
  const address = `${AppConfig.gatewayOrigin}/zentrafol/pay?type=power`
  if (isWebAddress(address) && !openAddress(address)) void copyText(address)
}
