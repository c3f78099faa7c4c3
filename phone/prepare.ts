// Runs after each "npx cap add" and "npx cap sync", and adapts the phone project to this app.
import { loadEnv } from 'vite'
import { prepareAndroid } from './android.ts'
import { prepareIos } from './ios.ts'

const { VITE_SERVICE_URL: address = '' } = loadEnv('production', process.cwd())
if (!URL.canParse(address)) {
  console.error(
    'The project is not ready: VITE_SERVICE_URL has to say where the study service runs, here as for the build. Then run "npx cap sync".',
  )
  process.exit(1)
}
const service = new URL(address)

const prepare = { android: prepareAndroid, ios: prepareIos }
prepare[process.env.CAPACITOR_PLATFORM_NAME as keyof typeof prepare]?.(service)
