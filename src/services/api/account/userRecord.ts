import { isNonBlankText, isRecord } from '@/utils/values'
import { ApiError } from '../apiError'
import { apiRequest } from '../http'
import { unwrapAccountReply } from './accountReply'
import { isUserId, type AuthUser } from './session'

export async function fetchUserInfo(accessToken: string): Promise<AuthUser> {
  const reply = await apiRequest('/velmoApi/user/info', { target: 'auth', token: accessToken })
  const data = unwrapAccountReply(reply, 'USER_INFO_FAILED')
  const record = isRecord(data) ? data : {}
  const name = [record.username, record.name, record.nickname].find(isNonBlankText)
  if (!isUserId(record.id) || !name) throw new ApiError(502, 'USER_INFO_INVALID_RESPONSE', '用户信息无效')
  return { id: record.id, name: name.trim(), avatar: typeof record.image === 'string' ? record.image : null }
}

export async function updateUsername(accessToken: string, name: string): Promise<void> {
  const reply = await apiRequest('/velmoApi/user/info/updateField', {
    method: 'POST',
    target: 'auth',
    token: accessToken,
    data: { field: 'username', value: name },
  })
  unwrapAccountReply(reply, 'USERNAME_UPDATE_FAILED')
}
