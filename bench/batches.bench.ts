/*
 * Measures batches of a small R analysis, and how long other requests wait meanwhile. On load it
 * installs the analysis as a user script, builds one cohort of 300 differing scans and one of
 * 5,000 links to a single scan, and runs the second cohort once so that its results exist. runJobs
 * leaves its items in jobs and its wait in longestWait. runCommands and the second benchmark read
 * these, so runJobs has to come first.
 */
import { execFileSync } from 'node:child_process'
import { linkSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { createFakeHost } from '../host/fake'
import { dataOf, paths, useHost } from '../main/app'
import { rodarLote } from '../main/batches/batches'
import { aguardarLote } from '../main/batches/run'
import { obterLote } from '../main/batches/store'
import { build } from '../main/cohorts'
import { jobDirFor } from '../main/jobs'
import { buildCommand } from '../main/jobs/command'
import { detectR } from '../main/r'
import { registrarRigor } from '../main/rigor/requests'
import { createProject } from '../main/workspace'
import type { BatchItem } from '../shared/batches'
import { type Benchmark, longestWaitDuring } from './frame'

const SHORT_JOBS = 300
const REUSED = 5000
const SCAN_BYTES = 1_000_000

const CARD = `#' id: curto
#' title: Curto
#' category: preparacao
#' inputs: nifti | 1 | 1
source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
tv_run({
  tv_metric("Bytes", file.size(tv_file()))
  tv_table("Partes", data.frame(parte = 1:2, valor = tv_param("rodada")))
})
`

const root = resolve(import.meta.dirname, '..')
const folder = mkdtempSync(join(tmpdir(), 'bench-batches-'))
useHost(createFakeHost({ folders: { resources: root, app: root } }))
// Results are used again only where it is on record what made them.
registrarRigor(() => [])
mkdirSync(paths.scriptsUserDir(), { recursive: true })
writeFileSync(join(paths.scriptsUserDir(), 'curto.R'), CARD)

/**
 * Lays out one T1w file for each person and lets makeScan decide how it comes to be. The files are
 * made before the project and the cohort are built on their folder.
 */
async function cohortOf(people: number, makeScan: (path: string, person: number) => void) {
  const study = join(folder, `estudo-${people}`)
  const scans = Array.from({ length: people }, (_, person) => {
    const path = join(study, `sub-${person}`, 'anat', `sub-${person}_T1w.nii`)
    mkdirSync(dirname(path), { recursive: true })
    makeScan(path, person)
    return path
  })
  const project = dataOf(await createProject({ name: study, rootPath: study }))
  return { scans, cohortId: dataOf(await build(project.id)).id }
}

let rounds = 0
/**
 * Starts a batch, waits until it has ended and only then reads its items from the store. The
 * parameter rodada decides whether earlier results can serve: a new number asks for new work.
 */
async function run({ cohortId }: { cohortId: string }, rodada: number): Promise<BatchItem[]> {
  const request = { cohortId, scriptId: 'curto', mapeamento: { T1w: 'nifti' }, params: { rodada } }
  const { id } = dataOf(await rodarLote(request))
  await aguardarLote(id)
  return obterLote(id)!.itens
}

/**
 * The files hold the texts 0 to 299, so no two scans have the same content.
 */
const different = await cohortOf(SHORT_JOBS, (path, person) => writeFileSync(path, `${person}`))
// One job has the results of all, yet every scan has to be read for that to be known.
const scan = join(folder, 'scan')
writeFileSync(scan, Buffer.alloc(SCAN_BYTES, 7))
/**
 * Hard links give 5,000 paths to one file, so 1 MB on disk stands for 5 GB of reading.
 */
const alike = await cohortOf(REUSED, (path) => linkSync(scan, path))
// Fills the store with the results for rodada 0, which reuse expects to find.
await run(alike, 0)

let jobs: BatchItem[] = []
let longestWait = 0

async function runJobs(): Promise<void> {
  longestWait = await longestWaitDuring(async () => {
    // Counting rounds up first gives 1, 2 and so on, so no round can take over the results of an
    // earlier one.
    jobs = await run(different, ++rounds)
  })
  if (jobs.some(({ estado }) => estado !== 'ok')) throw new Error('Not all items ran')
}

/** The same commands, two at a time. */
async function runCommands(): Promise<void> {
  // Only the path of Rscript and its environment are taken from this command. The scripts and
  // inputs are the ones that the jobs of the last runJobs left in their folders.
  const { rscript, ambiente } = await buildCommand((await detectR()).rscriptPath!, '', true)
  // xargs adds one job folder after the command text, and sh takes that as $0. With exec, R
  // replaces the shell instead of running beneath it.
  const call = `TV_INPUT="$0/input.R" exec "${rscript}" --no-save --no-restore "$0/script.R" "$0/input.R"`
  const input = jobs.map(({ jobId }) => jobDirFor(jobId!)).join('\0')
  execFileSync('xargs', ['-0', '-P', '2', '-n', '1', 'sh', '-c', call], { input, env: ambiente })
}

/**
 * One change of time on the shared file reaches all 5,000 links. The batch then repeats rodada 0,
 * and an item in any state but pulado means that work was done anew.
 */
async function reuse(): Promise<void> {
  // As if nobody had read the scans yet.
  utimesSync(scan, new Date(), new Date())
  const items = await run(alike, 0)
  if (items.some(({ estado }) => estado !== 'pulado')) throw new Error('Not all items were reused')
}

const wait = { beside: 'the 100 ms allowed', theirs: () => 100 }

export default [
  {
    name: 'A batch of 300 short analyses',
    ours: runJobs,
    beside: 'xargs -P 2 with the same Rscript commands',
    theirs: runCommands,
    runs: 1,
  },
  { name: 'Longest wait of other requests meanwhile', ours: () => longestWait, ...wait, runs: 1 },
  {
    name: 'A batch of 5,000 scans of 1 MB that were analysed before',
    ours: reuse,
    beside: 'sha256sum',
    // Each line of output has 64 hex digits and a path, which makes over 320,000 characters for
    // 5,000 scans. The limit of 16 MiB leaves ample room.
    theirs: () =>
      execFileSync('xargs', ['-0', 'sha256sum'], { input: alike.scans.join('\0'), maxBuffer: 2 ** 24 }),
    runs: 3,
  },
  {
    name: 'Longest wait of other requests meanwhile',
    ours: () => longestWaitDuring(reuse),
    ...wait,
    runs: 3,
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
