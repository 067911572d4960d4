/*
 * Exercises packages, frozen weights, input records, validations and raw-data marks against real
 * files in a temporary folder, with a fake host pointing the app there. Most tests save one run
 * under a fixed id, lay out files in its folder and then look at the answers. Finished packages
 * are unpacked by Python's zipfile, so the archive is judged by a reader other than the code that
 * wrote it. That needs python3 on the path.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { JobRecord } from '../../shared/jobs'
import { dataOf, paths, useHost } from '../app'
import { jobDirFor, saveJob } from '../jobs'
import { definicao, nomeDoArquivo } from '../models'
import { gerarInputR } from '../r'
import {
  bloqueioDeRemocao,
  conferirCongelamento,
  congelarPeso,
  limparCongelamento,
  listarCongelados,
  pastaDoModelo,
} from './frozen'
import { conferirEntradas, gravarEntradas } from './inputs'
import { conferirDestinoDeGravacao, desmarcarOriginais, marcarOriginais } from './originals'
import { montarPacote } from './package'
import { reunirDaExecucao } from './package-content'
import { gravarValidacao, listarValidacoes } from './validations'
import { EscritorZip } from './zip'

const MODEL = 'synthstroke'
const ID = '5f1c5a0e-0000-4000-8000-000000000001'

let root: string
let input: string

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'rigor-'))
  // Must come before the run is saved or a store is used, since their paths come from the host.
  useHost(createFakeHost({ folders: { userData: root, documents: join(root, 'documents') } }))
  // Compressed on purpose: the tests below expect the digest of the unpacked content, not of this
  // file's own bytes.
  input = put(join(root, 'a.nii.gz'), gzipSync('voxels'))
})

function put(path: string, content: string | Uint8Array): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

/**
 * Saves under the same id each time, so a second call replaces the record and keeps the folder
 * with its files.
 */
function job(change: Partial<JobRecord> = {}): string {
  const jobDir = jobDirFor(ID)
  mkdirSync(jobDir, { recursive: true })
  // The parameter name is one of those that mark a measured model, so the model counts as used
  // without any card.
  const params = { modelo: MODEL }
  saveJob({
    id: ID,
    scriptId: 'lesoes',
    scriptTitle: 'Lesões',
    label: 'Lesões',
    state: 'succeeded',
    startedAt: '2026-01-01T00:00:00.000Z',
    finishedAt: '2026-01-01T00:01:00.000Z',
    inputFiles: [input, join(root, 'gone.nii')],
    params,
    jobDir,
    artifacts: [],
    progress: 1,
    ...change,
  })
  return jobDir
}

/** Puts small files in the place of a model's weights. */
function installWeights(): string[] {
  // Each file holds the same few bytes, so no real weights are needed to get a digest.
  return definicao(MODEL)!.arquivos.map((file) =>
    put(join(pastaDoModelo(MODEL), nomeDoArquivo(file)), 'weights'),
  )
}

/**
 * A failed assert ends Python with an error, and execFileSync throws. The count of members catches
 * a name stored twice, which a dictionary would hide. The manifest is taken out first, since it
 * lists the digest and size of each other member, in the archive's order, but not itself.
 */
const READ = `
import hashlib, json, sys, zipfile
with zipfile.ZipFile(sys.argv[1]) as archive:
    assert archive.testzip() is None
    members = {i.filename: archive.read(i) for i in archive.infolist()}
    assert len(members) == len(archive.infolist())
manifest = json.loads(members.pop('manifesto.json'))
assert manifest['entradas'] == [
    {'arquivo': n, 'sha256': hashlib.sha256(b).hexdigest(), 'bytes': len(b)} for n, b in members.items()]
texts = {n: b.decode() for n, b in members.items() if n.endswith(('.json', '.md'))}
print(json.dumps({'names': list(members), 'texts': texts}))
`

async function pack(escopo: string, id: string) {
  const { path } = dataOf(await montarPacote(escopo, id))
  return JSON.parse(execFileSync('python3', ['-c', READ, path], { encoding: 'utf8' }))
}

test('the package of a run holds all that there is, and names what it leaves out', async () => {
  // The results come first.
  const path = join(jobDirFor(ID), 'out/b/x.revisao.json')
  // Listed as a result, this review sorts ahead of the others, which follow by name.
  const jobDir = job({ artifacts: [{ type: 'file', title: 'Revisão', path }] })
  installWeights()
  for (const name of [
    'script.R',
    'senha.txt',
    'out/tabela.csv',
    'out/x.revisao.json',
    'out/b/x.revisao.json',
    'out/c/y.revisao.json',
  ]) {
    // The content is the file's own name. senha.txt lies in the run's folder but is no known file
    // of it, and must not turn up in the package.
    put(join(jobDir, name), name)
  }
  const large = put(join(jobDir, 'out/grande.bin'), '')
  // One byte above the limit for a member. Extending the file this way avoids writing half a
  // gigabyte.
  truncateSync(large, 512 * 1024 * 1024 + 1)
  // The spaces around the scope are meant: they are tolerated, while another test has a capital
  // letter refused.
  const { names, texts } = await pack(' job ', ID)
  // The whole list in order, so a member too many fails as well. input.R and console.txt were not
  // written and are absent.
  expect(names).toEqual([
    'script.R',
    'resultados/results.json',
    'parametros.json',
    'execucao.json',
    'entradas.json',
    'saida/tabela.csv',
    'revisoes/b/x.revisao.json',
    'revisoes/y.revisao.json',
    'revisoes/x.revisao.json',
    `modelos/${MODEL}/ficha-modelo.json`,
    'validacao-local.json',
    'omitidos.json',
    'PROVENIENCIA.md',
  ])
  // The digest is that of the unpacked voxels. The second input was never created, and nothing
  // recorded the inputs before packing.
  expect(JSON.parse(texts['entradas.json'])).toMatchObject({
    arquivos: [{ arquivo: input, sha256: createHash('sha256').update('voxels').digest('hex') }],
    ausentes: [join(root, 'gone.nii')],
    tardio: true,
  })
  expect(JSON.parse(texts['omitidos.json'])).toMatchObject({
    arquivos: [{ arquivo: 'grande.bin', caminho: large }],
  })
  expect(texts['PROVENIENCIA.md']).toMatch(
    /: Lesões\n.*`a.nii.gz`, `gone.nii`\n.*`saida\/tabela.csv`.*\*\*synthstroke\*\*.*`grande.bin` — 536870913/s,
  )
})

test('a package holds what the run shows, whoever wrote it down', async () => {
  const table = { columns: ['a'], rows: [[1], [2]], totalRows: 2 }
  const artifacts: JobRecord['artifacts'] = [
    { type: 'metric', title: 'soma', value: 3 },
    { type: 'text', title: 'Resultado', content: 'A soma é 3.' },
    { type: 'table', title: 'Tabela', table },
    { type: 'plot', title: 'Figura', path: '/out/a.png' },
  ]
  const jobDir = job({ artifacts })
  // Packs anew at each call, so each expectation sees the files as they are by then.
  const results = async () => JSON.parse((await pack('job', ID)).texts['resultados/results.json'])
  // There is no results file yet, so what the package shows has to come from the run's record.
  expect(await results()).toMatchObject({ status: 'succeeded', metrics: { soma: 3 }, artifacts })

  const file = { duration_sec: 1.5, metrics: { soma: 3 }, artifacts: artifacts.slice(1, 3) }
  const written = put(join(jobDir, 'results.json'), JSON.stringify(file))
  // Equal, not just matching: a file that agrees with the record goes in with nothing added,
  // though it lists neither the plot nor the status.
  expect(await results()).toEqual(file)
  put(written, JSON.stringify({ ...file, metrics: { soma: 999 } }))
  // The edited file says 999 while the record still holds 3, and the record wins.
  expect(await results()).toMatchObject({ metrics: { soma: 3 } })
})

test('a package leaves out what no longer fits, and models that are only spoken of', async () => {
  // A path and a parameter of another name mention models here, as the script does below; none of
  // them may bring a model into the package.
  const params = { pasta: '/dados/aurora', extrator: 'synthstrip' }
  const jobDir = job({ params, inputFiles: ['/dados/aurora/a.nii'] })
  put(join(jobDir, 'script.R'), `#' models: aurora\nif (FALSE) tv_modelo("aurora")`)
  // Written by the app's own generator, so the search for models is tried on the real form of that
  // line, including an id with a hyphen.
  put(join(jobDir, 'input.R'), gerarInputR({ models: { 'lst-ai': '/x', synthstroke: '/x' } } as never))
  put(join(jobDir, 'out/a.csv'), 'a')
  put(join(jobDir, 'out/b.csv'), 'bb')
  installWeights()
  // Refuses just the size of b.csv, 2 bytes, as if the archive had no room left for it.
  const fits = vi.spyOn(EscritorZip.prototype, 'fits').mockImplementation((bytes) => bytes !== 2)
  const { names, texts } = await pack('job', ID)
  // The spy sits on the prototype and would otherwise reach into the tests that follow.
  fits.mockRestore()
  // The order is that of the model definitions, not that of the input, where lst-ai comes first.
  expect(names.filter((name: string) => /^(saida|modelos)/.test(name))).toEqual([
    'saida/a.csv',
    'modelos/synthstroke/ficha-modelo.json',
    'modelos/lst-ai/ficha-modelo.json',
  ])
  expect(JSON.parse(texts['omitidos.json'])).toMatchObject({ arquivos: [{ arquivo: 'b.csv', bytes: 2 }] })
  // The weights are installed but no card recorded them, so the text has to say that the digest is
  // today's.
  expect(texts['PROVENIENCIA.md']).toMatch(
    /Ressalvas.*com que o modelo synthstroke trabalhou.*SHA-256: `\w{64}`/s,
  )
})

test('of thousands of outputs a package takes the results first, and says how many are missing', async () => {
  const jobDir = job()
  for (let i = 0; i < 2001; i++) put(join(jobDir, 'out', `${i}.txt`), '')
  const table = put(join(jobDir, 'out', 'z', 'tabela.csv'), 'a')
  // Saved again now that the path of the table is known. With 2001 texts and the table there are
  // 2002 files, 2 above the limit.
  job({ artifacts: [{ type: 'table', title: 'Tabela', path: table }] })
  const { members, ressalvas } = await reunirDaExecucao(ID)
  const outputs = members.filter(({ nome }) => nome.startsWith('saida/'))
  // The table comes first although its folder sorts last by name, so the cut can't fall on a
  // result.
  expect([outputs.length, outputs[0]?.nome]).toEqual([2000, 'saida/z/tabela.csv'])
  expect(ressalvas).toContainEqual(expect.stringContaining('deixou mais 2 arquivos'))
})

test('on a full disk nothing says that it is kept', async () => {
  installWeights()
  mkdirSync(join(root, 'raw'))
  for (const store of ['pesos-congelados', 'originais-somente-leitura', `validacao-local/${MODEL}`]) {
    // Stands where the store writes first.
    mkdirSync(join(root, `${store}.json.tmp`), { recursive: true })
  }
  const validation = { modelId: MODEL, tipo: 'escore', referencia: 'manual', n: 1 }
  for (const answer of [
    await congelarPeso('p', MODEL),
    await marcarOriginais('p', join(root, 'raw')),
    await gravarValidacao(validation),
  ]) {
    expect(answer).toMatchObject({ ok: false, code: 'gravacao-falhou' })
  }
  // The lists must be empty too: a refused write may not linger in memory and look kept.
  expect(dataOf(await listarCongelados('p'))).toEqual([])
  expect(dataOf(await listarValidacoes(MODEL))).toEqual([])
})

test('nothing stays of a package that failed, nor of one that a crash cut short', async () => {
  // The record is there but points to a folder that doesn't exist.
  job({ jobDir: join(root, 'gone') })
  expect(await montarPacote('job', ID)).toMatchObject({ code: 'pasta-ausente' })
  expect(await montarPacote('Job', ID)).toMatchObject({ code: 'escopo-invalido' })
  const folder = join(paths.workspaceDir(), 'proveniencia')
  // Left by another scope than the one packed next, and still it has to be gone afterwards.
  put(join(folder, 'job-old.zip.part'), 'half')
  const { names } = await pack('projeto', 'p 1/x')
  expect(names).toEqual(['pesos-congelados.json', 'validacao-local.json', 'PROVENIENCIA.md'])
  // One entry proves three things: the half file was removed, the failed attempts left nothing,
  // and the space and slash of the id became hyphens.
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^projeto-p-1-x-\d{4}-.*\d\.zip$/)])
})

test('frozen weights are told apart from changed and missing ones, and stay on the machine', async () => {
  expect(await congelarPeso('p', MODEL)).toMatchObject({ code: 'peso-ausente' })
  const [first] = installWeights()
  const frozen = dataOf(await congelarPeso('p', MODEL))
  expect(frozen).toHaveLength(definicao(MODEL)!.arquivos.length)
  // A second project freezes the same weights, so that the block on removal has two to name.
  await congelarPeso('q', MODEL)
  expect(await conferirCongelamento('p', MODEL)).toMatchObject({ data: { ok: true } })
  // One more character changes the digest of the first file while the frozen record stays as it
  // was.
  appendFileSync(first!, '!')
  expect(await conferirCongelamento('p', MODEL)).toMatchObject({
    data: { ok: false, esperado: frozen[0]!.sha256, encontrado: expect.stringMatching(/^\w{64}$/) },
  })
  const { manifesto } = dataOf(await montarPacote('projeto', 'p'))
  // The package names the frozen digest, not that of the altered file, and the caveat points to
  // the file that differs.
  expect(manifesto).toMatchObject({
    modelos: [{ id: MODEL, sha256: frozen[0]!.sha256 }],
    ressalvas: [expect.stringContaining(first!)],
  })
  rmSync(first!)
  expect(await conferirCongelamento('p', MODEL)).toMatchObject({ data: { ok: false, encontrado: '' } })
  expect(bloqueioDeRemocao(MODEL)).toMatchObject({
    code: 'peso-congelado',
    error: expect.stringContaining('(p, q)'),
  })
  await limparCongelamento('p')
  // One project is cleared as a whole, the other by model; removal is free once neither holds the
  // weights.
  await limparCongelamento('q', MODEL)
  expect(bloqueioDeRemocao(MODEL)).toBeNull()
  // Every plain object inherits a property called constructor, so a lookup by that key would find
  // something that no project stored.
  for (const project of ['constructor', 'x'.repeat(201)]) {
    expect(await listarCongelados(project)).toMatchObject({ code: 'projeto-invalido' })
  }
})

test('what a run read is compared by its content', async () => {
  job()
  // Without a record nothing can be confirmed, so the answer is false and says why.
  expect(await conferirEntradas(ID)).toMatchObject({ data: { confere: false, temRegistro: false } })
  const record = await gravarEntradas(ID)
  // The file is now the plain text where it was compressed before. Its bytes differ, its content
  // doesn't, and the comparison must pass.
  writeFileSync(input, gunzipSync(gzipSync('voxels')))
  expect(await conferirEntradas(ID)).toMatchObject({ data: { confere: true, divergencias: [] } })
  writeFileSync(input, 'other')
  // A second call returns the first record even though the file has changed; otherwise the change
  // would erase its own evidence.
  expect(await gravarEntradas(ID)).toEqual(record)
  expect(await conferirEntradas(ID)).toMatchObject({
    data: { confere: false, divergencias: [{ arquivo: input }] },
  })
})

test('a validation says how far it goes, and takes nothing unmeasured for 0', async () => {
  // The count arrives as text and is cut down to 9, below the 10 from which a validation no longer
  // counts as exploratory.
  const record = { modelId: MODEL, tipo: 'segmentacao', referencia: 'revisada', n: '9.7' }
  const metricas = {
    dice: { mediana: 0.81, media: null, iqr: [0.7, 0.9, 1], ic95: [0.7, ''] },
    vazia: { media: '' },
  }
  expect(await gravarValidacao({ ...record, metricas })).toMatchObject({
    data: [{ n: 9, exploratorio: true, metricas: { dice: { mediana: 0.81 } }, aviso: expect.any(String) }],
  })
  // Each change spoils one field of a record that is otherwise accepted; the type is compared with
  // its case.
  for (const change of [
    { n: -1 },
    { n: null },
    { tipo: 'Segmentacao' },
    { referencia: '' },
    { modelId: 'x' },
  ]) {
    expect(await gravarValidacao({ ...record, ...change })).toMatchObject({ ok: false })
  }
  // Kept under another model, so the list without a model has to span both.
  await gravarValidacao({ ...record, n: 10, quando: '1999', modelId: 'lst-ai' })
  const all = dataOf(await listarValidacoes(null))
  expect(all.map(({ n, exploratorio }) => [n, exploratorio])).toEqual(
    expect.arrayContaining([
      [10, false],
      [9, true],
    ]),
  )
  // One record, so the refused ones above were not kept either.
  expect(dataOf(await listarValidacoes(MODEL))).toHaveLength(1)
})

test('raw data are not written into, unless where what is derived belongs', async () => {
  const raw = join(root, 'raw')
  expect(await marcarOriginais('p', raw)).toMatchObject({ code: 'pasta-ausente' })
  mkdirSync(raw)
  // No destination is given, so it becomes the derivatives folder inside the raw one.
  await marcarOriginais('p', raw)
  const refused = (path: string) => conferirDestinoDeGravacao(join(raw, path))
  expect(refused('sub-01/x.json')).toMatchObject({
    error: expect.stringContaining('derivatives/sub-01/x.json'),
  })
  expect(refused('derivatives/x.json')).toMatchObject({ ok: true })
  await marcarOriginais('q', raw, join(root, 'elsewhere'))
  // The first project still allows this path, but the mark of the second sends derived files
  // elsewhere, and one objection is enough.
  expect(refused('derivatives/x.json')).toMatchObject({ code: 'origem-somente-leitura' })
  // A bare name equals no marked folder, so the mark stays.
  expect(await desmarcarOriginais('q', 'raw')).toMatchObject({ data: { marcas: [{ pasta: raw }] } })
  await desmarcarOriginais('q')
  await desmarcarOriginais('p', raw)
  expect(refused('x')).toMatchObject({ ok: true })
})
