// In JavaScript, since Capacitor loads this file without TypeScript support.
import { require as load } from 'tsx/cjs/api'

export const {
  appId,
  appName,
  webDir,
  backgroundColor,
  plugins,
  android,
  ios,
  server,
  experimental,
} = load('./phone/config.ts', import.meta.url).config
