import { mkdtempSync } from 'node:fs'
import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { getSystemErrorName } from 'node:util'
import { expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { diskReason, useHost } from '.'

test('what is gone is named: the file, or the folder that was to hold it', async () => {
  useHost(createFakeHost())
  const folder = mkdtempSync(join(tmpdir(), 'gone-'))
  const [file, disk] = [join(folder, 'a.csv'), join(folder, 'disk')]
  const reason = (work: Promise<unknown>) => work.then(() => 'nothing failed', diskReason)
  expect(await reason(readFile(file))).toBe(`${file} não existe mais.`)
  expect(await reason(writeFile(join(disk, 'b', 'c.csv'), ''))).toBe(`${disk} não existe mais.`)
  expect(await reason(mkdir(join(disk, 'b')))).toBe(`${disk} não existe mais.`)
  await symlink(disk, join(folder, 'link'))
  const throughLink = mkdir(join(folder, 'link'), { recursive: true })
  expect(await reason(throughLink)).toBe(`${join(folder, 'link')} não existe mais.`)

  // As Node.js says it of any folder that it could not make, whatever the disk's own answer was.
  const path = join(folder, 'a'.repeat(300))
  expect(diskReason({ code: 'ENOENT', syscall: 'mkdir', path })).toMatch('ENAMETOOLONG')
})

test('a quota has its sentence, although the system gives only its number', () => {
  useHost(createFakeHost())
  for (const code of ['UNKNOWN', getSystemErrorName(-122)])
    expect(diskReason({ errno: -122, code })).toBe('a sua cota neste disco está esgotada.')
})
