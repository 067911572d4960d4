// `npm run dev`: the page shows each change at once, and the back end starts anew with each of its own.
import { spawn, spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { root, setUp } from './setup.mjs'

const GENERATED_FROM = ['shared/i18n/textos', 'r-library/cards'].map((folder) => join(root, folder))

setUp()
generate()

process.env.NODE_ENV = 'development'
const vite = await import('vite')
const { module } = await vite.runnerImport('./portal/of-profile.ts')
const portal = process.env.LUMACREST_PORTAL_URL ? null : await module.startPortalOfProfile()

const server = await vite.createServer({ configFile: 'vite.config.ts', server: { host: '127.0.0.1' } })
await server.listen()
server.watcher.add(GENERATED_FROM).on('all', (_, path) => {
  if (!GENERATED_FROM.some((folder) => path.startsWith(folder))) return
  generate()
  restartApplication()
})

let application = null
await watch('vite.page.config.ts', 'dist/page')
await watch('vite.main.config.ts', 'dist/dev')
startApplication()

function generate() {
  spawnSync(process.execPath, ['tools/generate.mjs'], { cwd: root, stdio: 'inherit' })
}

/** Resolves after the first build; each later one restarts the back end. */
async function watch(configFile, outDir) {
  const watcher = await vite.build({ configFile, logLevel: 'warn', build: { outDir, watch: {} } })
  await new Promise((built) => {
    watcher.on('event', ({ code }) => {
      if (code !== 'END') return
      built()
      restartApplication()
    })
  })
}

function startApplication() {
  application = spawn(process.execPath, ['--import', './tools/end-with-parent.mjs', 'dist/dev/start.js'], {
    cwd: root,
    env: {
      UV_THREADPOOL_SIZE: '16',
      ...process.env,
      LUMACREST_DEV_SERVER: server.resolvedUrls.local[0],
      ...(portal && { LUMACREST_PORTAL_URL: portal.address }),
    },
    stdio: ['pipe', 'inherit', 'inherit'],
  })
  application.once('close', end)
}

/** The one that is running reads its code and its texts only once. */
function restartApplication() {
  if (!application) return
  application.removeListener('close', end)
  application.once('close', startApplication).kill()
  application = null
}

/** The person closed the window. */
function end(code) {
  process.exit(code ?? 1)
}
