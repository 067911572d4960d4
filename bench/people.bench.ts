/*
 * Times two statistics cards on large tables. R writes five CSV files once as the module loads;
 * four go through the group comparison, each beside a plain t-test, and the fifth through the
 * score validation, beside a fixed limit. Every card runs through `run`, which clears away the
 * card's folder after a success.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runCard } from '../tools/card-runner'
import { readCards } from '../tools/cards.mjs'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'people-bench-'))
/**
 * The code goes in by standard input, so its length and quotes are no matter for the command line.
 * Each call is a new R process and has to enter the folder again.
 */
const inR = (code: string) => execFileSync('Rscript', ['-'], { input: `setwd("${folder}")\n${code}` })

/** Whose rows they are takes looks at all columns: many rows, many columns, people who come back, and nobody's name. */
inR(`set.seed(1)
save <- function(data, name) write.csv(data, paste0(name, ".csv"), row.names = FALSE, quote = FALSE)
n <- 50000
of <- function(rows) data.frame(
  grupo = c("caso", "controle"), sexo = sample(c("F", "M"), n, TRUE), idade = sample(20:80, n, TRUE),
  peso = round(rnorm(n, 70, 9), 1), glicose = sample(70:200, n, TRUE), pressao = sample(90:180, n, TRUE)
)[rows, ]
save(data.frame(paciente = sample(1e6, n), of(1:n)), "rows")
save(data.frame(codigo = rep(sample(1e6, n / 5), each = 5), visita = 1:5, of(rep(1:(n / 5), each = 5))), "visits")
save(of(1:n), "nameless")
save(data.frame(id = 1:300, grupo = c("caso", "controle"), peso = rnorm(300, 70, 9), matrix(sample(7, 6e5, TRUE), 300)), "columns")
score <- plogis(rnorm(20000))
save(data.frame(exame = 1:20000, caso = c("não", "sim")[1 + (runif(20000) < score)], escore = round(score, 4)), "scores")`)

async function run(id: string, table: string, params: object): Promise<number> {
  const card = readCards('r-library').find((each) => each.id === id)!
  const done = await runCard({ card, files: [join(folder, `${table}.csv`)], params: { ...params } })
  // A card that failed early would look fast, so it throws with what the card printed.
  if (done.exitCode !== 0) throw new Error(done.console)
  rmSync(done.folder, { recursive: true })
  return 1000 * done.seconds
}

/**
 * The keys are the names of the CSV files, the values only appear in the titles.
 */
const tables = {
  rows: '50,000 people',
  visits: '10,000 people with five rows',
  nameless: '50,000 nameless rows',
  columns: '2,000 columns',
}
const benchmarks: Benchmark[] = [
  ...Object.entries(tables).map(([table, what]) => ({
    name: `The card "comparacao-grupos" on ${what}`,
    // All four tables have `peso` and `grupo`, so the same parameters fit each.
    ours: () => run('comparacao-grupos', table, { variavel: 'peso', grupo: 'grupo' }),
    beside: 'plain R, the table and the test alone',
    // The clock includes starting R and reading the table.
    theirs: () => {
      const start = performance.now()
      inR(`print(t.test(peso ~ grupo, read.csv("${table}.csv")))`)
      return performance.now() - start
    },
    runs: 3,
  })),
  {
    name: 'The card "validar-modelo-escore" on 20,000 rows',
    ours: () =>
      run('validar-modelo-escore', 'scores', {
        coluna_referencia: 'caso',
        coluna_predicao: 'escore',
        modelo: 'm',
      }),
    beside: 'the minute allowed',
    theirs: () => 60_000,
    runs: 1,
    // All entries read their tables from this folder, so it goes with the last one.
    end: () => rmSync(folder, { recursive: true }),
  },
]
export default benchmarks
