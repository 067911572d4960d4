// `npm start`: from a fresh clone to the open window.
import { spawn } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import build from './build.mjs'
import { root, setUp } from './setup.mjs'

setUp()
await build()

// With Node's own four threads for files, four reads from a network share that hangs would stop all others.
const environment = { UV_THREADPOOL_SIZE: '16', ...process.env }
const { startPortalOfProfile } = await import('../dist/main/portal.js')
const portal = environment.LUMACREST_PORTAL_URL ? null : await startPortalOfProfile()
if (portal) environment.LUMACREST_PORTAL_URL = portal.address

const picture = join(root, 'dist', 'window.png')
const hasScreen = process.platform !== 'linux' || environment.DISPLAY || environment.WAYLAND_DISPLAY
if (!hasScreen) {
  rmSync(picture, { force: true })
  Object.assign(environment, { LUMACREST_HEADLESS: '1', LUMACREST_PICTURE: picture })
  console.log(
    'There is no screen here, so the workbench runs without a window until you stop it with Ctrl+C.',
  )
}

const application = spawn(
  process.execPath,
  ['--import', './tools/end-with-parent.mjs', 'dist/main/start.js'],
  {
    cwd: root,
    env: environment,
    stdio: ['pipe', 'inherit', 'inherit'],
  },
)
// Ctrl+C in a terminal reaches the application by itself; it closes in good order, and then so do we.
process.on('SIGINT', () => {})
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => application.kill(signal))
application.on('close', async (code) => {
  await portal?.close()
  process.exit(code ?? 1)
})

if (!hasScreen) {
  const waiting = setInterval(() => {
    if (!existsSync(picture)) return
    clearInterval(waiting)
    console.log(`A picture of its window: ${picture}`)
  }, 200)
}
