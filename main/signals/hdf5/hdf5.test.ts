/*
 * Compares this reader with the values that a Python script reports for files it writes into a
 * temporary folder. Loading the module runs the script, so each test finds the files ready. The
 * tests then cover whole and partial reads, paths and links, the sentences for refused features,
 * damaged bytes, and which chunks stay in memory. Some of them write further files into the same
 * folder, or overwrite one.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { dataOf } from '../../app'
import { type H5Attribute, type H5FileImpl, type H5Values, openHdf5 } from './index'

const folder = mkdtempSync(join(tmpdir(), 'hdf5-'))

/** Of each file what the HDF5 library finds in it. */
interface Found {
  groups: Record<string, string[]>
  /** Numbers as bytes in base 64. */
  datasets: Record<string, { dims: number[]; dtype?: string; values: string | string[] }>
  attributes: Record<string, Record<string, H5Attribute>>
}

/**
 * Runs while the module loads: if the script fails, no test here runs. Its report holds all
 * values, which may be more than the default buffer takes.
 */
const files: Record<string, Found> = JSON.parse(
  execFileSync('/usr/bin/python3', [join(import.meta.dirname, 'h5py-files.py'), folder], {
    encoding: 'utf8',
    maxBuffer: 2 ** 28,
  }),
)

const open = async (name: string): Promise<H5FileImpl> => dataOf(await openHdf5(join(folder, name)))

/** Texts as they are. */
const base64 = (parts: H5Values[]) =>
  Array.isArray(parts[0])
    ? parts.flat()
    : Buffer.concat(parts.map((part) => Buffer.from((part as Uint8Array).buffer))).toString('base64')

test.each(Object.entries(files))('%s', async (name, { groups, datasets, attributes }) => {
  const file = await open(name)
  for (const [path, names] of Object.entries(groups)) {
    // Both sides are sorted, so the order of the names is not tested.
    expect((await file.list(path)).sort()).toEqual(names.sort())
  }
  for (const [path, { dims, dtype, values }] of Object.entries(datasets)) {
    const dataset = (await file.dataset(path))!
    // Where the script reports no dtype, the dataset holds texts, and it is enough that its type
    // mentions "string".
    expect(dataset).toMatchObject({ path: `/${path}`, dims, dtype: dtype ?? expect.stringMatching('string') })
    // The path stands in the comparison only so that a failure names the dataset; likewise below.
    expect([path, base64([await dataset.read()])]).toEqual([path, values])
    // The parts may reach beyond the end: 10 rows make parts of 4 that start at 0, 4 and 8, and
    // the last must give just 2 rows. With a single row the second and third part must be empty.
    const third = Math.ceil((dims[0] ?? 1) / 3)
    // Asked for at the same time, so that parts which share chunks meet in the caches.
    const parts = await Promise.all([0, 1, 2].map((part) => dataset.readRows(part * third, third)))
    expect([path, base64(parts)]).toEqual([path, values])
    for (const [key, value] of Object.entries(attributes[path]!)) {
      expect([key, await file.attribute(path, key)]).toEqual([key, value])
    }
  }
  await file.close()
})

test.each(['values.h5', 'values, latest.h5'])('paths and links in %s', async (name) => {
  const file = await open(name)
  const dims = async (path: string) => (await file.dataset(path))?.dims
  expect(await dims('/ texts //./variable/')).toEqual([6])
  expect(await dims('links/8/variable')).toEqual([6])
  // Each of these must give null and not an error, for the dataset as well as for the attribute.
  // "links/9" has one soft link more than the limit, and "texts" is a group.
  for (const path of [
    'links/9/variable',
    'links/nowhere',
    'links/outside',
    'texts/../list',
    'list/x',
    'texts',
  ]) {
    expect([path, await dims(path), await file.attribute(path, 'text')]).toEqual([path, undefined, null])
  }
  expect(await file.list('list')).toEqual([])
  await file.close()
  // Closing twice must do no harm.
  await file.close()
  // Resolving the root reads nothing, so the refusal must come from reading its links, even if
  // they were known before closing.
  await expect(file.list()).rejects.toThrow('O arquivo HDF5 já foi fechado.')
})

test.each([
  ['types', 'compound', /^O conjunto "\/compound" usa um tipo composto \(H5T_COMPOUND\), que este leitor/],
  ['types', 'enumerated', /tipo enumerado \(H5T_ENUM\)/],
  ['types', 'opaque', /tipo opaco \(H5T_OPAQUE\)/],
  ['types', 'reference', /tipo referência \(H5T_REFERENCE\)/],
  ['types', 'half', /tipo ponto flutuante de 2 byte\(s\)/],
  ['types', 'sequences', /tipo sequência de tamanho variável \(H5T_VLEN\)/],
  ['types', 'time', /tipo tempo \(H5T_TIME\)/],
  ['types', 'bit field', /tipo campo de bits \(H5T_BITFIELD\)/],
  ['types', 'three bytes', /tipo inteiro de 3 byte\(s\)/],
  ['types', 'twelve bits', /tipo inteiro com precisão de 12 bit\(s\) deslocada em 0/],
  ['types', 'odd float', /tipo ponto flutuante fora do padrão IEEE 754/],
  ['storage', 'lzf', /^Filtro HDF5 32000 \("lzf"\) não é suportado/],
  ['storage', 'szip', /^Filtro HDF5 4 \("szip"\) não/],
  ['storage', 'scaled', /^Filtro scaleoffset com elemento de 2 bytes/],
  ['storage', 'arrays', /"\/arrays" combina layout fragmentado com tipo de arranjo/],
  ['storage', 'vast', /^Leitura de 1\.099\.511\.627\.776 elementos em "\/vast" excede/],
  ['storage', 'vast chunk', /^Bloco \(chunk\) de 2147483648 bytes em "\/vast chunk"/],
  ['storage', 'texts', /^Leitura de 1\.073\.741\.824 elementos/],
  ['indexes', 'fixed', /índice de blocos "Fixed Array" não é suportado\. .*\(libver "earliest"\)\.$/],
  ['indexes', 'extensible', /"Extensible Array"/],
  ['indexes', 'tree', /"B-tree v2"/],
  ['shared messages', '<i4', /do tipo 1 \(tabela de mensagens compartilhadas\)/],
])('refused %s: %s', async (name, path, sentence) => {
  const file = await open(`refused/${name}.h5`)
  // Some features are refused when the dataset is described and others when its values are read,
  // so both steps belong in what must reject. The file itself must open.
  const reading = async () => (await file.dataset(path))!.read()
  await expect(reading()).rejects.toThrow(sentence)
  await file.close()
})

// Each case changes one byte at the start of a good file. The last one makes a high byte of an
// 8-byte number 255, which lifts it over 2^53 − 1.
test.each([
  [0, 0, /^O arquivo não é HDF5: a assinatura \\x89HDF\\r\\n\\x1a\\n não foi encontrada\.$/],
  [8, 4, /^Superbloco HDF5 versão 4 não é suportado/],
  [13, 16, /^Endereços de 16 byte\(s\)/],
  [14, 1, /^Comprimentos de 1 byte\(s\)/],
  [70, 255, /^Valor de 64 bits acima do limite seguro \(2\^53 − 1\) em estrutura HDF5\.$/],
])('refused: byte %i is %i', async (at, value, error) => {
  const bytes = readFileSync(join(folder, 'tables.h5'))
  bytes[at] = value
  writeFileSync(join(folder, 'refused/start'), bytes)
  // Opening must answer with a refusal here, not throw.
  expect(await openHdf5(join(folder, 'refused/start'))).toEqual({
    ok: false,
    code: 'hdf5-open-failed',
    error: expect.stringMatching(error),
  })
})

test('a damaged file gives values or a sentence', async () => {
  // A fixed start gives the same damage in each run, so that a failure can be repeated. The
  // product stays below 2^53 and is therefore exact.
  let state = 1
  const random = (below: number) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
  const kinds = ['values.h5', 'values, latest.h5', 'chunks.h5', 'chunks, latest.h5', 'scaled.h5']
  const outcomes = { values: 0, sentences: 0 }
  for (const name of kinds) {
    const whole = readFileSync(join(folder, name))
    for (let i = 0; i < 40; i++) {
      // Every other one is cut short; the others have some bytes changed, mostly in what describes the values.
      const bytes = Buffer.from(i % 2 ? whole : whole.subarray(0, random(whole.length)))
      // For even `i` the count is 0 and nothing changes. Otherwise 20 bytes change, the first
      // somewhere in 100 to 6099 and the last in 100 to 399, so they crowd near the start. A
      // position beyond the end of the buffer has no effect.
      for (let changes = i % 2 && 20; changes > 0; changes--) bytes[100 + random(changes * 300)] = random(256)
      writeFileSync(join(folder, 'damaged'), bytes)
      const answer = await openHdf5(join(folder, 'damaged'))
      // A file too damaged to open counts as neither outcome, but its refusal must still be a
      // readable sentence.
      if (!answer.ok) {
        expect(answer).toMatchObject({
          code: 'hdf5-open-failed',
          error: expect.stringMatching(/HDF5|suportados/),
        })
        continue
      }
      for (const path of Object.keys(files[name]!.datasets)) {
        try {
          // Damage may also hide the dataset; the missing one then counts as an answer without
          // error.
          await (await answer.data.dataset(path))?.read()
          await answer.data.attribute(path, 'text')
          outcomes.values++
        } catch (error) {
          // An error of the language, like a TypeError, is named in its text.
          expect([name, i, path, String(error)]).toEqual([name, i, path, expect.stringMatching(/^Error: /)])
          outcomes.sentences++
        }
      }
      await answer.data.close()
    }
  }
  // Else the damage would be too small or too large to tell anything.
  expect(Math.min(outcomes.values, outcomes.sentences)).toBeGreaterThan(500)
})

test('only the chunks of the rows asked for are read, and once', async () => {
  const path = join(folder, 'chunks of noise.h5')
  const file = await open('chunks of noise.h5')
  const dataset = (await file.dataset('noise'))!
  // Two neighbouring ranges at once, so that a chunk they share is asked for twice before it is
  // decoded.
  const [first, again] = await Promise.all([dataset.readRows(0, 500), dataset.readRows(500, 500)])
  // What lies in memory is all that is left.
  writeFileSync(path, Buffer.alloc(readFileSync(path).length))
  expect(await dataset.readRows(0, 500)).toEqual(first)
  expect(await dataset.readRows(500, 500)).toEqual(again)
  // These rows were not read before, so their chunk comes from the disk as zeros and cannot be
  // inflated. That shows that the earlier calls did not read it ahead.
  await expect(dataset.readRows(10_000, 1)).rejects.toThrow(/^Falha ao descomprimir um bloco gzip do HDF5: /)
  await file.close()
})
