import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** The interface. */
export default defineConfig({
  root: 'ui',
  plugins: [react()],
  build: { outDir: '../dist/ui', emptyOutDir: true, assetsInlineLimit: 0, chunkSizeWarningLimit: 5000 },
})
