import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { IpcResult } from '../../../shared/result'
import { readDicomFrame, scanDicom } from './index'
import { CURATED_TAGS } from './tag-rows'

const folder = mkdtempSync(join(tmpdir(), 'dicom-'))

const dataOf = <T>(result: IpcResult<T>): T => {
  if (!result.ok) throw new Error(result.error)
  return result.data
}

interface Case {
  path: string
  /** Of the refusal to show the pixels. */
  code: string | null
  image: Record<string, unknown> | null
  rows: [tag: string, value: string][]
}

test('samples and files of other programs have the same values as in pydicom', async () => {
  const script = join(import.meta.dirname, 'pydicom-values.py')
  const rows = CURATED_TAGS.map(([tag, , format, unit = '', decimals = 0]) => [tag, format, unit, decimals])
  const output = execFileSync('/usr/bin/python3', [script, folder], { input: JSON.stringify(rows) })
  const cases: Case[] = JSON.parse(output.toString())
  const soft = expect.soft
  expect(cases.length).toBeGreaterThan(150)
  for (const { path, code, image, rows } of cases) {
    const name = basename(path)
    const scanned = await scanDicom(dirname(path))
    if (!image) expect([name, scanned]).toMatchObject([name, { code: 'SEM_DICOM' }])
    else {
      const [series] = dataOf(scanned)
      expect.soft([name, series!.instances]).toMatchObject([name, [image]])
      const shown = series!.tags.map(({ tag, value }) => [tag, value])
      expect.soft([name, shown.slice(0, rows.length)]).toEqual([name, rows])
    }
    if (code) {
      expect.soft([name, await readDicomFrame(path)]).toMatchObject([name, { ok: false, code }])
      continue
    }
    const expected = readFileSync(`${path}.f32`)
    for (let frame = 0, at = 0; at < expected.length; frame++) {
      const bytes = Buffer.from(dataOf(await readDicomFrame(path, frame)).data.buffer)
      expect
        .soft([name, frame, bytes.equals(expected.subarray(at, at + bytes.length))])
        .toEqual([name, frame, true])
      at += bytes.length
    }
  }
})
