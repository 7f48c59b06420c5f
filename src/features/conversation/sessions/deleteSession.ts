import { ApiError } from '@/services/api/apiError'
import { GatewayApi } from '@/services/api/gatewayApi'

/** A session that is gone already, deleted on another device or by a call whose reply was lost, counts as deleted. */
export async function deleteSession(sessionId: string): Promise<void> {
  try {
    await GatewayApi.sessions.remove(sessionId)
  } catch (failure) {
    if (!(failure instanceof ApiError && failure.status === 404)) throw failure
  }
}
