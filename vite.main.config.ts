import { defineConfig } from 'vite'

/** The back end, for Node. */
export default defineConfig({
  // As a package of many files it would hold up the start.
  ssr: { noExternal: ['ws'] },
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'dist/main',
    emptyOutDir: false,
    rollupOptions: {
      input: {
        start: 'main/start.ts',
        portal: 'portal/of-profile.ts',
        request: 'tools/request/index.ts',
        'stand-in': 'e2e/stand-in/alone.ts',
      },
    },
  },
})
