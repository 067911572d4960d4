import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { type Portal, startPortal } from '../portal'
import { signUp } from '../portal/sign-up'

const START_LIMIT_MS = 60_000

export interface Launched {
  /** Where the browser's developer protocol answers, like "http://127.0.0.1:41234". */
  debugAddress: string
  /** The throw-away user-data folder. The workspace lies in it too. */
  profile: string
  portal: Portal
  /** When its process was started, like Date.now(). */
  startedAt: number
  /** An account on the portal, not yet signed in. */
  account: { email: string; password: string }
  /** Ends everything and removes the profile. */
  close(): Promise<void>
}

/**
 * Starts the built application without a window, on a throw-away profile with a portal of its own, and
 * with the port through which its page can be steered.
 * @param fill Puts into the profile what the application is to find there.
 */
export async function launch(
  environment: Record<string, string> = {},
  fill: (profile: string) => void = () => {},
): Promise<Launched> {
  // With a blank, as the real profile's folder has one.
  const profile = mkdtempSync(join(tmpdir(), 'Trevalion Lumacrest '))
  const workspace = join(profile, 'workspace')
  mkdirSync(workspace)
  writeFileSync(join(profile, 'workspace-path.json'), JSON.stringify({ path: workspace }))
  fill(profile)
  const portal = await startPortal(join(profile, 'portal'))
  const account = { email: 'ana@lab.example', password: 'uma senha de teste' }
  await signUp(portal.address, account.email, account.password)

  // A caller may keep a profile of its own, where an earlier browser has left its port.
  const userData = environment.LUMACREST_USER_DATA ?? profile
  await rm(portFile(userData), { force: true })
  // A first start would install software. Whoever wants one puts {"visto": false} there.
  const setup = join(userData, 'setup.json')
  mkdirSync(userData, { recursive: true })
  if (!existsSync(setup)) writeFileSync(setup, JSON.stringify({ visto: true }))

  const startedAt = Date.now()
  const child = spawn(process.execPath, ['--import', './tools/end-with-parent.mjs', 'dist/main/start.js'], {
    env: {
      UV_THREADPOOL_SIZE: '16',
      ...process.env,
      LUMACREST_USER_DATA: profile,
      LUMACREST_HEADLESS: '1',
      LUMACREST_TEST_PORT: '1',
      LUMACREST_PORTAL_URL: portal.address,
      ...environment,
    },
    stdio: 'pipe',
  })
  let printed = ''
  for (const output of [child.stdout, child.stderr]) {
    output.setEncoding('utf8').on('data', (text: string) => {
      printed = (printed + text).slice(-10_000)
    })
  }
  let ended = false
  const end = new Promise<void>((resolve) => {
    child.once('close', () => {
      ended = true
      resolve()
    })
  })

  const close = async () => {
    child.kill()
    await end
    await portal.close()
    await removeProfile(profile)
  }

  try {
    const debug = await debugAddress(userData, () => !ended)
    return { debugAddress: debug, profile, portal, startedAt, account, close }
  } catch {
    await close()
    throw new Error(`The application did not start. It printed:\n${printed}`)
  }
}

/** Where the browser of this profile can be steered, as soon as it says so. */
export async function debugAddress(profile: string, isRunning = () => true): Promise<string> {
  const file = portFile(profile)
  const limit = Date.now() + START_LIMIT_MS
  while (isRunning() && Date.now() < limit) {
    // The port is the first of two lines.
    const port = existsSync(file) && /^(\d+)\n/.exec(readFileSync(file, 'utf8'))?.[1]
    if (port) return `http://127.0.0.1:${port}`
    await pause(10)
  }
  throw new Error('The browser did not start')
}

function portFile(profile: string): string {
  return join(profile, 'browser', 'DevToolsActivePort')
}

/** Parts of a browser that has ended may still be writing their last files. */
export function removeProfile(profile: string): Promise<void> {
  return rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
}
