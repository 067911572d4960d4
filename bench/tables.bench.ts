/*
 * Compares a card that contrasts two groups with a plain t-test and box plot in R, on tables with
 * awkward further columns. The tables are written while the module loads, one CSV for each entry
 * of TABLES, and both sides read the same file. All of them share one folder, which goes with the
 * last benchmark.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runCard } from '../tools/card-runner'
import { readCards } from '../tools/cards.mjs'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'bench-tables-'))
const card = readCards('r-library').find(({ id }) => id === 'comparacao-grupos')!

/** What tables hold beside a group and an age, and how many times as long as plain R a card may take with them. */
const TABLES = [
  {
    name: '500 people with a posology',
    allowed: 6.7,
    people: 500,
    columns: `dose = paste(sample(1:3, 500, TRUE), "comprimido de carbamazepina", sample(c(100, 250), 500, TRUE),
      "mg de manhã,", 1:500, "gotas de valproato de sódio à noite")`,
  },
  {
    name: '60 columns of dates',
    allowed: 6.3,
    people: 100,
    columns: 'matrix(format(as.Date("2020-01-01") + sample(1000, 6000, TRUE)), 100)',
  },
]

/**
 * The program goes in through stdin and its output is dropped; if R exits with an error,
 * execFileSync throws.
 */
const inR = (code: string) =>
  execFileSync('Rscript', ['-'], { input: code, stdio: ['pipe', 'ignore', 'ignore'] })

export default TABLES.map(({ name, allowed, people, columns }, at) => {
  const table = join(folder, `${at}.csv`)
  // R repeats the two groups down the rows, 250 of each for 500 people, so `people` has to be
  // even.
  inR(`set.seed(1)
    d <- data.frame(id = 1:${people}, grupo = c("a", "b"), idade = sample(20:90, ${people}, TRUE), ${columns})
    write.csv(d, "${table}", row.names = FALSE)`)
  return {
    name: `Groups compared in a table: ${name}`,
    ours: async () => {
      const params = { variavel: 'idade', grupo: 'grupo' }
      const { seconds, exitCode, console, folder: job } = await runCard({ card, files: [table], params })
      // A card that failed early would otherwise pass for a fast one.
      if (exitCode !== 0) throw new Error(console)
      rmSync(job, { recursive: true })
      return 1000 * seconds
    },
    beside: `plain R; ${allowed} times as long is allowed`,
    theirs: () =>
      inR(`d <- read.csv("${table}"); t.test(idade ~ grupo, d)
      png("${table}.png", type = "cairo"); boxplot(idade ~ grupo, d); dev.off()`),
    runs: 3,
    end: () => {
      // An earlier end must leave the folder, because the next table still lies in it.
      if (at === TABLES.length - 1) rmSync(folder, { recursive: true })
    },
  } satisfies Benchmark
})
