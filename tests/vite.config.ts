import { mergeConfig } from 'vite'
import app from '../vite.config.ts'

/** Serves the source, and never reloads a page that a test is looking at. */
export default mergeConfig(app, {
  cacheDir: 'node_modules/.vite-tests',
  server: { hmr: false, ws: false, watch: null },
})
