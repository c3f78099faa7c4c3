import { defineConfig } from 'vite'
import { content } from './scripts/content.ts'
import { mathjax } from './scripts/mathjax.ts'
import { offline } from './scripts/offline.ts'

export default defineConfig({
  plugins: [content(), mathjax(), offline()],
  build: {
    target: 'es2022',
    outDir: 'dist',
    license: { fileName: 'licences.md' },
    // How long each plug-in took is nothing that those who start the app must know.
    rolldownOptions: { checks: { pluginTimings: false } },
  },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
})
