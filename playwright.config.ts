import { defineConfig } from '@playwright/test'
import { findBrowser } from './scripts/browser'

const port = Number(process.env.TEST_PORT ?? 4178)
const sourcePort = port + 1

/** Tests of the second edition, which is built into its own folder. */
const ofListening = /listening\.spec\.ts$/
/** Tests that access the source modules, which need a development server. */
const fromSource = /(games|kit|navigation|storage)\.spec\.ts$/

export default defineConfig<object, { appFolder: string | undefined }>({
  testDir: 'tests',
  outputDir: 'test-results',
  workers: 4,
  // Long enough for a busy machine.
  timeout: 120_000,
  expect: { timeout: 30_000 },
  // A test that fails once shows a fault, so nothing is tried again.
  retries: 0,
  reporter: 'list',
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    launchOptions: {
      executablePath: findBrowser(),
      args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
    },
  },
  projects: [
    {
      name: 'app',
      testIgnore: [fromSource, ofListening],
      use: { baseURL: `http://localhost:${port}` },
    },
    { name: 'listening', testMatch: ofListening, use: { appFolder: 'dist-listening' } },
    { name: 'source', testMatch: fromSource, use: { baseURL: `http://localhost:${sourcePort}` } },
  ],
  webServer: [
    { command: 'npx vite preview', port },
    { command: 'npx vite --config tests/vite.config.ts', port: sourcePort },
  ].map(({ command, port }) => ({
    // Uses its own port, since the developer's server may be running.
    command: `${command} --port ${port} --strictPort --bypass-lock`,
    port,
    // A server that is already there may serve other sources.
    reuseExistingServer: false,
  })),
})
