import { defineConfig } from '@playwright/test'
import { findBrowser } from './scripts/browser'

const port = Number(process.env.TEST_PORT ?? 4178)
const sourcePort = port + 1

/** Tests that reach into the source, which a server of its own gives them. */
/** Journeys through the second edition, which is built into a folder of its own. */
const ofListening = /listening\.spec\.ts$/

const fromSource = /(games|kit|navigation|storage)\.spec\.ts$/

export default defineConfig<object, { appFolder: string | undefined }>({
  testDir: 'tests',
  outputDir: 'test-results',
  workers: 4,
  // A busy machine takes its time.
  timeout: 120_000,
  expect: { timeout: 30_000 },
  // A test that passes only then is named as flaky at the end.
  retries: process.env.CI ? 2 : 0,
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
    // Whoever develops may have a server of their own running.
    command: `${command} --port ${port} --strictPort --bypass-lock`,
    port,
    reuseExistingServer: !process.env.CI,
  })),
})
