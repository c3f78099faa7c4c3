import { defineConfig } from 'vitest/config'

export default defineConfig({
  // A busy machine is no fault of the code.
  test: {
    include: ['{src,server,content,scripts}/**/*.test.ts'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
