/*
 * Runs batches from request to output files in a temporary folder with a fake host, and checks
 * what they store, reuse and refuse. The shared setup builds a cohort of four people: two succeed,
 * one fails inside the card and one has no T1w, hence states such as "ok ok erro erro". A start
 * answers while the batch still runs, so the tests wait for its end and then take the record from
 * the store again. Several tests change scans, card or saved files between runs to see which
 * results still count. The last three call the grid, the cache key and the parallelism directly,
 * without a batch.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { BatchRecord, BatchRequest } from '../../shared/batches'
import { dataOf, modelsDir, paths, useHost } from '../app'
import { build } from '../cohorts'
import { getJob, handToJobs, listJobs, removeJob } from '../jobs'
import { definicao, nomeDoArquivo } from '../models'
import { findProjectsWith } from '../rigor'
import { congelarPeso } from '../rigor/frozen'
import { registrarRigor } from '../rigor/requests'
import { recordWritten } from '../rigor/run-record'
import { createProject, listProjects } from '../workspace'
import { cancelarLote, retomarLote, rodarLote } from './batches'
import { type CacheMaterial, chaveDeCache } from './cache'
import { expandirGrade } from './grid'
import { paralelismoEfetivo } from './parallelism'
import { listarProtocolos, obterProtocolo, rodarProtocolo, salvarProtocolo } from './protocols'
import { aguardarLote } from './run'
import { obterLote } from './store'

/**
 * Two levels above this folder; the fake host gets it as both its resources and its app folder.
 */
const root = resolve(import.meta.dirname, '../..')

/**
 * Has to be an id that `definicao` knows, because the names of the weight files are taken from
 * there.
 */
const MODEL = 'synthstroke'

/** Measures the words of its file. The regions differ between people, and one is called NA. */
const CARD = `#' id: palavras
#' title: Palavras
#' category: preparacao
#' inputs: nifti | 1 | 1
source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
tv_run({
  words <- scan(tv_file(), "", na.strings = "", quiet = TRUE)
  context <- sub("T1w.nii.gz", "context.tsv", tv_file(), fixed = TRUE)
  if (file.exists(context)) words <- c(words, readLines(context))
  if ("ruim" %in% words) tv_fail("O volume está incompleto. Copie-o de novo.")
  if ("lento" %in% words) Sys.sleep(30)
  tv_metric("n", length(words) / 3)
  tv_table("Só uma", data.frame(primeira = words[1], fator = tv_param("fator", 1)))
  regions <- data.frame(NA, words, seq_along(words) / 7)
  names(regions) <- c("vazia", "região", paste0("v", length(words)))
  tv_table("Por região", regions)
})
`

/**
 * Set anew before each test. `request` reads `cohortId` when it is called, so a test may put
 * another cohort there first.
 */
let folder: string
let projectId: string
let cohortId: string
const scan = (subject: string) => join(folder, subject, 'anat', `${subject}_T1w.nii.gz`)

/**
 * Makes the folders on the way too, which lets a test put a folder where the batch wants to write
 * a file.
 */
function write(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
}

// The order counts: the host has to be in place before `paths` is asked for folders, and the scans
// have to exist before project and cohort are built from them.
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'lote-'))
  useHost(createFakeHost({ folders: { resources: root, app: root } }))
  paths.ensureDirs()
  // What a run has read is known only once it has left its records.
  registrarRigor(() => [])
  // The weights test freezes a model for a project, so the lookup by id has to reach the projects
  // created here.
  findProjectsWith((id) => listProjects().find((project) => project.id === id))
  write(join(paths.scriptsUserDir(), 'palavras.R'), CARD)
  // The words decide the outcome: one word gives n = 1/3, three words give n = 1, and "ruim" makes
  // the card fail.
  for (const [subject, text] of [
    ['sub-01', 'NA'],
    ['sub-02', 'um dois três'],
    ['sub-03', 'ruim'],
  ] as const) {
    write(scan(subject), text)
  }
  // A person with a T2w alone: the item exists but lacks the scan that `request` asks for.
  write(join(folder, 'sub-04/anat/sub-04_T2w.nii.gz'), 'x')
  projectId = dataOf(await createProject({ name: 'Estudo', rootPath: folder })).id
  cohortId = dataOf(await build(projectId)).id
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The key `T1w` chooses the scan of an item. The value plays no part in building items; another
 * test passes "x".
 */
const request = (params = {}): BatchRequest => ({
  cohortId,
  scriptId: 'palavras',
  mapeamento: { T1w: 'imagem' },
  params,
})

/**
 * The record passed in is as old as the start, so the final one is fetched from the store after
 * the wait.
 */
async function ended(lote: BatchRecord): Promise<BatchRecord> {
  await aguardarLote(lote.id)
  return obterLote(lote.id)!
}

/**
 * Asks for 4 items at once, though the summary in the first test shows that 2 are granted.
 */
const run = async (params?: object) => ended(dataOf(await rodarLote({ ...request(params), paralelismo: 4 })))
/**
 * In the order of the items, sub-01 to sub-04, so one string compares a whole batch.
 */
const states = ({ itens }: BatchRecord) => itens.map(({ estado }) => estado).join(' ')
const read = ({ saida }: BatchRecord, name: string) => readFileSync(join(saida!, name), 'utf8')

/** The application was killed while the batch ran. */
async function restartDuring({ terminadoEm, ...lote }: BatchRecord): Promise<void> {
  const userData = paths.userDataDir()
  const file = join(userData, 'lotes.json')
  // Waits until the finished record is on disk. Otherwise a late write of the store could replace
  // the altered file below.
  await expect.poll(() => readFileSync(file, 'utf8')).toContain(terminadoEm)
  // `terminadoEm` is left out and the state says running, which is what a process that died midway
  // leaves behind.
  writeFileSync(file, JSON.stringify({ lotes: [{ ...lote, estado: 'rodando' }] }))
  const documents = paths.workspaceDir()
  // A new host over the same user data stands for the next start, which finds a batch that still
  // claims to run.
  useHost(createFakeHost({ folders: { resources: root, app: root, userData, documents } }))
}

test('a batch ends in one table for all, and says what is missing and why', async () => {
  const lote = await run({ fator: 2 })
  expect([lote.estado, states(lote)]).toEqual(['concluido', 'ok ok erro erro'])
  const [first, second] = lote.itens.map(({ jobId }) => jobId)
  // sub-01 holds the single word NA: n is 1/3 and "Por região" has one row, whose cells join this
  // table. sub-02 has three rows there, so those columns stay empty for it. The word NA remains
  // text, while a missing value becomes an empty cell.
  expect(read(lote, 'tabela-agregada.csv')).toBe(
    `participante,sessao,execucao,n,so_uma.primeira,so_uma.fator,por_regiao.vazia,por_regiao.região,por_regiao.v1
sub-01,,${first},0.333333333333333,NA,2,,NA,0.142857142857143
sub-02,,${second},1,um,2,,,
`,
  )
  // sub-02 has several rows, so the single row of sub-01 belongs here too. The last column is
  // called v1 for one word and v3 for three, and each row fills just its own; the values are 1/7,
  // 2/7 and 3/7. "Só uma" has one row for both people and is part of the main table instead.
  expect(read(lote, 'tabelas/por_regiao.csv')).toBe(
    `participante,sessao,execucao,vazia,região,v1,v3
sub-01,,${first},,NA,0.142857142857143,
sub-02,,${second},,um,,0.142857142857143
sub-02,,${second},,dois,,0.285714285714286
sub-02,,${second},,três,,0.428571428571429
`,
  )
  // JSON keeps numbers as numbers and has null where the CSV has an empty cell; the word "NA"
  // stays a string in both.
  expect(JSON.parse(read(lote, 'tabela-agregada.json')).rows[0]).toEqual([
    'sub-01',
    null,
    first,
    0.333333333333333,
    'NA',
    2,
    null,
    'NA',
    0.142857142857143,
  ])
  // sub-03 brings the message of `tv_fail`, sub-04 names the missing scan. Quotes inside a CSV
  // cell are doubled, hence the pairs around T1w.
  expect(read(lote, 'falhas.csv')).toMatch(
    /sub-03,,erro,O volume está incompleto.*\nsub-04,,erro,"?Falta ""T1w""/,
  )
  expect(JSON.parse(read(lote, 'resumo.json'))).toMatchObject({
    contagem: { total: 4, ok: 2, erro: 2 },
    paralelismo: { valor: 2 },
  })
  // The list has no outputs of them, a job's own record has.
  expect(listJobs().find(({ id }) => id === first)).toMatchObject({ batchId: lote.id, artifacts: [] })
  // One metric and two tables.
  expect(getJob(first!)!.artifacts).toHaveLength(3)
})

const tableOf = (jobId: string) => getJob(jobId)!.artifacts.find(({ path }) => path)!.path!

/** As if a run had loaded a package that has been updated since. */
async function loaded(jobId: string, name: string, version: string): Promise<void> {
  // The record of the run has to be complete before it is altered, or there may be no file to read
  // yet.
  await recordWritten(jobId)
  const file = join(getJob(jobId)!.jobDir, 'ambiente.json')
  const record = JSON.parse(readFileSync(file, 'utf8'))
  // Pretends that the run used this one package, in a version that differs from the installed one.
  record.inUse = [name]
  record.pacotesR[name] = version
  writeFileSync(file, JSON.stringify(record))
}

test('nothing runs twice, unless its files, parameters, card or results are no longer the same', async () => {
  // The card reads this file beside the scan by itself; the request does not mention it.
  const context = scan('sub-01').replace('T1w.nii.gz', 'context.tsv')
  write(context, 'control')
  const first = await run()
  // Each step changes one thing and runs the batch again. "pulado" means that an earlier result
  // was reused. sub-03 and sub-04 stay "erro" throughout, as a failure leaves no result to reuse.
  const steps: [change: () => unknown, expected: string, params?: object][] = [
    [() => {}, 'pulado pulado erro erro'],
    [() => write(scan('sub-02'), 'outro'), 'pulado ok erro erro'],
    // No parameter names it: only the run itself can tell that it was read.
    [() => write(context, 'label'), 'ok pulado erro erro'],
    [() => {}, 'ok ok erro erro', { fator: 3 }],
    [() => removeJob(current.itens[1]!.jobId!), 'pulado ok erro erro'],
    [() => writeFileSync(tableOf(current.itens[0]!.jobId!), 'corrected by hand'), 'ok pulado erro erro'],
    [() => loaded(current.itens[0]!.jobId!, 'nlme', '0.1'), 'ok pulado erro erro'],
    [() => write(join(paths.scriptsUserDir(), 'palavras.R'), `${CARD}# outra versão\n`), 'ok ok erro erro'],
  ]
  // The steps above read it when they are called, not when the list is made, so it can be declared
  // after them.
  let current = first
  for (const [change, expected, params] of steps) {
    await change()
    const lote = await run(params)
    expect(states(lote)).toBe(expected)
    // Four parts: the header, two rows and the empty rest after the last line break. Reused items
    // thus still have their rows.
    expect(read(lote, 'tabela-agregada.csv').split('\n')).toHaveLength(4)
    // The run with `fator` 3 is not kept. The next step deletes a job of `current`, and had it
    // deleted one made with 3, the default run would still find its result and skip both.
    if (!params) current = lote
  }
})

test('results count for the weights that made them, and that the project froze', async () => {
  const path = join(modelsDir(), MODEL)
  // Reports the model as ready at once, so the test needs no download and decides itself what the
  // weight files hold.
  handToJobs({
    ensureModel: async (id) => ({
      ok: true,
      data: { id, state: 'pronto', bytesTotal: 1, bytesProntos: 1, path },
    }),
  })
  const weights = definicao(MODEL)!.arquivos.map((file) => join(path, nomeDoArquivo(file)))
  const replace = (text: string) => {
    for (const file of weights) write(file, text)
  }
  // `if (FALSE)` keeps R from ever making the call, so the name in the card's code alone ties its
  // results to these weights.
  write(
    join(paths.scriptsUserDir(), 'palavras.R'),
    CARD.replace('tv_run({', `tv_run({ if (FALSE) tv_modelo("${MODEL}")`),
  )
  replace('a')
  expect(states(await run())).toBe('ok ok erro erro')
  expect(states(await run())).toBe('pulado pulado erro erro')
  replace('b')
  expect(states(await run())).toBe('ok ok erro erro')
  // Freezes the weights "b" that made the latest results. They still match, so both people are
  // skipped once more.
  dataOf(await congelarPeso(projectId, MODEL))
  expect(states(await run())).toBe('pulado pulado erro erro')
  // The results made with "a" still exist, but the project is now bound to "b": the items are
  // refused instead of reusing them, and the error names the model.
  replace('a')
  const refused = await run()
  expect([states(refused), refused.itens[0]!.erro]).toEqual([
    'erro erro erro erro',
    expect.stringContaining(MODEL),
  ])
})

test('a batch that goes on with another card begins anew', async () => {
  const file = join(paths.scriptsUserDir(), 'palavras.R')
  // "lento" makes the card sleep for 30 seconds, which gives the test time to cancel while sub-02
  // runs.
  write(scan('sub-02'), 'lento')
  const lote = dataOf(await rodarLote({ ...request(), paralelismo: 1 }))
  // With one item at a time sub-03 is still waiting, while sub-04 has failed already for want of a
  // T1w.
  await expect.poll(() => states(obterLote(lote.id)!)).toBe('ok rodando pendente erro')
  await cancelarLote(lote.id)
  await ended(lote)
  write(scan('sub-02'), 'rápido')
  // Another default changes the code of the card, so even the finished result of sub-01 no longer
  // counts.
  write(file, CARD.replace('"fator", 1', '"fator", 7'))
  dataOf(await retomarLote(lote.id))
  // Whoever edits the card meanwhile edits it for the next batch.
  write(file, CARD.replace('"fator", 1', '"fator", 8'))
  const done = await ended(lote)
  expect(states(done)).toBe('ok ok erro erro')
  expect(
    read(done, 'tabela-agregada.csv')
      .split('\n')
      .slice(1, 3)
      .map((line) => line.split(',')[5]),
  ).toEqual(['7', '7'])
})

test('a cancelled batch goes on later, and a restart takes nothing', async () => {
  write(scan('sub-02'), 'lento')
  const lote = dataOf(await rodarLote({ ...request(), paralelismo: 1 }))
  await expect.poll(() => states(obterLote(lote.id)!)).toBe('ok rodando pendente erro')
  // A batch that still runs cannot be resumed as well.
  expect(await retomarLote(lote.id)).toMatchObject({ code: 'EM_ANDAMENTO' })
  await cancelarLote(lote.id)
  const cancelled = await ended(lote)
  // The finished item keeps its result; the running and the waiting one both become "cancelado".
  expect([cancelled.estado, states(cancelled)]).toEqual(['cancelado', 'ok cancelado cancelado erro'])

  // Before it could write its collection.
  rmSync(join(cancelled.saida!, 'coleta.json'))
  await restartDuring(cancelled)
  // The file said "rodando", but nothing runs after the restart, so the batch is shown as
  // cancelled and can be resumed.
  expect(obterLote(lote.id)!.estado).toBe('cancelado')

  write(scan('sub-02'), 'rápido')
  write(scan('sub-03'), 'bom')
  // Both calls are made before either has ended. One gets the batch, the other finds it marked as
  // running.
  const [one, two] = await Promise.all([retomarLote(lote.id), retomarLote(lote.id)])
  expect([one.ok, two]).toMatchObject([true, { code: 'EM_ANDAMENTO' }])
  const done = await ended(lote)
  expect([done.estado, states(done)]).toEqual(['concluido', 'ok ok ok erro'])
  // The header, three rows and the empty rest. sub-01 has its row although the saved collection
  // was deleted.
  expect(read(done, 'tabela-agregada.csv').split('\n')).toHaveLength(5)
})

test('a batch goes on, and keeps its results, after its profile and workspace have moved', async () => {
  const before = await run()
  const [userData, documents] = [`${paths.userDataDir()} novo`, dirname(paths.workspaceDir())]
  const saved = (file: string) => readFileSync(join(paths.userDataDir(), file), 'utf8')
  // Record and cache have to be on disk before the folders are renamed, since the new host can
  // only find what was written.
  await expect.poll(() => saved('lotes.json')).toContain('terminadoEm')
  for (const { jobId } of before.itens.slice(0, 2))
    await expect.poll(() => saved('lote-cache.json')).toContain(jobId)
  renameSync(paths.userDataDir(), userData)
  renameSync(documents, `${documents} novo`)
  useHost(
    createFakeHost({ folders: { resources: root, app: root, userData, documents: `${documents} novo` } }),
  )

  // Until somebody says where the workspace is now, none takes its place unnoticed.
  expect(await retomarLote(before.id)).toMatchObject({ ok: false, code: 'PASTA_AUSENTE' })
  expect(await rodarLote(request())).toMatchObject({ ok: false, code: 'PASTA_AUSENTE' })
  // The default lies below the renamed documents folder, so this points to the place where the
  // workspace is now.
  paths.setWorkspaceDir(paths.defaultWorkspaceDir())
  write(scan('sub-03'), 'bom')
  const after = await ended(dataOf(await retomarLote(before.id)))
  expect([after.estado, states(after)]).toEqual(['concluido', 'ok ok ok erro'])
  // The same job ids as before: the move cost neither person a second run.
  expect(after.itens.slice(0, 2)).toEqual(before.itens.slice(0, 2))
  expect(read(after, 'tabela-agregada.csv').split('\n')).toHaveLength(5)
})

test('a batch whose items are all done owes nothing but tables that were never written', async () => {
  const arquivos = { T1w: scan('sub-02') }
  // A cohort without a root path, with one person who has an empty id and one who has a session.
  // The batch gets a single item, that of P02.
  const older = {
    id: 'antiga',
    participantes: [{ id: '' }, { id: 'P02', sessoes: [{ id: 's1', arquivos }] }],
  }
  write(join(paths.userDataDir(), 'coortes.json'), JSON.stringify([older]))
  const lote = await ended(dataOf(await rodarLote({ ...request(), cohortId: 'antiga' })))
  expect(await retomarLote(lote.id)).toMatchObject({ code: 'NADA_A_RETOMAR' })

  const table = read(lote, 'tabela-agregada.csv')
  // Without its table and its end time, the batch looks as if it had been cut short after the last
  // item.
  rmSync(join(lote.saida!, 'tabela-agregada.csv'))
  await restartDuring(lote)
  // A table that can't be written is no success.
  write(join(lote.saida!, 'tabela-agregada.csv/x'), '')
  dataOf(await retomarLote(lote.id))
  // A folder now stands where the table should go, so the write fails and the batch ends in
  // "erro".
  expect(await ended(lote)).toMatchObject({ estado: 'erro', itens: [{ estado: expect.any(String) }] })
  rmSync(join(lote.saida!, 'tabela-agregada.csv'), { recursive: true })
  dataOf(await retomarLote(lote.id))
  expect(await ended(lote)).toMatchObject({ estado: 'concluido' })
  // The table contains the job id, so equal text also shows that the item was not run again.
  expect(read(lote, 'tabela-agregada.csv')).toBe(table)
})

test('a result that somebody deletes meanwhile does not take the others along', async () => {
  write(scan('sub-03'), 'lento')
  const lote = dataOf(await rodarLote({ ...request(), paralelismo: 1 }))
  await expect.poll(() => states(obterLote(lote.id)!)).toBe('ok ok rodando erro')
  // sub-01 was finished, but its job is gone before the tables are written.
  await removeJob(obterLote(lote.id)!.itens[0]!.jobId!)
  await cancelarLote(lote.id)
  const done = await ended(lote)
  // Losing the job turns sub-01 into an error, while sub-02 stays "ok" and keeps its row below.
  expect(states(done)).toBe('erro ok cancelado erro')
  expect(read(done, 'tabela-agregada.csv')).toMatch(/^participante.*\nsub-02,.*\n$/)
})

test('a parameter that the card does not know stops everything before it runs', async () => {
  // Declares `limiar_fundo`, so that the misspelt `limiar_fund` below has a close name which the
  // message can suggest.
  const code = CARD.replace("#' inputs", "#' param: limiar_fundo | Limiar | number | default=1\n#' inputs")
  write(join(paths.scriptsUserDir(), 'palavras.R'), code)
  const passo = { scriptId: 'palavras', mapeamento: { T1w: 'imagem' } }
  // The first step is correct and the mistake sits in the grid of the second, so the whole
  // protocol has to be checked before its first batch starts.
  const passos = [passo, { ...passo, params: { fator: 2 }, grade: { limiar_fund: [1, 2] } }]
  const { id } = dataOf(await salvarProtocolo({ nome: 'Errado', passos }))
  const cases = [
    [await rodarLote(request({ fato: 1 })), /"fato".*"fator"/],
    [await rodarProtocolo(id, cohortId), /"limiar_fund".*"limiar_fundo"/],
  ] as const
  for (const [answer, error] of cases) {
    expect(answer).toMatchObject({
      code: 'PARAMETRO_DESCONHECIDO',
      error: expect.stringMatching(error),
    })
  }
  // No job exists, not even for the correct first step.
  expect(listJobs()).toEqual([])
})

test('whoever was scanned twice runs once a batch says which scan it takes', async () => {
  // Hides the outer `run` in this test: here it gives the path of the n-th scan of sub-01.
  const run = (n: number) => scan('sub-01').replace('_T1w', `_run-${n}_T1w`)
  rmSync(scan('sub-01'))
  for (const n of [1, 2]) write(run(n), `${n}`)
  // The first cohort was built before the two scans existed, so a new one is needed.
  cohortId = dataOf(await build(dataOf(await createProject({ name: 'E', rootPath: folder })).id)).id
  const [first] = (await ended(dataOf(await rodarLote(request())))).itens
  // T1w alone fits two files. The item fails and lists both names, of which the next batch picks
  // one.
  expect(first!.erro).toMatch(/T1w_run-1 \(sub-01_run-1_T1w.nii.gz\), T1w_run-2/)
  const second = await ended(dataOf(await rodarLote({ ...request(), mapeamento: { 'T1w_run-2': 'x' } })))
  expect(getJob(second.itens[0]!.jobId!)!.inputFiles).toEqual([run(2)])
})

test('a protocol runs every combination, and keeps its versions', async () => {
  const passo = { scriptId: 'palavras', mapeamento: { T1w: 'imagem' } }
  const passos = [{ ...passo, params: { n: 1 }, grade: { fator: [1, 2] } }, passo]
  // The third step is empty and yields no batch: two from the grid and one from the plain step
  // make three.
  const { id } = dataOf(await salvarProtocolo({ nome: 'Dois', passos: [...passos, {}] }))
  const lotes = dataOf(await rodarProtocolo(id, cohortId))
  expect(lotes.map(({ params }) => params)).toEqual([{ n: 1, fator: 1 }, { n: 1, fator: 2 }, {}])
  // Batches from a grid are marked as exploratory and record their own combination; the plain step
  // below has no grade.json.
  expect(JSON.parse(read(lotes[1]!, 'grade.json'))).toMatchObject({
    exploratorio: true,
    combinacao: { fator: 2 },
  })
  expect(JSON.parse(read(lotes[2]!, 'resumo.json'))).toMatchObject({
    exploratorio: false,
    protocolo: { id, versao: 1, nome: 'Dois' },
  })
  expect(readdirSync(lotes[2]!.saida!)).not.toContain('grade.json')

  // Saving under a known id adds version 2. Version 1 can still be read, and a version that was
  // never saved gives undefined.
  dataOf(await salvarProtocolo({ id, nome: 'Um', passos: [passo] }))
  expect(listarProtocolos()).toMatchObject([{ id, versao: 2, exploratorio: false }])
  expect([1, 2, 3].map((versao) => obterProtocolo(id, versao)?.nome)).toEqual(['Dois', 'Um', undefined])
})

test('a grid is cut at 512 combinations that all set every parameter', () => {
  const values = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]
  // Ten values each for a, b and c make 1000 combinations, of which the first 512 stay. The last
  // name changes fastest: index 511 is 5, 1, 1 in steps, so a = 6, b = 2, c = 2. `vazio` has no
  // values and is passed over, `d` keeps its fixed 4, and the grid replaces the fixed `a`.
  const all = expandirGrade({ a: 0, d: 4 }, { a: values, b: values, vazio: [], c: values })
  expect([all.length, all[1], all.at(-1)]).toEqual([
    512,
    { a: 1, b: 1, c: 2, d: 4 },
    { a: 6, b: 2, c: 2, d: 4 },
  ])
})

test('results count for the same card, software, parameters and files alone', async () => {
  const a = join(folder, 'a')
  const b = join(folder, 'b')
  write(a, 'a')
  write(b, 'b')
  // Both files are one byte over 64 MiB, with the same size, content and time, so just their paths
  // can tell their keys apart.
  const large = ['c', 'd'].map((name) => {
    const path = join(folder, name)
    write(path, '')
    // Nobody reads so much: size and time must do.
    writeFileSync(path, Buffer.alloc(64 * 1024 ** 2 + 1))
    utimesSync(path, 1, 1)
    return path
  })
  const same: CacheMaterial = {
    cartao: 'c',
    codigo: 'x',
    ambiente: 'R',
    params: { p: { a: 1, b: 2 } },
    entradas: [
      ['r', a],
      ['s', b],
    ],
  }
  const key = await chaveDeCache(same)
  // The order in which parameters are written down does not change the key.
  expect(await chaveDeCache({ ...same, params: { p: { b: 2, a: 1 } } })).toBe(key)
  // Each differs from `same` in one respect. The two with swapped files hold the same pairs in
  // another order, so the order of the inputs counts as well.
  const others: Partial<CacheMaterial>[] = [
    { cartao: 'd' },
    { codigo: 'y' },
    { ambiente: 'R 5' },
    { params: { p: [1, 2] } },
    {
      entradas: [
        ['r', b],
        ['s', a],
      ],
    },
    {
      entradas: [
        ['s', b],
        ['r', a],
      ],
    },
    { entradas: [['r', large[0]!]] },
    { entradas: [['r', large[1]!]] },
  ]
  // What analyses read beside a file, and what their parameters name.
  const volume = scan('sub-01')
  // The parameter `tabela` holds the path of a file, whose content has to count as much as that of
  // an input.
  const reads: CacheMaterial = { ...same, params: { tabela: a }, entradas: [['r', volume]] }
  const changes = [() => write(volume.replace('.nii.gz', '.json'), '{}'), () => write(a, 'outra')]
  for (const change of changes) {
    const before = await chaveDeCache(reads)
    change()
    expect(await chaveDeCache(reads)).not.toBe(before)
  }
  // Puts back what `a` held when `key` was made. Otherwise the keys below would differ for that
  // reason alone.
  write(a, 'a')
  const keys = [key]
  for (const change of others) keys.push(await chaveDeCache({ ...same, ...change }))
  // No two keys are equal, neither to the first nor to one another.
  expect(new Set(keys).size).toBe(others.length + 1)
  // An input that cannot be found gives no key at all, so nothing can be reused for it.
  expect(await chaveDeCache({ ...same, entradas: [['r', join(folder, 'ausente')]] })).toBeNull()
})

test('as many items run at once as half of the memory has room for', () => {
  const GIB = 1024 ** 3
  // With 64 GiB and an input of 2 GiB, half is 32 and an item needs 6 × 2 = 12, so two fit. Small
  // inputs count for more than six times their size: 0.6 GiB would fit 13 times into 8, yet a
  // request for 4 gets 2.
  const cases = [
    // memory, largest input (GiB), asked, items
    [16, 0.1, undefined, 100, 2, 'padrao'],
    [16, 0.1, 4, 100, 2, 'memoria'],
    [32, 0.1, 3, 100, 3, 'pedido'],
    [8, 0.1, undefined, 100, 1, 'memoria'],
    [16, 1, undefined, 100, 1, 'memoria'],
    [64, 2, undefined, 100, 2, 'padrao'],
    [64, 0.1, 4, 3, 3, 'itens'],
    [16, 0, undefined, 1, 1, 'itens'],
  ] as const
  for (const [memory, largest, asked, itens, valor, motivo] of cases) {
    const estimate = { itens, memoriaPorItemBytes: largest * GIB * 6 }
    expect(paralelismoEfetivo(asked, estimate, memory * GIB)).toMatchObject({ valor, motivo })
  }
  process.env.LUMACREST_LOTE_MEM_MB = '1024'
  expect(paralelismoEfetivo(4, { itens: 9, memoriaPorItemBytes: 0 }, 32 * GIB).valor).toBe(4)
  // The setting belongs to the whole process and would otherwise still hold for later tests.
  delete process.env.LUMACREST_LOTE_MEM_MB
})
