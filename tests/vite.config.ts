import { mergeConfig } from 'vite'
import app from '../vite.config.ts'

/** Serves the source without reloading pages, which would disturb the tests. */
export default mergeConfig(app, {
  cacheDir: 'node_modules/.vite-tests',
  server: { hmr: false, ws: false, watch: null },
})
