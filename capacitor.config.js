// Capacitor loads this file in a way that knows no TypeScript.
import { require as load } from 'tsx/cjs/api'

export const { appId, appName, webDir, backgroundColor, plugins, android, ios } = load(
  './phone/config.ts',
  import.meta.url,
).config
