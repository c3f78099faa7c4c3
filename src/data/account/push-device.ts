import { DeviceInfo } from '../../../shared/records'
import { version } from '../../core/build'
import { parked } from '../../core/parked'
import { userId } from '../../core/session'
import { platform } from '../../device/platform'
import { ask } from '../../remote'
import { guestId } from './device-session'

/** Sends the device's push token to the service, which needs it to send push messages. */
export async function tellDevice() {
  if (!parked.pushToken) return
  const info = DeviceInfo.create({
    appVersion: version,
    clientPlatform: platform() === 'android' ? 0 : 1,
    deviceId: await guestId(),
    pushToken: parked.pushToken,
    userId: userId(),
  })
  await ask('updateDeviceInfo', { device: info }).catch(console.warn)
}
