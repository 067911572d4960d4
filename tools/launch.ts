import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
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
  /** An account on the portal, not yet signed in. */
  account: { email: string; password: string }
  /** Ends everything and removes the profile. */
  close(): Promise<void>
}

/**
 * Starts the built application without a window, on a throw-away profile with a portal of its own, and
 * with the port through which its page can be steered.
 */
export async function launch(environment: Record<string, string> = {}): Promise<Launched> {
  const profile = mkdtempSync(join(tmpdir(), 'lumacrest-'))
  const workspace = join(profile, 'workspace')
  mkdirSync(workspace)
  writeFileSync(join(profile, 'workspace-path.json'), JSON.stringify({ path: workspace }))
  const portal = await startPortal(join(profile, 'portal'))
  const account = { email: 'ana@lab.example', password: 'uma senha de teste' }
  await signUp(portal.address, account.email, account.password)

  const child = spawn(process.execPath, ['--import', './tools/end-with-parent.mjs', 'dist/main/start.js'], {
    env: {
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
    // The browser may still be writing its last files.
    rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }

  const limit = Date.now() + START_LIMIT_MS
  for (;;) {
    const port = debugPort(profile)
    if (port) return { debugAddress: `http://127.0.0.1:${port}`, profile, portal, account, close }
    if (ended || Date.now() > limit) {
      await close()
      throw new Error(`The application did not start. It printed:\n${printed}`)
    }
    await pause(20)
  }
}

/** The browser writes the port in the first of two lines. */
function debugPort(profile: string): string | undefined {
  try {
    return /^(\d+)\n/.exec(readFileSync(join(profile, 'browser', 'DevToolsActivePort'), 'utf8'))?.[1]
  } catch {
    return undefined
  }
}
