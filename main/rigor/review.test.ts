import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { paths, useHost } from '../app'
import { gravarRevisao, lerRevisao } from './review'

const LABELS = Buffer.from('labels')
const DIGEST = createHash('sha256').update(LABELS).digest('hex')

let folder: string
let mask: string
let outside: string

beforeEach(() => {
  const root = mkdtempSync(join(tmpdir(), 'review-'))
  useHost(createFakeHost({ folders: { userData: root } }))
  folder = join(paths.jobsDir(), 'one')
  mkdirSync(folder, { recursive: true })
  mask = put('lesao_revisada.nii.gz', gzipSync(LABELS))
  outside = join(root, 'outside.nii')
  writeFileSync(outside, LABELS)
})

function put(name: string, content: string | Uint8Array): string {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

const SEGMENT = { id: 2, nome: 'Lesão', decisao: 'corrigido', voxelsAdicionados: 5, voxelsRemovidos: 0 }

test('a record tells who decided what, and of which files, whatever else was sent', async () => {
  const answer = await gravarRevisao(mask, {
    modelId: ' lst-ai ',
    quando: '1999-01-01',
    segmentos: [
      { ...SEGMENT, dice: 0, volumeMm3: 12.5 },
      { ...SEGMENT, id: '3', dice: '0.8', voxelsAdicionados: -4 },
      ...[0, 256, 2.5].map((id) => ({ ...SEGMENT, id })),
      { ...SEGMENT, decisao: 'aceita' },
      null,
    ],
    ferramentas: ['pincel', ' ', 3],
    duracaoS: 61,
    revisor: { nome: ' Ana ', email: '' },
    caminhoProposta: put('lesao.nii', LABELS),
  })
  const path = join(folder, 'lesao_revisada.revisao.json')
  expect(answer).toEqual({ ok: true, data: { path } })
  const record = JSON.parse(readFileSync(path, 'utf8'))
  expect(record).toEqual({
    modelId: 'lst-ai',
    modelTitulo: '',
    quando: expect.not.stringMatching(/^1999/),
    segmentos: [
      { ...SEGMENT, dice: 0, volumeMm3: 12.5 },
      { ...SEGMENT, id: 3, dice: null, voxelsAdicionados: 0, volumeMm3: 0 },
    ],
    ferramentas: ['pincel'],
    duracaoS: 61,
    revisor: { nome: 'Ana' },
    hashRevisada: DIGEST,
    hashProposta: DIGEST,
  })
  expect(await lerRevisao(mask)).toEqual({ ok: true, data: record })
})

test('a proposal that is elsewhere is not read, one that is gone is no fault', async () => {
  for (const caminhoProposta of [outside, join(folder, 'gone.nii'), folder]) {
    await gravarRevisao(mask, { modelId: 'x', caminhoProposta })
    expect(await lerRevisao(mask)).not.toHaveProperty('data.hashProposta')
  }
})

test('without a mask or a model nothing is saved', async () => {
  expect(await gravarRevisao(join(folder, 'gone.nii'), { modelId: 'x' })).toMatchObject({ code: 'ausente' })
  expect(await gravarRevisao(mask, { modelId: ' ' })).toMatchObject({ code: 'revisao-invalida' })
  expect(await gravarRevisao('lesao.nii', { modelId: 'x' })).toMatchObject({ code: 'caminho-invalido' })
  expect(await lerRevisao(mask)).toEqual({ ok: true, data: null })
})

test("a mask's own record comes before the folder's, and neither is read when it is too large", async () => {
  const record = (modelId: string) => JSON.stringify({ modelId })
  put('revisao.json', record('folder'))
  expect(await lerRevisao(mask)).toMatchObject({ data: { modelId: 'folder' } })
  put('lesao_revisada.revisao.json', record('mask'))
  expect(await lerRevisao(mask)).toMatchObject({ data: { modelId: 'mask' } })
  put('lesao_revisada.revisao.json', record('m'.repeat(2 * 1024 * 1024)))
  expect(await lerRevisao(mask)).toMatchObject({ data: { modelId: 'folder' } })
})
