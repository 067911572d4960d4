import { writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { createHost } from '../host/real'
import { version } from '../package.json'
import { APP_NAME, COR_FUNDO, DEFAULT_PORTAL_URL } from '../shared/constants'
import { environmentFlag, environmentText } from './app/environment'

declare global {
  interface ImportMeta {
    /** Filled in by the build: false only in one made for development. */
    env: { PROD: boolean }
  }
}

const root = resolve(fileURLToPath(new URL('../..', import.meta.url)))

/** All but the host. It is read while the browser starts, which takes longer. */
const backEnd = () => import('./frame')

const host = createHost({
  name: APP_NAME,
  version,
  packaged: import.meta.env.PROD,
  folders: { app: root, resources: root, userData: environmentText('userData') },
  backgroundColor: COR_FUNDO,
  texts: async () => (await backEnd()).windowTexts(),
  pageGlobals: { LUMACREST_PORTAL_URL: DEFAULT_PORTAL_URL },
  mayShowPicture: async (path) => (await backEnd()).mayShowPicture(path),
  headless: environmentFlag('headless'),
  testPort: environmentFlag('testPort'),
  choose: environmentText('choose'),
})
// Whatever goes wrong is told to the back end, which asks again.
await host.lock().catch(() => {})
const { startApplication } = await backEnd()
await startApplication(host)
const picture = environmentText('picture')
if (picture) host.windows()[0]?.on('load-finished', () => void savePicture(picture))

async function savePicture(path: string): Promise<void> {
  // By then the page has asked for its first data and shown it.
  await pause(1500)
  writeFileSync(path, await host.screenshot())
}
