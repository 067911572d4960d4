/*
 * Runs the card library on real files in a temporary folder, with a fake host that points the
 * app's paths there. Each test starts with two listed built-in cards, zebra and comum, and a
 * catalogue whose entries partly contradict their headers. The tests then list, read, copy, save
 * and remove cards and look at both the returned results and the files on disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { paths, useHost } from '../app'
import { createScript, duplicateScript, listScripts, readScript, removeScript, saveUserCopy } from '.'

let resources: string
/**
 * Also replaces a card in the middle of a test; the changed file is noticed at the next listing.
 */
const builtin = (name: string, text: string) =>
  writeFileSync(join(resources, 'r-library/scripts', name), text)
const ids = () => listScripts().map((meta) => meta.id)

// The files are written before the host is set, so the library finds them complete at its first
// look.
beforeEach(() => {
  resources = mkdtempSync(join(tmpdir(), 'cards-'))
  mkdirSync(join(resources, 'r-library/scripts'), { recursive: true })
  // Shorthand on purpose covers what the catalogue reader must normalise: a package string, an
  // inputs line and a type named int. The last entry has no file and must yield no card.
  const entries = [
    {
      id: 'zebra',
      title: 'abaco',
      category: 'ml',
      packages: 'MASS; 9x',
      models: ['seg-a'],
      tags: ['x', 'seg-a'],
    },
    {
      id: 'comum',
      title: 'Ábaco',
      category: 'qc',
      inputs: 'nifti | 1 | 1 | Volume',
      params: [{ name: 'k', type: 'int', default: 3.7 }],
    },
    { id: 'sem-arquivo' },
  ]
  writeFileSync(join(resources, 'r-library/catalog.json'), JSON.stringify({ scripts: entries }))
  builtin('zebra.R', "#' category: imagem\n1")
  builtin('comum.R', "#' summary: Do cabeçalho\n1")
  // The capital letter makes the name an invalid id, so this file is left out of the listing.
  builtin('Grande.R', '1')
  useHost(createFakeHost({ folders: { resources, app: resources }, facts: { packaged: true } }))
})
afterEach(() => rmSync(resources, { recursive: true, force: true }))

test('cards take what their header leaves out from the catalogue, and are sorted', async () => {
  const [common, zebra] = listScripts()
  expect(common).toMatchObject({
    id: 'comum',
    title: 'Ábaco',
    category: 'qualidade',
    summary: 'Do cabeçalho',
    builtin: true,
    inputs: { kinds: ['nifti'], min: 1, max: 1, label: 'Volume' },
    params: [{ name: 'k', label: 'k', type: 'integer', default: 3 }],
  })
  // The header's imagem beats the catalogue's ml, the bad package name is dropped, and the model
  // comes ahead of the other tag without being repeated.
  expect(zebra).toMatchObject({ id: 'zebra', category: 'imagem', packages: ['MASS'], tags: ['seg-a', 'x'] })
  expect(ids()).toHaveLength(2)

  expect(await readScript('zebra')).toMatchObject({ ok: true, data: { code: "#' category: imagem\n1" } })
  expect(await readScript('../zebra')).toMatchObject({ ok: false, code: 'invalid-id' })
  // One digit and 2 MiB of spaces make the file a single byte larger than the limit.
  builtin('grande.R', `1${' '.repeat(2 ** 21)}`)
  expect(await readScript('grande')).toMatchObject({ ok: false, code: 'too-large' })
})

test('a built-in card is copied, its copy overwritten, and both can go', async () => {
  // Both saves start at once from the same built-in card, so they must settle on different ids
  // rather than overwrite each other.
  const copies = await Promise.all([1, 2].map((n) => saveUserCopy({ id: 'comum', code: `n <- ${n}` })))
  expect(copies.map((copy) => copy.ok && copy.data.id)).toEqual(['comum-editado', 'comum-editado-2'])
  expect(copies[0]).toMatchObject({
    ok: true,
    data: { title: 'Ábaco (editado)', derivedFrom: 'comum', builtin: false },
  })

  // This id belongs to a user's card, so saving replaces it in place instead of making a further
  // copy.
  await saveUserCopy({ id: 'comum-editado', code: 'n <- 3' })
  const file = join(paths.scriptsUserDir(), 'comum-editado.R')
  expect(readFileSync(file, 'utf8')).toBe("#' id: comum-editado\n\nn <- 3\n")
  // The saved code has no title directive; the title comes from the entry in the user's catalogue.
  expect(listScripts().find((meta) => meta.id === 'comum-editado')?.title).toBe('Ábaco (editado)')

  expect(await removeScript('comum')).toMatchObject({ code: 'builtin-readonly' })
  expect(await removeScript('comum-editado')).toEqual({ ok: true, data: null })
  expect(existsSync(file)).toBe(false)
  expect(await removeScript('comum-editado')).toMatchObject({ code: 'not-found' })
  expect(ids()).toEqual(['comum', 'comum-editado-2', 'zebra'])
})

test('what is deleted from a header is gone, and what never stood there stays', async () => {
  const lines = [
    'inputs: tabela | 1 | 1',
    'param: n | N | number | 5',
    'packages: lme4',
    'tempoLimiteMin: 60',
  ]
  const code = (...kept: string[]) => [...kept.map((line) => `#' ${line}`), 'n <- 1'].join('\n')
  builtin('comum.R', code(...lines))
  const none = { inputs: { kinds: [], min: 0, max: null }, params: [], packages: [] }
  // Keeps just the packages line. Inputs and parameters stood in the original's header and were
  // deleted, so they end empty; the category came from the catalogue and is kept.
  const copy = await saveUserCopy({ id: 'comum', code: code(lines[2]!) })
  expect(copy).toMatchObject({ data: { ...none, packages: ['lme4'], category: 'qualidade' } })
  // The limit has no default, so the key itself must be missing.
  expect(copy).not.toHaveProperty('data.tempoLimiteMin')
  await saveUserCopy({ id: 'comum-editado', code: code() })
  expect(listScripts().find(({ id }) => id === 'comum-editado')).toMatchObject(none)
})

test('new cards never replace one, and need a title', async () => {
  expect(await createScript({ code: '1' })).toMatchObject({ code: 'invalid-header' })
  // The title leads to the id zebra, which a built-in card already holds, hence the suffix.
  expect(await createScript({ code: "#' title: Zebra\n1" })).toMatchObject({
    ok: true,
    data: { id: 'zebra-2' },
  })
  // A title of "!" has no characters for an id, so the id is formed from the source card's
  // instead; a blank title is refused.
  expect(await duplicateScript({ id: 'zebra', title: '!' })).toMatchObject({
    ok: true,
    data: { id: 'zebra-copia' },
  })
  expect(await duplicateScript({ id: 'zebra', title: ' ' })).toMatchObject({ code: 'invalid-title' })
})

test('a catalogue in object form survives the first write', async () => {
  // The folder is made by hand because the old catalogue has to be there before the library writes
  // for the first time.
  mkdirSync(paths.scriptsUserDir(), { recursive: true })
  const file = join(paths.scriptsUserDir(), 'catalog.json')
  writeFileSync(file, JSON.stringify({ items: [{ id: 'antigo', title: 'Antigo' }] }))
  writeFileSync(join(paths.scriptsUserDir(), 'antigo.R'), '1')
  await createScript({ code: "#' title: Novo\n1" })
  expect(listScripts().find((meta) => meta.id === 'antigo')?.title).toBe('Antigo')
})

test('a link out of the folder is not a card to read', async () => {
  mkdirSync(paths.scriptsUserDir(), { recursive: true })
  writeFileSync(join(resources, 'segredo.R'), 'senha')
  // The link's name is a valid card name and its target is a regular file, so just the check on
  // where it leads can refuse it.
  symlinkSync(join(resources, 'segredo.R'), join(paths.scriptsUserDir(), 'fora.R'))
  expect(await readScript('fora')).toMatchObject({ ok: false, code: 'not-found' })
})
