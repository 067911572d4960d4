/*
 * Runs the request tool as a child process on calls written to a temporary JSON file, and compares
 * what it prints with one expected answer per call, in the same order.
 */
import { execFile } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'

test('npm run request runs a list of calls in a signed-in application', async () => {
  // A string that begins with $ and a number takes the place of an earlier answer, counted from
  // zero: $0 is the chosen folder, and $1.data.rootPath reads that field from the answer of
  // projects.create.
  const calls = [
    ['settings.chooseFolder'],
    ['projects.create', { name: 'Exemplos', rootPath: '$0' }],
    ['img.nifti', resolve('examples/cabeca-t1.nii.gz')],
    ['fs:stat', '$1.data.rootPath'],
    ['auth.logout'],
  ]
  const file = join(mkdtempSync(join(tmpdir(), 'calls-')), 'calls.json')
  writeFileSync(file, JSON.stringify(calls))
  const words = ['tools/request.mjs', '--file', file, '--choose', 'examples']
  const { stdout, stderr } = await promisify(execFile)(process.execPath, words)
  expect(JSON.parse(stdout)).toMatchObject([
    resolve('examples'),
    { ok: true, data: { rootPath: resolve('examples') } },
    { ok: true, data: { data: { $array: 'Float32Array' } } },
    { ok: true, data: { name: 'examples' } },
    null,
  ])
  expect(stderr).toContain('"event":"auth.onChanged"')
})
