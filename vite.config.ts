import { defineConfig } from 'vite'
import { mathjax } from './scripts/mathjax.ts'
import { offline } from './scripts/offline.ts'

export default defineConfig({
  plugins: [mathjax(), offline()],
  build: { target: 'es2022', outDir: 'dist' },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
})
