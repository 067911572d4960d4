/*
 * Runs `prepareProfile` on a real temporary folder that others may read at first, then checks its
 * mode and contents together.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { prepareProfile } from './profile'

test("the profile becomes its user's alone, and the trial of its disk leaves nothing there", () => {
  const profile = join(mkdtempSync(join(tmpdir(), 'profile-')), 'open to all')
  mkdirSync(profile)
  // Sets the mode exactly, whatever the umask made of the new folder.
  chmodSync(profile, 0o755)
  prepareProfile(profile)
  expect([statSync(profile).mode & 0o777, readdirSync(profile)]).toEqual([0o700, []])
})
