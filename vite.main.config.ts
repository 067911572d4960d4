import { defineConfig } from 'vite'

/** The back end, for Node. */
export default defineConfig({
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'dist/main',
    emptyOutDir: false,
    rollupOptions: { input: { start: 'main/start.ts', portal: 'portal/index.ts' } },
  },
})
