/*
 * Sets up the tests as two projects, which take over the shared timeouts and setup through
 * `extends`.
 */
import { defineConfig } from 'vitest/config'
import { endStuckFiles } from './scripts/stuck-tests.ts'

/**
 * The server's tests and four of the sync tests match both projects, so a full run executes them
 * twice, the second time with the global setup for `postgres`.
 */
export default defineConfig({
  test: {
    // Long enough for a busy machine.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
    reporters: ['default', endStuckFiles(15)],
    setupFiles: 'vitest.setup.ts',
    // Many tests provoke failures, which the app reports.
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: { name: 'all', include: ['{shared,src,server,content,scripts,phone}/**/*.test.ts'] },
      },
      {
        extends: true,
        test: {
          name: 'postgres',
          include: [
            'server/**/*.test.ts',
            'src/data/sync/{deletions,own-content,restore,shared-sets}.test.ts',
          ],
          globalSetup: 'server/testing/postgres.ts',
        },
      },
    ],
  },
})
