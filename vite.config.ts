import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

/** Live reload writes scripts into the page, which the built page forbids. */
const withoutContentPolicy: Plugin = {
  name: 'without-content-policy',
  apply: 'serve',
  transformIndexHtml: (html) => html.replace(/<meta\s+http-equiv="Content-Security-Policy"[^>]*>/, ''),
}

/** The interface. */
export default defineConfig({
  root: 'ui',
  plugins: [react(), withoutContentPolicy],
  build: { outDir: '../dist/ui', emptyOutDir: false, assetsInlineLimit: 0, chunkSizeWarningLimit: 5000 },
})
