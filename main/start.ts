import { writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { createHost } from '../host/real'
import { version } from '../package.json'
import { APP_NAME, DEFAULT_PORTAL_URL } from '../shared/constants'
import { isPathInside, paths, requireAnswers } from './app'
import { environmentFlag, environmentText } from './app/environment'
import { COR_FUNDO } from './app/main-window'
import { startApplication } from './frame/start-up'
import { windowTexts } from './frame/window-texts'

declare global {
  interface ImportMeta {
    /** Filled in by the build: false only in one made for development. */
    env: { PROD: boolean }
  }
}

const root = resolve(fileURLToPath(new URL('../..', import.meta.url)))

const host = createHost({
  name: APP_NAME,
  version,
  packaged: import.meta.env.PROD,
  folders: { app: root, resources: root, userData: environmentText('userData') },
  backgroundColor: COR_FUNDO,
  texts: windowTexts,
  pageGlobals: { LUMACREST_PORTAL_URL: DEFAULT_PORTAL_URL },
  mayShowPicture,
  headless: environmentFlag('headless'),
  testPort: environmentFlag('testPort'),
  choose: environmentText('choose'),
})
void startApplication(host).then(() => {
  const picture = environmentText('picture')
  if (picture) host.windows()[0]?.on('load-finished', () => void savePicture(picture))
})

async function savePicture(path: string): Promise<void> {
  // By then the page has asked for its first data and shown it.
  await pause(1500)
  writeFileSync(path, await host.screenshot())
}

/** The page shows pictures that it was given, and no others of the disk. */
async function mayShowPicture(path: string): Promise<boolean> {
  await requireAnswers(path)
  const folders = [
    paths.workspaceDir(),
    paths.jobsDir(),
    paths.scriptsUserDir(),
    join(paths.cacheDir(), 'sessao-r'),
  ]
  return folders.some((folder) => isPathInside(path, folder))
}
