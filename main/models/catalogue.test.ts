/*
 * Checks the catalogue from two sides: the entries that listModels builds, and the faults that
 * checkCatalogue throws on hand-made definitions. A new fake host is set before each test, and
 * stubbed environment variables are undone after it. The tests that need data on disk write it
 * into a temporary folder first and then point the host or a variable at it, so the order of those
 * steps matters.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { IDIOMAS } from '../../shared/i18n'
import type { ModelWeightFile } from '../../shared/models'
import { updateSettings, useHost } from '../app'
import { cartoesDoModelo, definicao, listModels } from '.'
import { checkCatalogue, NOT_KNOWN } from './check'
import type { ModelDefinition } from './definition'

/**
 * Has the form of a SHA-256 in lower-case hex, which is what the check looks at; no content is
 * hashed here.
 */
const DIGEST = 'a'.repeat(64)

beforeEach(() => useHost(createFakeHost()))
afterEach(() => vi.unstubAllEnvs())

/**
 * Builds the whole list anew, so the texts are in the language set at that moment. An unknown id
 * gives undefined and fails at its first use.
 */
const entry = (id: string) => listModels().find((model) => model.id === id)!

test('every model has its texts in every language, and sizes that agree', () => {
  for (const language of IDIOMAS) {
    updateSettings({ language })
    const models = listModels()
    expect(models).toHaveLength(15)
    // A value that still begins with the key prefix is a text that was never found.
    expect(JSON.stringify(models)).not.toMatch(/"modelos\./)
  }
  // The package is smaller than what it unpacks to, so the transfer is 14,561,956 bytes below the
  // space taken. In the next line both sums agree.
  expect(entry('lst-ai')).toMatchObject({ bytes: 190_547_276, bytesTransferencia: 175_985_320 })
  expect(entry('brainiac-mci')).toMatchObject({ bytes: 706_755_300, bytesTransferencia: 706_755_300 })
})

test('what nobody has looked up is absent, and told', () => {
  // The marker is for the data file only; a field holding it must have been dropped before an
  // entry is built.
  expect(JSON.stringify(listModels())).not.toContain(NOT_KNOWN)
  expect(entry('seizure-transformer')).not.toHaveProperty('licencaUrl')
  expect(entry('seizure-transformer').sourceUnknown).toBe(true)
})

test('beside a stand-in, another file gives a model its weights', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'modelos-')), 'data.json')
  const small = { path: 'model.safetensors', bytes: 12, sha256: DIGEST }
  // Two files of 12 bytes each will share this package of 20, so that space and transfer differ.
  const pacote = { url: 'https://example.org/lst.zip', bytes: 20, sha256: DIGEST }
  const replaced = {
    synthstroke: { repo: 'lab/stroke', arquivos: [small] },
    // The repository of a model that the hub doesn't serve is only shown.
    'lst-ai': { pacote, arquivos: [small, { ...small, path: 'atlas/t1.nii.gz' }] },
    aurora: { arquivos: [small] },
    synthstrip: { arquivos: [small] },
  }
  writeFileSync(file, JSON.stringify(replaced))
  vi.stubEnv('LUMACREST_MODELS_DATA', file)
  // Naming the data file is not enough: without the second variable the model's source is still
  // unknown.
  expect(definicao('synthstroke')).toMatchObject({ sourceUnknown: true })

  vi.stubEnv('LUMACREST_STAND_IN', 'http://127.0.0.1:4000')
  useHost(createFakeHost())
  // The filter keeps the order of the keys, so the expected list is in the order of `replaced`.
  // Aurora and synthstrip get the same data, yet only aurora becomes known.
  const known = Object.keys(replaced).filter((id) => !definicao(id)!.sourceUnknown)
  expect(known).toEqual(['synthstroke', 'lst-ai', 'aurora'])
  // 12 + 12 = 24 bytes on disk, but the shared package counts once, for 20.
  expect(entry('lst-ai')).toMatchObject({
    bytes: 24,
    bytesTransferencia: 20,
    arquivos: [{ pacote }, { pacote }],
  })
  // A model that the data file doesn't name stays as it was.
  expect(definicao('labram-eeg')).toMatchObject({ sourceUnknown: true })
})

/**
 * Far above the 1,000,000 bytes that may go without a digest. The folder in the path shows that
 * messages name only "w.onnx".
 */
const weight: ModelWeightFile = { path: 'a/w.onnx', bytes: 5_000_000, sha256: DIGEST }
const pacote = { url: 'https://example.org/w.zip', bytes: 9_000_000, sha256: DIGEST }
/**
 * Each row holds a piece of the message, the files that provoke it and, where the id itself
 * matters, the id. The check stops at its first fault, so a row must be free of faults that are
 * looked for earlier.
 */
const faults: [fault: string, arquivos: ModelWeightFile[], id?: string][] = [
  ['Identificador inválido no catálogo: "-m"', [weight], '-m'],
  ['o endereço de "w.onnx" não é HTTPS: "http://a.b/w"', [{ ...weight, url: 'http://a.b/w' }]],
  ['o pacote de "w.onnx" não é HTTPS: "w.zip"', [{ ...weight, pacote: { ...pacote, url: 'w.zip' } }]],
  ['o pacote de "w.onnx" declara 0 bytes', [{ ...weight, pacote: { ...pacote, bytes: 0 } }]],
  [
    'o pacote de "w.onnx" (9000000 bytes) está sem sha256',
    [{ ...weight, pacote: { ...pacote, sha256: undefined } }],
  ],
  ...['../w.onnx', 'a\\..\\..\\w', '/w.onnx', 'c:w.onnx', 'a\0', ''].map(
    (membro): (typeof faults)[number] => [
      `o membro "${membro}" do pacote de "w.onnx" sai da pasta do modelo`,
      [{ ...weight, pacote: { ...pacote, membro } }],
    ],
  ),
  [
    'é descrito de dois jeitos diferentes',
    [
      { ...weight, pacote },
      { ...weight, path: 'v.onnx', pacote: { ...pacote, bytes: 9_000_001 } },
    ],
  ],
  ['o peso "w.onnx" (1000001 bytes) está sem sha256', [{ path: 'w.onnx', bytes: 1_000_001 }]],
  ['o peso "w.onnx" (5000000 bytes) está sem sha256', [{ ...weight, sha256: DIGEST.toUpperCase() }]],
  ['"m" tem dois arquivos chamados "w.onnx"', [weight, { ...weight, path: 'b/w.onnx' }]],
]
test.each(faults)('the start ends with: %s', (fault, arquivos, id = 'm') => {
  // Given a string, toThrow is content with a part of the message, so the rows can leave out the
  // prefix and the advice.
  expect(() => checkCatalogue([model(id, arquivos)])).toThrow(fault)
})

test('a sound table passes, but no model may stand in it twice', () => {
  // The borders of what passes: exactly 1,000,000 bytes without a digest, the marker as both
  // digest and address, and a local name that keeps the third file from clashing with the second.
  const sound = model('m', [
    { path: 'small', bytes: 1_000_000 },
    { ...weight, sha256: NOT_KNOWN, url: NOT_KNOWN },
    { ...weight, nomeLocal: 'v.onnx', pacote },
  ])
  checkCatalogue([sound])
  expect(() => checkCatalogue([sound, sound])).toThrow('Identificador repetido no catálogo: "m"')
})

/**
 * Only the id and the files matter to the check; the other values just satisfy the type.
 */
function model(id: string, arquivos: ModelWeightFile[]): ModelDefinition {
  return { id, arquivos, tarefa: 'extrator', modalidades: [], runtime: 'onnx', usoComercial: true }
}

test('the cards that name a model in their header are listed with it', () => {
  const resources = mkdtempSync(join(tmpdir(), 'resources-'))
  const scripts = join(resources, 'r-library/scripts')
  mkdirSync(scripts, { recursive: true })
  // Card b has odd spacing, a capital, a repeated id and a second `models` line that must not
  // count, hence no card for aurora. The header in late.R comes after 34,000 characters, none.R
  // names no model, and other.r has a lower-case extension; none of these is listed.
  const cards = {
    'b.R': "#' title: B\n  #'  models : brats-glioma , Lst-AI, lst-ai,lst-ai\n#' models: aurora\n",
    'a.R': "#' models: lst-ai\r\n",
    'late.R': `${'#\n'.repeat(17_000)}#' models: lst-ai\n`,
    'none.R': "#' models:\n#' tags: lst-ai\n",
    'other.r': "#' models: lst-ai\n",
  }
  for (const [name, text] of Object.entries(cards)) writeFileSync(join(scripts, name), text)
  // A folder with a card's name must not be taken for a card.
  mkdirSync(join(scripts, 'folder.R'))
  useHost(createFakeHost({ folders: { resources } }))
  // Card b was written first, but a is expected first, and b only once although it names lst-ai
  // repeatedly.
  expect(['lst-ai', 'brats-glioma', 'aurora'].map(cartoesDoModelo)).toEqual([['a', 'b'], ['b'], []])
  expect(entry('lst-ai').cartoes).toEqual(['a', 'b'])
  expect(entry('aurora')).not.toHaveProperty('cartoes')
})
