import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { madeUpBytes, type StandIn, startStandIn } from '../../e2e/stand-in'
import { createFakeHost, type FakeHost } from '../../host/fake'
import type { ModelStatus } from '../../shared/models'
import { failure } from '../../shared/result'
import { useHost } from '../app'
import {
  acceptLicense,
  cancelModel,
  ensureModel,
  handToModels,
  installLocalModel,
  removeModel,
  statusModels,
} from '.'
import { finishSwaps, modelDir } from './folders'

const HUB = 'https://huggingface.co/lab/weights/resolve/main'
const BACKBONE = madeUpBytes(3_000_000)
const HEAD = madeUpBytes(2_500_000).reverse()
const MCI = 'brainiac-mci'

let standIn: StandIn
let userData: string
let host: FakeHost

beforeAll(async () => {
  standIn = await startStandIn()
  vi.stubEnv('LUMACREST_STAND_IN', standIn.address)
})
afterAll(() => {
  vi.unstubAllEnvs()
  return standIn.close()
})
beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'modelos '))
  publish(MCI, { 'backbone.safetensors': BACKBONE, 'mci.safetensors': HEAD })
})
afterEach(() => handToModels({ bloqueioDeRemocao: () => null, frozenDigests: () => [] }))

/** Gives a model weights of its own, serves them, and starts the back end afresh with what is on the disk. */
function publish(id: string, files: Record<string, Buffer>, more: object = {}): void {
  const arquivos = Object.entries(files).map(([path, content]) => ({
    path,
    bytes: content.length,
    sha256: digest(content),
  }))
  for (const [path, content] of Object.entries(files)) standIn.answer(`${HUB}/${path}`, { content })
  const data = join(userData, 'publishers.json')
  writeFileSync(data, JSON.stringify({ [id]: { repo: 'lab/weights', arquivos, ...more } }))
  vi.stubEnv('LUMACREST_MODELS_DATA', data)
  restart()
}

function restart(): void {
  host = createFakeHost({ folders: { userData } })
  host.createWindow({} as never)
  useHost(host)
  standIn.received.length = 0
}

test('weights come with their terms and a record of where they are from, and stay ready', async () => {
  const revision = { 'X-Repo-Commit': 'ABCDEF0123456789' }
  standIn.answer(`${HUB}/backbone.safetensors`, { content: BACKBONE, headers: revision })
  standIn.answer(`${HUB}/LICENSE`, { content: Buffer.from('x'.repeat(300_000)) })
  await acceptLicense(MCI)
  const [first, second] = await Promise.all([ensureModel(MCI), ensureModel(MCI)])
  expect(first).toEqual({ ok: true, data: ready() })
  expect(second).toEqual(first)
  expect(fetched('mci.safetensors')).toHaveLength(1)

  expect(readdirSync(modelDir(MCI)).sort()).toEqual([
    'LICENCA.txt',
    'backbone.safetensors',
    'mci.safetensors',
    'procedencia.json',
  ])
  expect(readFileSync(join(modelDir(MCI), 'mci.safetensors')).equals(HEAD)).toBe(true)
  expect(JSON.parse(readFileSync(join(modelDir(MCI), 'procedencia.json'), 'utf8'))).toMatchObject({
    id: MCI,
    commit: 'abcdef0123456789',
    aceite: { repo: 'lab/weights' },
    arquivos: [
      { arquivo: 'backbone.safetensors', origem: `${HUB}/backbone.safetensors`, sha256: digest(BACKBONE) },
      { arquivo: 'mci.safetensors', bytes: HEAD.length, sha256: digest(HEAD) },
    ],
  })
  expect(readFileSync(join(modelDir(MCI), 'LICENCA.txt'), 'utf8').match(/x+\n$/)?.[0]).toHaveLength(200_001)

  expect(events().find(({ arquivoAtual }) => arquivoAtual)).toMatchObject({
    state: 'baixando',
    arquivoAtual: { nome: 'backbone.safetensors', indice: 1, total: 2 },
  })
  expect(events().at(-1)).toEqual(ready())

  restart()
  expect(await ensureModel(MCI)).toEqual(first)
  expect(standIn.received).toEqual([])
})

test('after a failure only what is missing is fetched', async () => {
  standIn.answer(`${HUB}/mci.safetensors`, { content: HEAD, endAfter: 1_500_000 }, { content: HEAD })
  expect(await ensureModel(MCI)).toMatchObject({ ok: false, code: 'download-falhou' })
  expect(events().at(-1)).toMatchObject({ state: 'erro', licencaRestrita: true })
  expect(events().at(-1)!.bytesProntos).toBeGreaterThanOrEqual(BACKBONE.length)
  expect(await statusModels(MCI)).toMatchObject({ data: [{ state: 'ausente', bytesProntos: 0 }] })

  restart()
  expect(await ensureModel(MCI)).toMatchObject({ ok: true })
  expect(fetched('backbone.safetensors').filter((range) => range !== 'bytes=0-0')).toEqual([])
  expect(fetched('mci.safetensors')).toEqual([expect.stringMatching(/^bytes=1\d+-$/)])
})

test('a cancelled download leaves nothing, and everybody who waits hears of it', async () => {
  standIn.answer(`${HUB}/mci.safetensors`, { content: HEAD, stallAfter: 1_500_000 })
  const waiting = [ensureModel(MCI), ensureModel(MCI)]
  await expect.poll(() => existsSync(join(modelDir(MCI), 'mci.safetensors.part'))).toBe(true)
  expect(await removeModel(MCI)).toMatchObject({ code: 'em-andamento' })
  expect(await cancelModel(MCI)).toMatchObject({ data: { state: 'ausente' } })
  for (const answer of await Promise.all(waiting)) expect(answer).toMatchObject({ code: 'cancelado' })
  expect(readdirSync(join(userData, 'modelos'))).toEqual([])
})

const wrong = [
  { what: 'another content', reply: { content: madeUpBytes(HEAD.length) }, code: 'hash-divergente' },
  { what: 'a file without end', reply: { content: Infinity, length: false }, code: 'tamanho-divergente' },
  { what: 'a shorter file', reply: { content: HEAD.subarray(9) }, code: 'tamanho-divergente' },
  {
    what: 'an insecure address',
    reply: { status: 302, headers: { Location: 'http://a.example/' } },
    code: 'redirecionamento-nao-https',
  },
  { what: 'no file', reply: { status: 404 }, code: 'download-falhou' },
] as const
for (const { what, reply, code } of wrong) {
  test(`${what} in place of the weights is refused, and nothing of it stays`, async () => {
    standIn.answer(`${HUB}/mci.safetensors`, reply)
    expect(await ensureModel(MCI)).toMatchObject({ ok: false, code })
    expect(readdirSync(modelDir(MCI))).toEqual(['backbone.safetensors'])
  })
}

test('an older installation stays whole until the new weights are', async () => {
  await ensureModel(MCI)
  const old = readFolder(modelDir(MCI))
  const next = madeUpBytes(2_600_000)
  publish(MCI, { 'backbone.safetensors': BACKBONE, 'mci.safetensors': next })
  standIn.answer(`${HUB}/mci.safetensors`, { content: next, endAfter: 1_500_000 }, { content: next })
  expect(await ensureModel(MCI)).toMatchObject({ ok: false })
  expect(readFolder(modelDir(MCI))).toEqual(old)

  expect(await ensureModel(MCI)).toMatchObject({ ok: true })
  expect(readFolder(modelDir(MCI))).toMatchObject({ 'mci.safetensors': digest(next) })
  expect(fetched('backbone.safetensors').filter((range) => range !== 'bytes=0-0')).toEqual([])
  expect(readdirSync(join(userData, 'modelos'))).toEqual([MCI])

  // The process was killed between the two renamings of the swap.
  renameSync(modelDir(MCI), join(userData, 'modelos', `.${MCI}.old`))
  finishSwaps()
  expect(await statusModels(MCI)).toMatchObject({ data: [{ state: 'pronto' }] })
})

test('weights that a project holds frozen are neither removed nor replaced nor lost', async () => {
  await ensureModel(MCI)
  const old = readFolder(modelDir(MCI))
  handToModels({
    bloqueioDeRemocao: () => failure('peso-congelado', 'frozen'),
    frozenDigests: () => [{ arquivo: 'mci.safetensors', sha256: digest(HEAD) }],
  })
  expect(await removeModel(MCI)).toEqual(failure('peso-congelado', 'frozen'))
  publish(MCI, { 'backbone.safetensors': BACKBONE, 'mci.safetensors': madeUpBytes(2_600_000) })
  expect(await ensureModel(MCI)).toEqual(failure('peso-congelado', 'frozen'))

  // Another of its files is new, and the download is cancelled.
  publish(MCI, { 'backbone.safetensors': madeUpBytes(2_000_000), 'mci.safetensors': HEAD })
  standIn.answer(`${HUB}/backbone.safetensors`, { content: madeUpBytes(2_000_000), stallAfter: 1_500_000 })
  const waiting = ensureModel(MCI)
  await expect.poll(() => fetched('backbone.safetensors')).toHaveLength(2)
  await cancelModel(MCI)
  expect(await waiting).toMatchObject({ code: 'cancelado' })
  expect(readFolder(modelDir(MCI))).toEqual(old)
})

test('a package is unpacked whole or not at all, and is not fetched again after a full disk', async () => {
  const zip = readFileSync(join(import.meta.dirname, 'package.zip'))
  const url = 'https://code.example/releases/pacote%20um.zip'
  standIn.answer(url, { content: zip })
  const pacote = { url, bytes: zip.length, sha256: digest(zip) }
  const weights = {
    path: 'model/weights.onnx',
    bytes: 900,
    sha256: '83523a0078659c7a774c6e02fb232c647fba65b0daf9e8f48ea4ca02bce0de67',
  }
  const head = {
    path: 'atlas/head.nii.gz',
    bytes: 120,
    sha256: 'd7e2fdbf6b7709057e5be95098e60c71758d7d03dbf8dcbaf41a469f9e43b337',
  }
  publish('lst-ai', {}, { pacote, arquivos: [weights, { ...head, sha256: weights.sha256 }] })
  expect(await ensureModel('lst-ai')).toMatchObject({ code: 'hash-divergente' })
  expect(readdirSync(modelDir('lst-ai'))).toEqual([])

  publish('lst-ai', {}, { pacote, arquivos: [weights, head] })
  // A file where a folder has to be made stands for a disk that takes no more.
  const place = join(modelDir('lst-ai'), 'head.nii.gz')
  mkdirSync(join(place, 'x'), { recursive: true })
  expect(await ensureModel('lst-ai')).toMatchObject({ ok: false })
  rmSync(place, { recursive: true })
  expect(await ensureModel('lst-ai')).toMatchObject({ ok: true, data: { bytesTotal: 1020 } })
  expect(standIn.received.filter(({ address }) => address === url)).toHaveLength(1)
  expect(readFolder(modelDir('lst-ai'))).toMatchObject({
    'weights.onnx': weights.sha256,
    'head.nii.gz': head.sha256,
  })
  expect(new Set(events().map(({ arquivoAtual }) => arquivoAtual?.nome))).toEqual(
    new Set([undefined, 'pacote um.zip', 'weights.onnx', 'head.nii.gz']),
  )
})

test('weights that nobody serves are installed from a folder, even from their own', async () => {
  const files = { 't1-o.ts': madeUpBytes(1_200_000), 'fla-o.ts': madeUpBytes(1_300_000) }
  publish('aurora', files)
  expect(await ensureModel('aurora')).toMatchObject({ code: 'exige-instalacao-local' })
  const source = mkdtempSync(join(tmpdir(), 'pesos '))
  const refusals = [
    ['arquivo-invalido', null],
    ['arquivo-invalido', files['fla-o.ts'].subarray(1)],
    ['resumo-divergente', Buffer.alloc(1_300_000)],
  ] as const
  writeFileSync(join(source, 't1-o.ts'), files['t1-o.ts'])
  for (const [code, content] of refusals) {
    if (content) writeFileSync(join(source, 'fla-o.ts'), content)
    expect(await installLocalModel('aurora', source)).toMatchObject({ code })
  }
  expect(readdirSync(join(userData, 'modelos'))).toEqual([])

  writeFileSync(join(source, 'fla-o.ts'), files['fla-o.ts'])
  const [first, second, download, removal] = await Promise.all([
    installLocalModel('aurora', source),
    installLocalModel('aurora', source),
    ensureModel('aurora'),
    removeModel('aurora'),
  ])
  expect(first).toMatchObject({ ok: true, data: { state: 'pronto' } })
  for (const answer of [second, download, removal]) expect(answer).toMatchObject({ code: 'em-andamento' })

  expect(await installLocalModel('aurora', modelDir('aurora'))).toMatchObject({ ok: true })
  expect(await ensureModel('aurora')).toMatchObject({ ok: true })
  // Nothing of a working installation is lost to a folder that lacks a file.
  rmSync(join(source, 'fla-o.ts'))
  await installLocalModel('aurora', source)
  expect(await ensureModel('aurora')).toMatchObject({ ok: true })
  expect(await removeModel('aurora')).toEqual({ ok: true, data: null })
  expect(readdirSync(join(userData, 'modelos'))).toEqual([])
})

test('weights of unknown source are never fetched, but count when somebody has put them there', async () => {
  const id = 'synthstroke'
  expect(await ensureModel(id)).toMatchObject({ code: 'sem-resumo' })
  expect(await installLocalModel(id, userData)).toMatchObject({ code: 'sem-resumo' })
  expect(standIn.received).toEqual([])

  const { data } = (await statusModels(id)) as { data: ModelStatus[] }
  mkdirSync(modelDir(id), { recursive: true })
  // With the mark that editors on Windows put before a text.
  const record = `\uFEFF${JSON.stringify({ id, arquivos: [{ arquivo: 'model.safetensors' }] })}`
  writeFileSync(join(modelDir(id), 'procedencia.json'), record)
  writeFileSync(join(modelDir(id), 'model.safetensors'), '')
  expect(await ensureModel(id)).toMatchObject({ code: 'sem-resumo' })
  truncateSync(join(modelDir(id), 'model.safetensors'), data[0]!.bytesTotal)
  expect(await ensureModel(id)).toMatchObject({ ok: true, data: { state: 'pronto', path: modelDir(id) } })
})

function ready(): ModelStatus {
  const bytes = BACKBONE.length + HEAD.length
  return { id: MCI, state: 'pronto', bytesTotal: bytes, bytesProntos: bytes, path: modelDir(MCI) }
}

function events(): ModelStatus[] {
  return host.sent
    .filter(({ channel }) => channel === 'evt:model')
    .map(({ payload }) => payload as ModelStatus)
}

/** The range that each request for a file asked for. */
function fetched(file: string): (string | undefined)[] {
  return standIn.received
    .filter(({ address }) => address === `${HUB}/${file}`)
    .map(({ headers }) => headers.range)
}

function readFolder(folder: string): Record<string, string> {
  return Object.fromEntries(
    readdirSync(folder).map((name) => [name, digest(readFileSync(join(folder, name)))]),
  )
}

function digest(content: Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}
