/*
 * Writes one journal of 5,000 participants through the application's own code, then measures
 * opening it in the page, making and writing its two tables, the longest block of the event loop
 * and the frames missed while searching. The Python script does the table work from the same
 * journal file. Order matters at load: the host is set before any path is asked for, and the model
 * journal is complete before it is copied, read or given to Python. Openings read a fresh copy,
 * while the writing benchmark shares one cohort that is already loaded.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { createFakeHost } from '../host/fake'
import { Wire } from '../host/wire'
import { paths, useHost } from '../main/app'
import { obter, obterComTabelas, serializarTabela, tabelaAnalitica } from '../main/cohorts'
import { montarDicionario } from '../main/cohorts/dictionary'
import { createJournal } from '../main/cohorts/journal'
import { longTable } from '../shared/cohort-tables'
import type { CohortParticipant } from '../shared/cohorts'
import { launch } from '../tools/launch'
import { attachSignedIn } from '../tools/request/page'
import { type Benchmark, longestWaitDuring } from './frame'
import { framesMissed } from './frames'

const PARTICIPANTS = 5000
const SESSIONS = ['ses-01', 'ses-02']
const MEASURES = Array.from({ length: 28 }, (_, i) => `medida_${i + 1}`)
const ROLES = {
  T1w: 'anat/{}_T1w.nii.gz',
  bold: 'func/{}_task-rest_bold.nii.gz',
  dwi: 'dwi/{}_dwi.nii.gz',
  'dwi.bval': 'dwi/{}_dwi.bval',
  'dwi.bvec': 'dwi/{}_dwi.bvec',
}

const folder = mkdtempSync(join(tmpdir(), 'bench-cohorts-'))
useHost(createFakeHost())
const studies = join(paths.userDataDir(), 'estudos')

/**
 * Values depend only on the two indexes, so each load makes the same data. Every fourth measure, 7
 * of the 28, holds a letter and the other 21 hold numbers with up to three decimals, which gives
 * the tables both kinds of column.
 */
const participantes = Array.from({ length: PARTICIPANTS }, (_, p): CohortParticipant => {
  const id = `sub-${String(p + 1).padStart(4, '0')}`
  // For sub-0001 in ses-01 the T1w path ends in sub-0001/ses-01/anat/sub-0001_ses-01_T1w.nii.gz.
  const files = (session: string) =>
    Object.entries(ROLES).map(([role, path]) => [
      role,
      `/dados/estudos/memoria-e-sono/${id}/${session}/${path.replace('{}', `${id}_${session}`)}`,
    ])
  return {
    id,
    atributos: Object.fromEntries(
      MEASURES.map((name, m) => [
        name,
        m % 4 ? Number((Math.sin(p * 28 + m) * 100).toFixed(3)) : 'ABC'[p % 3]!,
      ]),
    ),
    sessoes: SESSIONS.map((session) => ({ id: session, arquivos: Object.fromEntries(files(session)) })),
  }
})
const consulta = {
  id: 'consulta',
  versao: 1,
  criadaEm: '',
  unidadeObservacional: 'sessao',
  papeisExigidos: [],
  variaveis: [],
  incluirExcluidos: false,
}
const estrutura = { papeis: Object.keys(ROLES), colunas: MEASURES, colunaSitio: null }
// The Python script takes the salt from the first event and the roles from the second, so these
// two must stay in front. Ten slices of 500 cover exactly 5,000 participants: with a larger
// PARTICIPANTS the rest would be left out of the journal.
await createJournal('modelo', [
  { tipo: 'estudo-criado', dados: { coorteId: 'modelo', nome: 'Estudo', sal: 'ab'.repeat(24) } },
  { tipo: 'estrutura-definida', dados: { participantes: [], ...estrutura } },
  ...Array.from({ length: 10 }, (_, part) => ({
    tipo: 'participantes-acrescentados',
    dados: { participantes: participantes.slice(part * 500, (part + 1) * 500) },
  })),
  {
    tipo: 'dicionario-definido',
    dados: {
      dicionario: await montarDicionario(
        participantes,
        [{ origem: 'participants.tsv', colunas: MEASURES }],
        null,
      ),
    },
  },
  { tipo: 'consulta-registrada', dados: { consulta } },
])
const model = join(studies, 'modelo.ndjson')

/** A cohort that nobody has read yet. */
let copies = 0
/**
 * The counter gives each copy an id of its own, copia-1, copia-2 and so on. The profile is a
 * parameter because the launched application keeps its studies in another one than this process.
 */
function unread(profile = paths.userDataDir()): string {
  const id = `copia-${++copies}`
  mkdirSync(join(profile, 'estudos'), { recursive: true })
  copyFileSync(model, join(profile, 'estudos', `${id}.ndjson`))
  return id
}

/**
 * The clock starts after pandas is imported, so starting Python isn't counted. Without a folder
 * the script prints the time for reading and building; with one it prints building and writing
 * only, as `writeBoth` also begins from a cohort in memory. The doubled backslashes reach Python
 * as single ones.
 */
const PYTHON = `
import hmac, json, sys, time
import pandas
start = time.perf_counter()
events = [json.loads(line) for line in open(sys.argv[1], encoding="utf8")]
salt = events[0]["dados"]["sal"].encode()
roles = events[1]["dados"]["papeis"]
people = [person for event in events for person in event["dados"].get("participantes", [])]
pseudonyms = {p["id"]: "P" + hmac.new(salt, p["id"].encode(), "sha256").hexdigest()[:10].upper() for p in people}
read = time.perf_counter()
wide = pandas.DataFrame([{
  "participante_id": person["id"],
  "pseudonimo": pseudonyms[person["id"]],
  "sessao_id": session["id"],
  "sessao_data": session.get("data"),
  **{"tem_" + role: int(role in session["arquivos"]) for role in roles},
  **person["atributos"],
} for person in people for session in person["sessoes"]])
long = wide.melt(id_vars=["participante_id", "pseudonimo", "sessao_id"], var_name="variavel", value_name="valor")
built = time.perf_counter()
if len(sys.argv) > 2:
  wide.to_csv(sys.argv[2] + "/largo.tsv", sep="\\t", index=False, na_rep="n/a")
  long.to_csv(sys.argv[2] + "/longo.tsv", sep="\\t", index=False, na_rep="n/a")
  print((time.perf_counter() - read) * 1000)
else:
  print((built - start) * 1000)
`
/**
 * The script's only output is its milliseconds; as a number they replace the time of the whole
 * call, which would include starting the process.
 */
const pandas = (...args: string[]) =>
  Number(execFileSync('/usr/bin/python3', ['-c', PYTHON, model, ...args], { encoding: 'utf8' }))

/**
 * One application serves all runs of the first benchmark, whose `end` closes it.
 */
const app = await launch()
const page = await attachSignedIn(app)

/** Answers the milliseconds until the page has both tables. */
function open(): Promise<unknown> {
  // The copy is made while this string is put together, before the page starts its clock. The
  // expected rows are 5,000 participants × 2 sessions × 34 variables: 28 measures, 5 roles and the
  // session's date.
  return page.evaluate(`(async () => {
    const start = performance.now()
    const read = await lumacrest.cohorts.get(${JSON.stringify(unread(app.profile))})
    if (read.data.analitica.longo.linhas.length !== 340_000) throw new Error('Rows are missing')
    return performance.now() - start
  })()`)
}

/**
 * Read once here, so that `writeBoth` is timed without reading the journal.
 */
const cohort = (await obter('modelo'))!

async function writeBoth(): Promise<void> {
  // The long table is derived from the wide one, just as the script melts its wide frame, so
  // neither side builds the rows twice from the participants.
  const wide = await tabelaAnalitica(cohort, cohort.consultaAtiva)
  writeFileSync(join(folder, 'largo.tsv'), serializarTabela(wide))
  writeFileSync(join(folder, 'longo.tsv'), serializarTabela(longTable(wide)))
}

/** What the back end does for the page that opens a cohort. */
async function answer(): Promise<void> {
  // Nobody receives the answer; it is sent so that the wire's own work on it falls within the
  // measured wait.
  const wire = new Wire({ send: () => {}, deliver: () => {}, copyUpTo: 0 })
  wire.send({ kind: 'answer', id: 1, value: await obterComTabelas(unread()) })
  await setTimeout(1) // for the last wait to be noticed
}

export default [
  {
    name: 'A cohort of 5,000 opens, with both its tables',
    ours: open,
    beside: 'pandas, from the same journal',
    theirs: () => pandas(),
    end: app.close,
  },
  {
    name: 'Both tables made again and written',
    ours: writeBoth,
    beside: 'pandas',
    theirs: () => pandas(folder),
  },
  {
    name: 'Longest wait of other requests while it opens',
    ours: () => longestWaitDuring(answer),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
    // The entries run in order and the last one doesn't use this folder, so it can go here.
    end: () => rmSync(folder, { recursive: true }),
  },
  framesMissed({
    name: 'Searching among 5,000 participants',
    // The journal is in place before the page goes to the list, so that the cohort is there to be
    // clicked. Playwright refuses a click when several elements match, so the list may show only
    // this one.
    async prepare({ page, profile }) {
      mkdirSync(join(profile, 'estudos'), { recursive: true })
      copyFileSync(model, join(profile, 'estudos', 'modelo.ndjson'))
      await page.evaluate(`location.hash = '#/coortes'`)
      await page.locator('.cohorts .item').click()
      await page.locator('.cohorts .search input').focus()
    },
    // One Backspace for each character empties the field again, so the next word, and the next
    // run, starts from the full list.
    async play({ keyboard }) {
      for (const word of ['sub-12', 'ses-01 t1w', '3.14']) {
        await keyboard.type(word, { delay: 80 })
        for (const _ of word) await keyboard.press('Backspace', { delay: 80 })
      }
    },
  }),
] satisfies Benchmark[]
