/*
 * Lets tests read notices after their delivery: allDelivered looks into UntoldNotice every 10 ms
 * through a store of its own, and noticesOf asks the service as the device.
 */
import { setTimeout } from 'node:timers/promises'
import type { MessageInfo } from '../../shared/records'
import { openStore } from '../store/open-store'
import { appId, type Device } from './device'

/** Waits until the outbox is empty. */
export async function allDelivered(database: string) {
  const store = openStore(database)
  while (await store.first('SELECT 1 FROM UntoldNotice')) await setTimeout(10)
  await store.close()
}

/** A learner's latest notices, with their contents. */
export async function noticesOf(device: Device) {
  const asked = { userId: device.userId, cursor: undefined, newest: -1, appId }
  const { results } = (await device.call('getMessageByUser', asked))!
  // Content that isn't JSON makes the parse throw, and the whole call fails with it.
  return (results as MessageInfo[]).map(({ content, ...notice }) => ({
    ...notice,
    content: JSON.parse(content!) as Record<string, unknown>,
  }))
}
