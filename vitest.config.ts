import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: { include: ['{src,server,content,scripts}/**/*.test.ts'] },
})
