import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { CSP } from './shared/content-policy.ts'

/** Only into the built page: live reload writes scripts into it, which the policy forbids. */
const contentPolicy: Plugin = {
  name: 'content-policy',
  apply: 'build',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      attrs: { 'http-equiv': 'Content-Security-Policy', content: CSP },
      injectTo: 'head-prepend',
    },
  ],
}

/** The page's own styles stand in it: it is seen as soon as it is there. */
const ownStyles: Plugin = {
  name: 'own-styles',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (html, { bundle = {} }) =>
      html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, (link, file) => {
        const styles = bundle[file]
        return styles?.type === 'asset' ? `<style>${styles.source}</style>` : link
      }),
  },
}

/** The interface. */
export default defineConfig({
  root: 'ui',
  plugins: [react(), contentPolicy, ownStyles],
  build: { outDir: '../dist/ui', emptyOutDir: false, assetsInlineLimit: 0, chunkSizeWarningLimit: 5000 },
})
