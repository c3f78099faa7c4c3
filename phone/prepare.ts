// Runs after each "npx cap add" and "npx cap sync": gives the phone's project what is this app's own.
import { loadEnv } from 'vite'
import { prepareAndroid } from './android.ts'
import { prepareIos } from './ios.ts'

const { VITE_SERVICE_URL: address = '' } = loadEnv('production', process.cwd())
if (!URL.canParse(address)) {
  throw new Error('Say where the study service runs, as for the build: VITE_SERVICE_URL')
}
const service = new URL(address)

const prepare = { android: prepareAndroid, ios: prepareIos }
prepare[process.env.CAPACITOR_PLATFORM_NAME as keyof typeof prepare]?.(service)
