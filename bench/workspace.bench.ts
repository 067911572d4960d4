/*
 * Times the listing of a large folder against find, and the reading of a large table against
 * pandas. The folder, the project and the table are made while the module loads, outside the
 * measured functions. Each measured function of ours also checks its count, so an incomplete
 * result throws instead of passing as a fast one.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createFakeHost } from '../host/fake'
import { useHost } from '../main/app'
import { createProject, listFiles, readTable } from '../main/workspace'
import type { Benchmark } from './frame'

const FILES = 50_000
const ROWS = 350_000

const folder = mkdtempSync(join(tmpdir(), 'bench-workspace-'))
useHost(createFakeHost())

const many = join(folder, 'many')
mkdirSync(many)
for (let i = 0; i < FILES; i++) writeFileSync(join(many, `sub-${i}_T1w.nii`), '')
const project = await createProject({ name: 'many', rootPath: many })

const table = join(folder, 'table.csv')
const header = ['participant_id', ...Array.from({ length: 12 }, (_, i) => `v${i}`)].join()
/**
 * Every row repeats these twelve values: 134 characters with their commas. With "sub-349999," and
 * the line break that makes 146 bytes, so 350,000 rows come to about 51 MB.
 */
const values = Array.from({ length: 12 }, (_, i) => (Math.sin(i) * 1e3).toFixed(6)).join()
writeFileSync(
  table,
  `${header}\n${Array.from({ length: ROWS }, (_, i) => `sub-${i},${values}`).join('\n')}\n`,
)

async function expectRows(limit: number): Promise<void> {
  const read = await readTable(table, limit)
  // totalRows must count the whole table even when the limit is 2,000.
  if (!read.ok || read.data.totalRows !== ROWS) throw new Error('The table was not read whole')
}

/** Reads the table with pandas; the milliseconds without Python's own start. */
function pandas(): number {
  const script = `import pandas,sys,time
t=time.time();pandas.read_csv(sys.argv[1]);print((time.time()-t)*1000)`
  return Number(execFileSync('/usr/bin/python3', ['-c', script, table], { encoding: 'utf8' }))
}

export default [
  {
    name: '50,000 files listed and classified',
    runs: 3,
    ours: async () => {
      // A project that could not be created stands in for the listing, and the next line throws
      // for it.
      const listed = project.ok ? await listFiles(project.data.id) : project
      if (!listed.ok || listed.data.length !== FILES) throw new Error('Files are missing')
    },
    beside: 'find -printf',
    // The 50,000 lines outgrow the 1 MB that execFileSync accepts by default.
    theirs: () => execFileSync('find', [many, '-printf', '%s %T@ %p\n'], { maxBuffer: 1e8 }),
  },
  {
    name: '50 MB table, its first 2,000 rows shown',
    runs: 3,
    ours: () => expectRows(2000),
    beside: 'pandas, whole table',
    theirs: pandas,
  },
  {
    name: '50 MB table, every row',
    runs: 3,
    ours: () => expectRows(500_000),
    beside: 'pandas, whole table',
    theirs: pandas,
    end: () => rmSync(folder, { recursive: true, force: true }),
  },
] satisfies Benchmark[]
