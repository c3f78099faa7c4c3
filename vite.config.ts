/*
 * Sets up how Vite serves and builds the app. The tests' configuration is merged from this one, so
 * changes here reach their server too.
 */
import { defineConfig } from 'vite'
import { appPage } from './scripts/app-page.ts'
import { compress } from './scripts/compress.ts'
import { content } from './scripts/content.ts'
import { icons } from './scripts/icons.ts'
import { laterEntries } from './scripts/later-entries.ts'
import { mathjax } from './scripts/mathjax.ts'
import { offline } from './scripts/offline.ts'
import { buildTargets } from './scripts/oldest-browsers.ts'
import { partFiles } from './scripts/part-files.ts'
import { preload } from './scripts/preload.ts'
import { styles } from './scripts/styles.ts'
import { switches } from './scripts/switches.ts'
import { appFolder } from './shared/editions/chosen.ts'

/** Hides the timings of the plug-ins. */
const rolldownOptions = { checks: { pluginTimings: false } }

/** For `npm run dev`: the address of a running study service, which answers the app's calls. */
const { SERVICE } = process.env
/**
 * Vite compares these with the start of a path, so `/upload` also covers longer paths that begin
 * with it.
 */
const servicePaths = ['/getcountry', '/tavrin', '/upload', '/web/uploadmedia']

/**
 * Workers are bundled apart from the page and don't get its plug-ins, so `switches` is named again
 * for them. SQLite is left out of the pre-bundling because it finds its `.wasm` file relative to
 * its own script.
 */
export default defineConfig({
  plugins: [
    appPage(),
    switches(),
    laterEntries(),
    styles(),
    content(),
    icons(),
    mathjax(),
    preload(),
    partFiles(),
    offline(),
    compress(),
  ],
  server: SERVICE
    ? { proxy: Object.fromEntries(servicePaths.map(path => [path, SERVICE])) }
    : undefined,
  build: {
    target: buildTargets,
    outDir: appFolder,
    license: { fileName: 'licences.md' },
    rolldownOptions,
  },
  worker: { format: 'es', rolldownOptions, plugins: () => [switches()] },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
})
