import { defineConfig } from 'vite'

/** What the host puts into the page before the page's own code. */
export default defineConfig({
  build: {
    lib: { entry: 'host/page/start.ts', name: 'host', formats: ['iife'], fileName: () => 'host.js' },
    outDir: 'dist/page',
    emptyOutDir: false,
  },
})
