import { mkdtempSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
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
})

test('a quota has its sentence, although the system gives only its number', () => {
  useHost(createFakeHost())
  expect(diskReason({ code: getSystemErrorName(-122) })).toBe('a sua cota neste disco está esgotada.')
})
