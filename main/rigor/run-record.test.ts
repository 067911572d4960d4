import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { JobRequest } from '../../shared/jobs'
import type { RecordedFile } from '../../shared/rigor'
import { dataOf, paths, useHost } from '../app'
import { dicomFile } from '../imaging/dicom/fixture'
import {
  belongings,
  exportReport,
  filesLeft,
  getJob,
  handToJobs,
  jobDirFor,
  newRecord,
  removeJob,
  runJob,
  saveJob,
} from '../jobs'
import { definicao, nomeDoArquivo } from '../models'
import { checkAnalysisWeights, congelarPeso, findProjectsWith, frozenWeights, pastaDoModelo } from './frozen'
import { lerEntradas } from './inputs'
import { montarPacote } from './package'
import { reunirDaExecucao } from './package-content'
import { compararReexecucao } from './rerun'
import { finishRecords, followRun, recordWritten } from './run-record'
import { hiderOfSources } from './source-names'

const MODEL = 'synthstroke'
const resources = resolve(import.meta.dirname, '../..')

let root: string
let atlas: string
let weights: string

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'run-'))
  useHost(createFakeHost({ folders: { userData: root, documents: join(root, 'documents'), resources } }))
  handToJobs({
    followRun,
    checkAnalysisWeights,
    frozenWeights,
    ensureModel: async (id) => ({
      ok: true,
      data: { id, state: 'pronto', bytesTotal: 1, bytesProntos: 1, path: pastaDoModelo(id) },
    }),
  })
  atlas = put(join(root, 'estudo', 'atlas.csv'), '1')
  weights = definicao(MODEL)!.arquivos.map((file) =>
    put(join(pastaDoModelo(MODEL), nomeDoArquivo(file)), 'weights'),
  )[0]!
})

function put(path: string, content: string): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

/** A run is repeated as its card stands, so there must be one. */
function card(code: string): string {
  put(join(paths.scriptsUserDir(), 'soma.R'), `#' title: Soma\n#' category: preparacao\n${code}`)
  return 'soma'
}

async function run(request: Partial<JobRequest>) {
  const { id } = dataOf(await runJob({ scriptId: 'teste', inputFiles: [atlas], params: {}, ...request }))
  await expect.poll(() => getJob(id)?.finishedAt).toBeTruthy()
  await recordWritten(id)
  const job = getJob(id)!
  const read = (name: string) => JSON.parse(readFileSync(join(job.jobDir, name), 'utf8'))
  return { job, read }
}

const SHOW = (value: string) =>
  `source(Sys.getenv("TV_INPUT")); if (FALSE) tv_modelo("${MODEL}")
cat('[[TV:ARTIFACT]]{"type":"metric","title":"soma","value":', ${value}, '}\\n', sep = "")`

test('what a run read is known when all of it has been replaced', async () => {
  const header = put(join(root, 'noite.vhdr'), 'x')
  const samples = put(join(root, 'noite.eeg'), 'x')
  const { job, read } = await run({ code: `library(nlme)\n${SHOW('1')}`, params: { arquivo: header } })
  expect(read('entradas.json')).toMatchObject({
    arquivos: [{ arquivo: atlas, bytes: 1 }, { arquivo: header }, { arquivo: samples }],
    alterados: [],
    tardio: false,
  })
  const [{ sha256Local }] = read('ficha-modelo.json').pesos
  expect(read('ambiente.json')).toMatchObject({
    r: { versao: expect.stringMatching(/^\d/) },
    pacotesR: { nlme: expect.stringMatching(/^\d/) },
  })

  writeFileSync(atlas, '2')
  writeFileSync(weights, 'changed')
  const { manifesto } = dataOf(await montarPacote('job', job.id))
  expect(manifesto.modelos).toMatchObject([{ id: MODEL, sha256: sha256Local }])
  expect(manifesto.ressalvas).toEqual([
    expect.stringContaining(`${atlas} não é mais o mesmo`),
    expect.stringContaining(`${weights} não é mais o mesmo`),
  ])
})

test('a measure that somebody adds to the results later is not packed as the run’s', async () => {
  const write = `writeLines('{"metrics":{"soma":1}}', file.path(.tv_input$job_dir, "results.json"))`
  const { job } = await run({ code: `${SHOW('1')}\n${write}` })
  expect(dataOf(await montarPacote('job', job.id)).manifesto.ressalvas).toBeUndefined()

  put(join(job.jobDir, 'results.json'), '{"metrics":{"soma":1,"outra":2}}')
  const { members, ressalvas } = await reunirDaExecucao(job.id)
  const packed = members.find(({ nome }) => nome === 'resultados/results.json')
  const results = JSON.parse(String(packed && 'bytes' in packed && Buffer.from(packed.bytes)))
  expect(results.metrics).toEqual({ soma: 1 })
  expect(ressalvas).toEqual([expect.stringContaining('results.json')])
})

test('of a run that uses the library, the files that it opened are recorded, and no others', async () => {
  const library = 'source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")\n'
  const folder = join(root, 'João\tMaria')
  const [scan, , people, unread] = ['a.nii', 'a.json', 'participants.tsv', 'b.csv'].map((name) =>
    put(join(folder, name), name),
  )
  const reading = `tv_run({
    setwd(dirname(tv_file()))
    con <- gzfile("a.nii")
    readLines(con, warn = FALSE)
    tv_parallel(1:2, function(i, path) {
      loadNamespace("codetools")
      utils::read.delim(path)
    }, path = file.path(getwd(), "participants.tsv"))
    write.csv(1, "made.csv")
    read.csv("made.csv")
  })`
  for (const { code, files } of [
    { code: reading, files: [scan, people] },
    {
      code: reading.replace('con <-', 'system("true"); con <-'),
      files: [scan, unread, join(folder, 'a.json'), people],
    },
    {
      code: reading.replace('con <-', 'requireNamespace("RNifti"); con <-'),
      files: [scan, unread, join(folder, 'a.json'), people],
    },
  ]) {
    const { read } = await run({ code: library + code, inputFiles: [scan!, unread!] })
    expect(read('entradas.json').arquivos.map(({ arquivo }: RecordedFile) => arquivo)).toEqual(files)
    expect(read('ambiente.json').inUse).toContain('codetools')
  }
})

test('the next start finishes the records of a run after which the application ended', async () => {
  const id = 'interrompida'
  const job = newRecord({
    id,
    scriptId: 's',
    scriptTitle: 'S',
    label: 'S',
    inputFiles: [atlas],
    jobDir: jobDirFor(id),
  })
  const table = put(join(job.jobDir, 'out', 'tabela.csv'), '3')
  const mask = put(join(job.jobDir, 'out', 'mascara.nii'), '3')
  saveJob({
    ...job,
    state: 'running',
    artifacts: [table, mask].map((path) => ({ type: 'file', title: path, path })),
  })
  followRun(job, [])
  await expect.poll(() => existsSync(join(job.jobDir, 'start.json'))).toBe(true)
  writeFileSync(mask, '4')
  put(join(job.jobDir, 'out', 'corrigida.nii'), '3')

  useHost(createFakeHost({ folders: { userData: root, documents: join(root, 'documents'), resources } }))
  await finishRecords()
  expect(readdirSync(job.jobDir).sort()).toEqual([
    'ambiente.json',
    'entradas.json',
    'out',
    'outputs.json',
    'record.json',
  ])
  expect(await lerEntradas(id)).toMatchObject({ arquivos: [{ arquivo: atlas }], tardio: false })
  expect((await filesLeft(getJob(id)!)).map(({ relativo, state }) => [relativo, state])).toEqual([
    ['tabela.csv', 'same'],
    ['mascara.nii', 'later'],
    ['corrigida.nii', 'later'],
  ])
})

test('there is no digest of a file that changed while it was read', async () => {
  const { read } = await run({ code: 'source(Sys.getenv("TV_INPUT")); cat("x", file = .tv_input$inputs)' })
  expect(read('entradas.json')).toMatchObject({ arquivos: [], alterados: [atlas], ausentes: [] })
})

test('a run is identical when nothing has changed since', async () => {
  const scriptId = card(SHOW('scan(.tv_input$inputs[1], quiet = TRUE)'))
  const { job } = await run({ scriptId })
  expect(dataOf(await compararReexecucao(job.id))).toMatchObject({ veredito: 'identico', diferencas: [] })
  writeFileSync(atlas, '2')
  expect(dataOf(await compararReexecucao(job.id))).toMatchObject({
    veredito: 'diferente',
    diferencas: [
      expect.stringContaining('era 1 e agora é 2'),
      expect.stringContaining(`${atlas} não é mais o mesmo`),
    ],
  })
})

test('frozen weights hold for the analyses of what lies in the project, prepared scans too', async () => {
  const projects: Record<string, { name: string; rootPath: string }> = {
    p: { name: 'Estudo', rootPath: dirname(atlas) },
    q: { name: 'Outro', rootPath: join(root, 'outro') },
  }
  findProjectsWith((id) => projects[id])
  for (const id of Object.keys(projects)) dataOf(await congelarPeso(id, MODEL))
  const { job } = await run({
    code: `source(Sys.getenv("TV_INPUT")); writeLines("1", file.path(.tv_input$output_dir, "a.csv"))`,
  })
  const prepared = join(job.jobDir, 'out', 'a.csv')
  const converted = put(join(paths.cacheDir(), 'convertidos', 'k', 'a.csv'), '1')
  put(join(dirname(converted), 'origem.json'), JSON.stringify(atlas))
  const elsewhere = put(join(root, 'a.csv'), '1')
  writeFileSync(weights, 'changed')
  for (const [file, code] of [
    [atlas, 'PESO_DIVERGENTE'],
    [prepared, 'PESO_DIVERGENTE'],
    [converted, 'PESO_DIVERGENTE'],
    [elsewhere, undefined],
  ]) {
    const answer = await runJob({ scriptId: 'teste', inputFiles: [file!], params: {}, code: SHOW('1') })
    expect(answer.ok ? undefined : answer.code).toBe(code)
    if (!answer.ok) expect(answer.error).toContain('“Estudo”')
  }
})

test('frozen weights are looked at when R starts, and by a script that makes up the name of its model', async () => {
  findProjectsWith(() => ({ name: 'Estudo', rootPath: dirname(atlas) }))
  handToJobs({ pythonPath: async () => '/usr/bin/python3' })
  put(join(pastaDoModelo(MODEL), 'procedencia.json'), '{}')
  dataOf(await congelarPeso('p', MODEL))
  const computed = `source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"))
    tv_run(tv_metric("pesos", basename(tv_modelo(paste0("synth", "stroke")))))`
  const first = await run({ code: computed })
  expect(first.job.artifacts).toMatchObject([{ value: MODEL }])
  expect(first.read('ficha-modelo.json')).toMatchObject({
    modelId: MODEL,
    pesos: [{ sha256Local: expect.stringMatching(/^\w{64}$/) }],
  })

  const request = { scriptId: 'teste', inputFiles: [atlas], params: {} }
  const go = join(root, 'go')
  const wait = `while (!file.exists("${go}")) Sys.sleep(0.05)`
  const before = await Promise.all([wait, wait].map((code) => runJob({ ...request, code })))
  const waiting = dataOf(await runJob({ ...request, code: SHOW('1') }))
  expect([...before.map((answer) => dataOf(answer).state), waiting.state]).toEqual([
    'running',
    'running',
    'pending',
  ])
  writeFileSync(weights, 'changed')
  writeFileSync(go, '')
  for (const id of [waiting.id, dataOf(await runJob({ ...request, code: computed })).id]) {
    await expect.poll(() => getJob(id)?.state).toBe('failed')
    expect(getJob(id)?.error).toMatch(/“?synthstroke”? mudou desde que o projeto “Estudo” o congelou/)
  }
  const elsewhere = put(join(root, 'a.csv'), '1')
  expect((await run({ code: computed, inputFiles: [elsewhere] })).job.state).toBe('succeeded')
})

test('what leaves beside copies without identities names their sources by number and digest', async () => {
  handToJobs({ hiderOfSources })
  const folder = join(root, 'estudo', 'Souza "Ana" 1970', 'Maria')
  mkdirSync(folder, { recursive: true })
  const image = { x00080060: 'MR', x00280002: 1, x00280010: 1, x00280011: 1, x00280100: 16, x00280101: 16 }
  const pixels = { x00100010: 'Souza^Ana', x00100020: '77031', x7fe00010: new Uint8Array(2) }
  const scan = join(folder, 'é Souza.dcm')
  const scanned = dicomFile({ ...image, ...pixels })
  writeFileSync(scan, scanned)
  writeFileSync(join(folder, '77031.dcm'), dicomFile({ ...image, ...pixels, x00200013: '2' }))
  const scriptId = 'desidentificar-dicom'
  const params = { pseudonimo: 'P-01', semente: 's' }
  const first = await run({ scriptId, inputFiles: [scan], params })
  expect(first.job.error).toBeUndefined()
  expect(first.job.inputFiles).toEqual([scan])
  const hide = await hiderOfSources(first.job)
  expect(hide('77031.dcm, 00002.dcm')).toMatch(/^entrada-\d-[0-9a-f]+, 00002.dcm$/)

  // Somebody works on the copy beside a file of the person's own, after which the result is called and of which it tells.
  const lesion = put(
    join(folder, 'lesão Souza.csv'),
    'lesão Souza.csv\nles\\u00e3o Souza.csv\nles%C3%A3o%20Souza.csv\n',
  )
  const copy = `source(Sys.getenv("TV_INPUT")); cat("Lidos:\\n", .tv_input$inputs, sep = "\\n")
    invisible(file.copy(.tv_input$inputs, .tv_input$output_dir))
    stems <- iconv(tools::file_path_sans_ext(basename(.tv_input$inputs)), "UTF-8", "latin1")
    writeLines(stems, file.path(.tv_input$output_dir, "a.vmrk"), useBytes = TRUE)`
  const inputFiles = [join(first.job.jobDir, 'out', 'P-01', '00001.dcm'), lesion]
  const second = await run({ code: copy, inputFiles })
  const library = 'source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")\n'
  const unopened = await run({ code: `${library}tv_run(tv_fail(tv_files()[2]))`, inputFiles })
  expect(unopened.read('entradas.json').arquivos).toEqual([])
  const left: string[] = []
  // A report may be asked for before it is recorded what the run read.
  rmSync(join(second.job.jobDir, 'entradas.json'))
  const early = readFileSync(dataOf(await exportReport(second.job.id)).path, 'latin1')
  for (const name of ['Ana Lia 2.csv', 'Ana Lia 2.revisao.json'])
    put(join(second.job.jobDir, 'out', name), '{}')
  for (const { job } of [unopened, first, second]) {
    const { path } = dataOf(await montarPacote('job', job.id))
    left.push(execFileSync('unzip', ['-p', path], { encoding: 'latin1' }))
    left.push(readFileSync(dataOf(await exportReport(job.id)).path, 'latin1'))
    // What lies behind later runs is known from their own records then.
    await removeJob(job.id)
  }
  // Digests hold such numbers by chance.
  const theirs = /souza|maria|ana lia|(?<![\da-f])(1970|77031)(?![\da-f])/i
  for (const text of [early, ...left]) expect(text).not.toMatch(theirs)
  const digest = createHash('sha256').update(scanned).digest('hex')
  for (const text of left.slice(2, 5)) expect(text).toContain(digest.slice(0, 12))
  for (const text of left.slice(4)) expect(text).toContain('P-01/00001.dcm')
})

test('beside copies without identities, results keep their numbers and words', async () => {
  handToJobs({ hiderOfSources })
  const folder = join(root, 'Grupo Controle', 'sub-souza')
  const scan = join(folder, '10001')
  mkdirSync(folder, { recursive: true })
  writeFileSync(scan, dicomFile({ x00080060: 'MR', x00100010: 'Xqrzo^Ana', x00100020: '77031' }))
  const params = { pseudonimo: 'P-01', semente: 's' }
  const first = await run({ scriptId: 'desidentificar-dicom', inputFiles: [scan], params })
  const names = 'T1.nii|FLAIR.nii|atlas AAL.nii|Left Hippocampus.nii|37.5|ana.csv|asouza_T1.nii|axqrzo.csv'
  const others = names.split('|').map((name) => put(join(folder, name), name))
  const code = `source(Sys.getenv("TV_INPUT")); cat(1, file = file.path(.tv_input$output_dir, "sub-souza_T1.nii"))`
  const copy = join(first.job.jobDir, 'out', 'P-01', '00001.dcm')
  const { job } = await run({ code, inputFiles: [copy, ...others] })
  const hide = await hiderOfSources(job)
  const table = 'Grupo Controle;110001;10001;37.5;semana;FLAIR;atlas AAL;Left Hippocampus'
  expect(hide(table)).toBe(table)
  expect(hide('ASouza;ana\\nasouza;AXqrzo;Xqrzo')).not.toMatch(/souza|ana|xqrzo/i)
  const { manifesto } = dataOf(await montarPacote('job', job.id))
  expect(manifesto.entradas.map(({ arquivo }) => arquivo)).toContain(`saida/${hide('sub-souza_T1.nii')}`)
  expect(hide('sub-souza_T1.nii')).toMatch(/^entradas-\d+_T1.nii$/)
})

test('a result is traced back to the files of the person, through runs and conversions', async () => {
  const scan = put(join(root, 'estudo', '1.dcm'), 'scan')
  const converted = put(join(paths.cacheDir(), 'convertidos', 'k', '1.csv'), '1')
  put(join(dirname(converted), 'origem.json'), JSON.stringify([scan, atlas]))
  const copy = `source(Sys.getenv("TV_INPUT")); invisible(file.copy(.tv_input$inputs, .tv_input$output_dir))`
  const first = await run({ code: copy, inputFiles: [converted] })
  const made = join(first.job.jobDir, 'out', '1.csv')
  writeFileSync(scan, 'another')
  const second = await run({ code: copy, inputFiles: [made] })
  const third = await run({ code: copy, inputFiles: [join(second.job.jobDir, 'out', '1.csv'), atlas] })

  const { origins } = third.read('entradas.json')
  const digest = (content: string) => createHash('sha256').update(content).digest('hex')
  expect(origins.files).toMatchObject([
    { arquivo: scan, sha256: digest('scan') },
    { arquivo: atlas, sha256: digest('1') },
  ])
  expect(origins.steps).toMatchObject([
    { made: second.job.jobDir, from: [made], run: { id: second.job.id, scriptId: 'teste' } },
    { made: first.job.jobDir, from: [converted] },
    { made: converted, from: [scan, atlas] },
  ])
  await removeJob(first.job.id)
  const { path } = dataOf(await montarPacote('job', third.job.id))
  const document = execFileSync('unzip', ['-p', path, 'PROVENIENCIA.md'], { encoding: 'utf8' })
  expect(document).toContain(
    `\`1.csv\`: “teste” (\`teste\`, execução \`${first.job.id}\`), a partir de \`1.csv\``,
  )
  expect(document).toContain('`1.csv`: conversão de `1.dcm`, `atlas.csv`')
  expect(document).toContain(`| \`${scan}\` | \`${digest('scan')}\` | 4 |`)
})

test('what a person drew or corrected in a run’s folder is not certified as its result', async () => {
  const copy = `source(Sys.getenv("TV_INPUT")); invisible(file.copy(.tv_input$inputs, .tv_input$output_dir))`
  const first = await run({ code: copy })
  const result = join(first.job.jobDir, 'out', 'atlas.csv')
  const drawn = put(join(first.job.jobDir, 'out', 'atlas_mascara.csv'), 'mask')
  const hashRevisada = createHash('sha256').update('mask').digest('hex')
  put(
    join(first.job.jobDir, 'out', 'atlas_mascara.revisao.json'),
    `{"modelId":"m","hashRevisada":"${hashRevisada}"}`,
  )

  const second = await run({ code: copy, inputFiles: [result, drawn] })
  const { files, steps: passed } = second.read('entradas.json').origins
  expect(files).toMatchObject([{ arquivo: atlas }])
  expect(passed).toMatchObject([
    { made: first.job.jobDir, from: [atlas] },
    {
      made: drawn,
      from: [atlas],
      byHand: true,
      run: { id: first.job.id },
      review: expect.stringContaining('.revisao.json'),
    },
  ])
  expect(passed[0]).not.toHaveProperty('byHand')

  writeFileSync(result, 'corrected')
  const later = await run({
    code: copy,
    inputFiles: [result, join(second.job.jobDir, 'out', 'atlas_mascara.csv')],
  })
  const { path } = dataOf(await montarPacote('job', later.job.id))
  const document = execFileSync('unzip', ['-p', path, 'PROVENIENCIA.md'], { encoding: 'utf8' })
  expect(document).toContain(
    `\`atlas.csv\`: feito ou alterado à mão depois de “teste” (\`teste\`, execução \`${first.job.id}\`)`,
  )
  // The second run had read it as the first had left it.
  expect(document).toContain(`lido antes de ser alterado: “teste” (\`teste\`, execução \`${first.job.id}\`)`)

  saveJob({ ...first.job, finishedAt: undefined, state: 'failed' })
  const unclear = await run({ code: copy, inputFiles: [result] })
  expect(unclear.read('entradas.json').origins.steps).toMatchObject([{ made: result, unclear: true }])
  expect(await belongings(first.job.id)).toEqual({
    byHand: ['atlas.csv', 'atlas_mascara.csv', 'atlas_mascara.revisao.json'],
    usedBy: 3,
  })
})
