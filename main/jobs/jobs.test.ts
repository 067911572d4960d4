/*
 * Runs real R scripts as jobs on a fake host, and checks the records, events and files that they
 * leave. Most tests submit code through start, wait in finalRecord until the job has ended, and
 * compare what the store, the host's sent events or the console file then hold. Every test gets a
 * new host and with it new folders and state. R has to be installed, and some tests lean on Linux,
 * with its /proc and /bin/sleep.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost, type FakeHost } from '../../host/fake'
import type { JobEvent, JobRecord, JobRequest } from '../../shared/jobs'
import { success } from '../../shared/result'
import { paths, useHost } from '../app'
import { cancelJob, filesLeft, getJob, getQueuedJobs, handToJobs, runJob, runRawR } from '.'
import { JOB_CONSOLE_FILE, JOB_OUT_DIR, jobDirFor, jobTempDir } from './folders'
import { extrairModelosDoCodigo, modelosDoCartao } from './models'
import { agendar } from './queue'
import { isFinal } from './records'
import { saveJob } from './store'
import { after, fromEnvironment, resolverTempoLimite } from './time-limit'

const root = resolve(import.meta.dirname, '../..')
let host: FakeHost

beforeEach(() => {
  host = createFakeHost({ folders: { resources: root, app: root } })
  useHost(host)
  host.createWindow({} as never)
})

// The last part of one test runs on fake timers; left in place, they would stall the polling of
// the next, even after a failure halfway.
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Throws when the job is refused, so a test that expects a refusal calls runJob itself. Fields in
 * request replace the defaults.
 */
async function start(code: string, request: Partial<JobRequest> = {}): Promise<JobRecord> {
  const answer = await runJob({ scriptId: 'teste', inputFiles: [], params: {}, code, ...request })
  if (!answer.ok) throw new Error(answer.error)
  return answer.data
}

/**
 * Reads the record anew after the wait, because a stored record is replaced and not changed.
 */
async function finalRecord({ id }: { id: string }): Promise<JobRecord> {
  await expect.poll(() => isFinal(getJob(id)!.state)).toBe(true)
  return getJob(id)!
}

function eventsOf({ id }: { id: string }): JobEvent[] {
  return host.sent.map(({ payload }) => payload as JobEvent).filter(({ jobId }) => jobId === id)
}

const consoleOf = ({ jobDir }: JobRecord) => readFileSync(join(jobDir, JOB_CONSOLE_FILE), 'utf8')

test('a card finds its files and parameters, is followed, and leaves its record', async () => {
  // Without a locale from the surroundings, the accents below survive only if the application sets
  // up the encoding of R itself.
  for (const name of ['LANG', 'LC_ALL', 'LC_CTYPE']) delete process.env[name]
  // Blanks, both quotes, a backslash, backticks, a dollar sign and characters beyond the basic
  // plane: each would break a path that is put into R code without care.
  const inputFiles = [`a b.txt`, `ação "é" 'x'.txt`, 'barra\\invertida `$HOME`.txt', '脳 🧠.txt'].map(
    (name) => {
      const path = join(paths.userDataDir(), name)
      writeFileSync(path, 'x')
      return path
    },
  )
  // Besides good messages the script sends a progress above 100, a log line that isn't JSON, and a
  // tag in the wrong case. It also writes an empty output, which must not become an artifact.
  const job = await start(
    `source(commandArgs(TRUE)[1], encoding = "UTF-8")
    with(.tv_input, {
      stopifnot(all(file.exists(inputs)), params$nome == "José\\u0301", params$k == 3L)
      cat("olá ", length(inputs), '[[TV:LOG]]{"text":"lendo","level":"warn"}\\n', sep = "")
      cat('[[TV:PROGRESS]]{"progress":142.6,"message":" "}\\n[[TV:LOG]] inválido\\n[[tv:LOG]]{}\\n')
      cat('[[TV:ARTIFACT]]{"type":"metric","title":"auc","value":0.5}\\n')
      cat('[[TV:ARTIFACT]]{"type":"table","title":"T"}\\n')
      for (name in c("b.png", "a.csv")) writeLines("1", file.path(output_dir, name))
      file.create(file.path(output_dir, "vazio.txt"))
      writeLines('{"metrics":{"auc":0.7,"n":3},"artifacts":[{"type":"table","title":"T","format":"csv"}]}',
        file.path(job_dir, "results.json"))
    })
    message("aviso")
    cat("fim")`,
    { inputFiles, params: { nome: 'José\u0301', k: 3 }, label: ' Um\nrótulo ', projectId: 'p1' },
  )
  expect(job).toMatchObject({
    state: 'running',
    label: 'Um rótulo',
    scriptTitle: 'teste',
    inputFiles,
    projectId: 'p1',
  })
  const record = await finalRecord(job)
  expect(record).toMatchObject({ state: 'succeeded', exitCode: 0, progress: 100 })
  // The metric auc was announced as 0.5 and stands as 0.7 in results.json: the announced value
  // stays. The table T, announced without a format, takes it from there, and n is known from there
  // alone. Files follow in the order of their names.
  expect(record.artifacts).toEqual([
    { type: 'metric', title: 'auc', value: 0.5 },
    { type: 'table', title: 'T', format: 'csv' },
    { type: 'metric', title: 'n', value: 3 },
    expect.objectContaining({
      type: 'file',
      title: 'a.csv',
      path: join(record.jobDir, JOB_OUT_DIR, 'a.csv'),
    }),
    expect.objectContaining({ type: 'plot', title: 'b.png', format: 'png' }),
  ])
  const lines = consoleOf(record).split('\n')
  // The log message starts in the middle of a line, so "olá 4" is cut off before it. The broken
  // message vanishes, while the tag in the wrong case is ordinary text. Lines of stderr are looked
  // at apart, as their place among the others isn't fixed.
  expect(lines.filter((line) => !line.startsWith('[stderr]'))).toEqual([
    'olá 4',
    '[warn] lendo',
    '[[tv:LOG]]{}',
    'fim',
    '',
  ])
  expect(lines).toContain('[stderr] aviso')
  const events = eventsOf(job)
  expect(events.at(-1)).toEqual({ jobId: job.id, type: 'state', state: 'succeeded', record })
  // 142.6 is cut to 100, and the blank message is left out.
  expect(events.filter(({ type }) => type === 'progress')).toEqual([
    { jobId: job.id, type: 'progress', progress: 100 },
  ])
  expect(events.filter(({ type }) => type === 'artifact')).toHaveLength(5)
})

test('a script that fails says why', async () => {
  // The text goes between single quotes in R, so it must hold none itself.
  const writeResults = (text: string) =>
    `source(Sys.getenv("TV_INPUT")); writeLines('${text}', file.path(.tv_input$job_dir, "results.json"))`
  // An exit code of 0 is not enough: a results.json that says "failed" counts, and so does its
  // absence, even when the script has announced success by its tag. Where R ends with an error,
  // the message comes from stderr or from the last error that was logged.
  const cases: [code: string, expected: Partial<JobRecord>][] = [
    [
      'f <- function(x) stop("idade negativa: ", x)\nmessage("antes")\nf(3)',
      { exitCode: 1, error: 'Error in f(3) : idade negativa: 3' },
    ],
    ['quit(status = 3)', { exitCode: 3, error: expect.stringContaining('código 3') }],
    [
      writeResults('{"status":"failed","error":"Falta a coluna."}'),
      { exitCode: 0, error: 'Falta a coluna.' },
    ],
    ['cat(\'[[TV:DONE]]{"status":"succeeded"}\')', { exitCode: 0, error: expect.stringContaining('espaço') }],
    [
      'cat(\'[[TV:LOG]]{"level":"error","text":"O disco está cheio."}\'); quit(status = 1)',
      { exitCode: 1, error: 'O disco está cheio.' },
    ],
    ['cat(tempdir(), "\\n"); tools::pskill(Sys.getpid(), 9)', { error: expect.stringContaining('SIGKILL') }],
  ]
  // More jobs than may run at once, so some wait in the queue; the answers still keep the order of
  // the cases.
  const jobs = await Promise.all(cases.map(([code]) => start(code)))
  for (const [i, job] of jobs.entries()) {
    expect(await finalRecord(job)).toMatchObject({ state: 'failed', ...cases[i]![1] })
  }
  // Signal 9 leaves R no time to clear its temporary folder. The console shows that this lay in
  // the job's own one, which must be gone all the same.
  const killed = jobs.at(-1)!
  expect(consoleOf(killed)).toContain(jobTempDir(killed.id))
  expect(existsSync(jobTempDir(killed.id))).toBe(false)
})

test('what a script writes beside its outputs is a result, too', async () => {
  // The script starts in the job's folder, so "resultado.csv" is written beside the outputs while
  // another of that name lies among them.
  const job = await start(
    `write.csv(data.frame(a = 1), "resultado.csv")
    writeLines("outro", "out/resultado.csv")
    dir.create("figuras"); writeLines("x", "figuras/a.txt"); writeLines("y", "figuras/b.txt")
    cat('[[TV:ARTIFACT]]{"type":"file","title":"Figura","path":"figuras/a.txt"}\n')`,
  )
  const { artifacts, jobDir } = await finalRecord(job)
  const out = (name: string) => join(jobDir, JOB_OUT_DIR, name)
  expect(artifacts.map(({ title, path }) => [title, path])).toEqual([
    ['Figura', out('figuras/a.txt')],
    ['resultado-2.csv', out('resultado-2.csv')],
    ['resultado.csv', out('resultado.csv')],
    ['figuras/b.txt', out('figuras/b.txt')],
  ])
  // The contents tell the two apart: the file from outside was moved in as resultado-2.csv, and
  // the one that was already there kept its name and its text.
  expect(artifacts.map(({ path }) => readFileSync(path!, 'utf8'))).toEqual([
    'x\n',
    '"","a"\n"1",1\n',
    'outro\n',
    'y\n',
  ])
  const left = (await filesLeft(getJob(job.id)!)).map(({ relativo, state }) => [relativo, state])
  expect(left).toContainEqual(['figuras/a.txt', 'same'])
  // The job's own files lie beside the outputs too, and must not be moved with them.
  expect(existsSync(join(jobDir, 'script.R'))).toBe(true)
})

test('results that are too large to be read are no failure', async () => {
  // One byte written after a jump of 64 MiB makes a file of 67,108,865 bytes. Its content can't be
  // read, so the success announced by the tag decides, unlike in the case above where there is no
  // such file.
  const job = await start(`source(Sys.getenv("TV_INPUT"))
    results <- file(file.path(.tv_input$job_dir, "results.json"), "wb")
    seek(results, 64 * 1024^2, rw = "write")
    writeBin(raw(1), results)
    close(results)
    cat('[[TV:DONE]]{"status":"succeeded"}')`)
  expect(await finalRecord(job)).toMatchObject({ state: 'succeeded' })
})

test('free code runs too, and a program that it leaves behind does not keep it running', async () => {
  // The sleeping program inherits the output of R and keeps it open for ten minutes, so the end of
  // the job can't hang on that stream being closed.
  const answer = await runRawR(
    'cat(system("sleep 600 & echo $!", wait = FALSE, intern = FALSE))',
    'Console R',
  )
  expect(answer.ok).toBe(true)
  const record = await finalRecord({ id: answer.ok ? answer.data.jobId : '' })
  expect(record).toMatchObject({ state: 'succeeded', scriptId: 'r-console', label: 'Console R' })
  // Ends the sleeper, whose number the shell has printed. Two digits at least are asked for, to
  // pass over a lone 0, the status that cat prints.
  process.kill(Number(/\d{2,}/.exec(consoleOf(record))))
})

test('stopped jobs end with their workers, and the next in the queue starts', async () => {
  // Each job forks two workers that print their process numbers, so two jobs give the four that
  // are awaited below.
  const workers =
    'parallel::mclapply(1:2, function(i) { cat(Sys.getpid(), "\\n"); Sys.sleep(600) }, mc.cores = 2)'
  const running = [await start(workers), await start(workers)]
  const waiting = await start('cat("enfim")')
  const unwanted = await start('cat("nunca")')
  // Two jobs fill the places, so the third and fourth wait, in the order in which they came.
  expect([waiting.state, getQueuedJobs()]).toEqual(['pending', [waiting.id, unwanted.id]])
  await cancelJob(unwanted.id)
  expect(getJob(unwanted.id)).toMatchObject({ state: 'canceled', durationMs: 0 })

  const pids = () =>
    running.flatMap((job) =>
      eventsOf(job).flatMap((event) => (event.type === 'stdout' ? Number(event.text) : [])),
    )
  await expect.poll(() => pids().length).toBe(4)
  // Each is cancelled twice, and the second time must add no further line to its log.
  for (const { id } of [...running, ...running]) await cancelJob(id)
  for (const job of running) {
    expect(await finalRecord(job)).toMatchObject({ state: 'canceled' })
    expect(eventsOf(job).filter((event) => event.type === 'log')).toHaveLength(1)
  }
  // A process that has ended but wasn't collected by its parent still has its folder in /proc,
  // though its cwd no longer resolves. With the slash at the end such a one counts as gone.
  await expect.poll(() => pids().filter((pid) => existsSync(`/proc/${pid}/cwd/`))).toEqual([])
  expect(await finalRecord(waiting)).toMatchObject({ state: 'succeeded' })
  // Cancelling a job that has ended changes nothing.
  await cancelJob(waiting.id)
  expect(getJob(waiting.id)?.state).toBe('succeeded')
})

test('a job that another capability runs is stopped by that, which also ends its record', async () => {
  const asked: string[] = []
  // The push notes the id and is true each time, so the answer depends on the comparison: only
  // "pip" is claimed.
  handToJobs({ cancelElsewhere: async (id) => asked.push(id) > 0 && id === 'pip' })
  const record = { ...(await start('1')), state: 'running' as const }
  for (const id of ['pip', 'de outro início']) {
    saveJob({ ...record, id, jobDir: jobDirFor(id) })
    await cancelJob(id)
  }
  expect(asked).toEqual(['pip', 'de outro início'])
  // The claimed job is still running, since whoever runs it has to end its record. Nobody claims
  // the other, so cancelJob ends that itself.
  expect([getJob('pip')?.state, getJob('de outro início')?.state]).toEqual(['running', 'canceled'])
})

test('a job past its time is stopped, and long limits are no short ones', async () => {
  const { id, jobDir } = { id: 'lento', jobDir: jobDirFor('lento') }
  mkdirSync(jobDir, { recursive: true })
  const registro = { ...(await start('1')), id, jobDir, state: 'pending' as const }
  saveJob(registro)
  // Goes straight to the queue, because resolverTempoLimite would raise a limit of 200 ms to ten
  // seconds. The message rounds it up to one second.
  const task = { registro, diretorio: jobDir, ambiente: process.env, usaResults: true }
  agendar({ ...task, rscript: '/bin/sleep', argumentos: ['60'], tempoLimiteMs: 200 })
  expect(await finalRecord(registro)).toMatchObject({
    state: 'failed',
    error: expect.stringMatching(/limite de 1 segundo .*tempoLimiteMin/),
  })

  // Only from here on, as the process above needs real time.
  vi.useFakeTimers()
  const action = vi.fn()
  // A timer of Node holds at most 2,147,483,647 ms and fires almost at once when given more, so
  // 3,000,000,000 ms must be waited for in parts.
  after(3e9, action)
  vi.advanceTimersByTime(3e9 - 1)
  expect(action).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(action).toHaveBeenCalledOnce()
  // 0.05 minutes are 3 seconds and are raised to 10; 2000 minutes are lowered to 12 hours.
  expect([0.05, 2000].map((minutes) => resolverTempoLimite(minutes).ms)).toEqual([10_000, 43_200_000])
  // "5000" and "abc" both fall back to 30 minutes, while "90000ms" is read by its leading number.
  expect(['5000', 'abc', '90000ms'].map((text) => fromEnvironment(text).ms)).toEqual([
    1_800_000, 1_800_000, 90_000,
  ])
})

test('what cannot run is refused before anything is written', async () => {
  // Every check of weights reports a difference here, so a job that gets as far as this is refused
  // for it.
  handToJobs({
    modelIds: () => ['unet-cerebro'],
    checkAnalysisWeights: async (modelId) =>
      success({ ok: false, modelId, projeto: 'P', arquivo: 'a', esperado: 'b', encontrado: '' }),
  })
  // The second is of the catalogue, whose store says that its weights are not here.
  for (const id of ['pronto', 'unet-cerebro']) {
    mkdirSync(join(paths.userDataDir(), 'modelos', id), { recursive: true })
    writeFileSync(join(paths.userDataDir(), 'modelos', id, 'procedencia.json'), '{}')
  }
  // Each request fails at a later step than the code before it allows for. In the sixth, the "#"
  // stands in a string and must not hide the call after it, nor may the blanks around the bracket.
  const cases: [request: Partial<JobRequest>, code: string][] = [
    [{ scriptId: ' ' }, 'SCRIPT_NAO_INFORMADO'],
    [{ code: ' \n' }, 'SCRIPT_ILEGIVEL'],
    [{ inputFiles: ['/dev/null'] }, 'ENTRADA_INVALIDA'],
    [{ inputFiles: [paths.userDataDir(), '/no/such'] }, 'ENTRADA_ILEGIVEL'],
    [{ params: { modelo: ' unet-cerebro ' } }, 'MODELO_INDISPONIVEL'],
    [{ code: `"#"; tv_modelo ( 'outro' )` }, 'MODELO_INDISPONIVEL'],
    [{ code: 'tv_modelo_arquivo("pronto")', projectId: 'p1' }, 'PESO_DIVERGENTE'],
  ]
  for (const [request, code] of cases) {
    const answer = await runJob({ scriptId: 'teste', inputFiles: [], params: {}, code: '1', ...request })
    expect(answer).toMatchObject({ ok: false, code })
  }
  // Not even the folder of all jobs was made, so every refusal came before the first write.
  expect(existsSync(paths.jobsDir())).toBe(false)
  // Only "c" counts: "a" stands in a comment and "b" belongs to a function with a longer name,
  // while the "#" and the escaped quote in the string don't end the search.
  const code = `# tv_modelo("a")\nmytv_modelo("b"); print("it's # \\" ok"); obj$tv_modelo_procedencia( "c" )`
  expect(extrairModelosDoCodigo(code)).toEqual(['c'])
  // For this built-in card the parameter modelo names no model to load, unless the card's tags
  // name that model too.
  const measured = { builtin: true, tags: ['validacao'] }
  expect(modelosDoCartao(code, { modelo: 'unet-cerebro' }, measured)).toEqual(['c'])
  expect(modelosDoCartao('', { modelo: 'unet-cerebro' }, { ...measured, tags: ['unet-cerebro'] })).toEqual([
    'unet-cerebro',
  ])
  const own = { builtin: false, tags: [] }
  // A copy is judged by the card that it came from, so its parameter doesn't count, while that of
  // a card of one's own does.
  const copy = { ...own, derivedFrom: 'validar-modelo-segmentacao' }
  expect([own, copy].map((card) => modelosDoCartao('', { modelo: 'unet-cerebro' }, card))).toEqual([
    ['unet-cerebro'],
    [],
  ])
})
