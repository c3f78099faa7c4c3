import { defineConfig, type PlaywrightTestConfig } from '@playwright/test'
import { findBrowser, findOldBrowser } from './scripts/browser'
import { oldest } from './scripts/oldest-browsers'

const port = Number(process.env.TEST_PORT ?? 4178)
const sourcePort = port + 1

/** Tests of the second edition, which is built into its own folder. */
const ofListening = /listening\.spec\.ts$/
/** Tests that access the source modules, which need a development server. */
const fromSource = /(games|kit|navigation|storage)\.spec\.ts$/

const launchOptions = {
  executablePath: findBrowser(),
  args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
}

type Config = PlaywrightTestConfig<object, { appFolder: string | undefined }>

const projects: NonNullable<Config['projects']> = [
  {
    name: 'app',
    testIgnore: [fromSource, ofListening],
    use: { baseURL: `http://localhost:${port}` },
  },
  { name: 'listening', testMatch: ofListening, use: { appFolder: 'dist-listening' } },
  { name: 'source', testMatch: fromSource, use: { baseURL: `http://localhost:${sourcePort}` } },
]

/** Runs the tests that are marked with `@oldest` in the oldest Chromium, too. */
function inOldest() {
  const executablePath = findOldBrowser()
  if (!executablePath) {
    // Each worker reads this file again.
    if (!process.env.TEST_WORKER_INDEX) {
      console.log(
        `Skipping the tests in Chromium ${oldest.chrome}: its package is missing, or this isn't Linux on x64.`,
      )
    }
    return []
  }
  return projects.map(({ name, use, ...more }) => ({
    ...more,
    name: `${name} in Chromium ${oldest.chrome}`,
    grep: /@oldest/,
    use: { ...use, launchOptions: { ...launchOptions, executablePath } },
  }))
}

export default defineConfig<Config>({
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
    launchOptions,
  },
  projects: [...projects, ...inOldest()],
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
