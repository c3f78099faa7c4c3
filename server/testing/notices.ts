import type { MessageInfo } from '../../shared/records'
import { appId, type Device } from './device'

/** A learner's latest notices, with their contents. */
export async function noticesOf(device: Device) {
  const asked = { userId: device.userId, cursor: undefined, newest: -1, appId }
  const { results } = (await device.call('getMessageByUser', asked))!
  return (results as MessageInfo[]).map(({ content, ...notice }) => ({
    ...notice,
    content: JSON.parse(content!) as Record<string, unknown>,
  }))
}
