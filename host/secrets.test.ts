/*
 * Checks `openSecrets` against a real keyring and against a bus that cannot be reached. Both tests
 * steer it through DBUS_SESSION_BUS_ADDRESS, which stays changed in this process, so each sets it
 * before opening the secrets.
 */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { openSecrets } from './secrets'

let bus: ChildProcess | undefined
afterEach(() => bus?.kill())

/** A keyring of the test's own, already unlocked, on a message bus of its own. */
async function startKeyring(): Promise<void> {
  // Without `--nofork` the daemon could leave this child behind, and killing the child would not
  // end it.
  bus = spawn('dbus-daemon', ['--session', '--print-address', '--nofork'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [address] = await once(bus.stdout!, 'data')
  process.env.DBUS_SESSION_BUS_ADDRESS = String(address).trim()
  const home = mkdtempSync(join(tmpdir(), 'keyring-'))
  // Copied after the new address is set, so the keyring joins the test's bus; the folders keep it
  // away from the user's own keyrings.
  const env = { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home }
  // It goes on in the background, and ends with the bus.
  const keyring = spawn('gnome-keyring-daemon', ['--unlock', '--components=secrets'], { env })
  keyring.stdin.end('password')
  await once(keyring, 'exit')
  // Asked sooner, the bus would start a second one, which is locked.
  while (!hasOwner('org.freedesktop.secrets')) await pause(20)
}

function hasOwner(name: string): boolean {
  const bus = 'org.freedesktop.DBus'
  const options = ['--session', `--dest=${bus}`, '--print-reply', '/org/freedesktop/DBus']
  const answer = spawnSync('dbus-send', [...options, `${bus}.NameHasOwner`, `string:${name}`])
  return String(answer.stdout).includes('true')
}

test.runIf(process.platform === 'linux')('secrets come back after a restart, and only whole', async () => {
  await startKeyring()
  const secrets = await openSecrets('Lumacrest test')
  expect(secrets.available()).toBe(true)
  const hidden = secrets.protect('ficha é segredo')
  expect(Buffer.from(hidden).includes('segredo')).toBe(false)

  // Finds the key that the first call stored; a fresh one could not restore the text.
  const later = await openSecrets('Lumacrest test')
  expect(later.restore(hidden)).toBe('ficha é segredo')
  // Flips one bit of the encrypted text, which follows 12 bytes of nonce and 16 of tag, so the tag
  // no longer fits.
  hidden[hidden.length - 1]! ^= 1
  expect(() => later.restore(hidden)).toThrow()
})

test('without a keyring nothing is promised', async () => {
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'
  const secrets = await openSecrets('Lumacrest test')
  expect(secrets.available()).toBe(false)
  expect(() => secrets.protect('a')).toThrow()
})
