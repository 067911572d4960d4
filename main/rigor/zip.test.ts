import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EscritorZip, piecesOf } from './zip'

let folder: string
let path: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zip-'))
  path = join(folder, 'a.zip')
})
afterEach(() => {
  vi.useRealTimers()
})

const LIST = `
import json, sys, zipfile
with zipfile.ZipFile(sys.argv[1]) as archive:
    assert archive.testzip() is None
    print(json.dumps([[i.filename, i.file_size, i.date_time, archive.read(i).hex()[:20]] for i in archive.infolist()]))
`

function read(): unknown {
  return JSON.parse(execFileSync('python3', ['-c', LIST, path], { encoding: 'utf8' }))
}

test('python reads what was packed, whatever its name and size', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 1, 3, 13, 45, 59) })
  const large = join(folder, 'large')
  writeFileSync(large, Buffer.alloc(3_000_000, 'abc'))
  const zip = new EscritorZip(path)
  await zip.acrescentar('vazio', [])
  await zip.acrescentar('saída/région β.bin', piecesOf(large))
  vi.setSystemTime(new Date(1975, 11, 31, 0, 0, 1))
  await zip.acrescentar('c', [Buffer.from('x')])
  await zip.fechar()
  const time = [2026, 2, 3, 13, 45, 58]
  expect(read()).toEqual([
    ['vazio', 0, time, ''],
    ['saída/région β.bin', 3_000_000, time, '61626361626361626361'],
    ['c', 1, [1980, 12, 31, 0, 0, 0], '78'],
  ])
})

test('an archive of nothing is its end record alone', async () => {
  await new EscritorZip(path).fechar()
  expect(readFileSync(path)).toEqual(Buffer.concat([Buffer.from('PK\x05\x06'), Buffer.alloc(18)]))
})

test('a member that fails fails alone, and the rest opens nowhere', async () => {
  const zip = new EscritorZip(path)
  await zip.acrescentar('a', [Buffer.from('a')])
  await expect(zip.acrescentar('b', piecesOf(join(folder, 'gone')))).rejects.toThrow('ENOENT')
  await zip.destruir()
  expect(readFileSync(path).includes('PK\x05\x06')).toBe(false)
  await expect(new EscritorZip(join(folder, 'no/a.zip')).fechar()).rejects.toThrow('ENOENT')
  await expect(new EscritorZip(path).acrescentar('n'.repeat(65_536), [])).rejects.toThrow(RangeError)
})
