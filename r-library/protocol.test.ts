import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readMarkedLine } from '../main/r/protocol'
import { runCard } from '../tools/card-runner'
import { parseCard } from '../tools/cards.mjs'

const card = parseCard(
  'prova',
  `category: relatorio
title
  pt Prova
  en Trial
  es Prueba
summary
  pt Prova
  en Trial
  es Prueba
inputs: table 0..1
  pt Tabela
  en Table
  es Tabla`,
)

function run(code: string) {
  const start = 'source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")\n'
  return runCard({ card, code: start + code })
}

/** R code after which a file of the run lies on a disk that takes nothing. */
const fullDisk = (file: string) => `file.symlink("/dev/full", file.path(tv_input("job_dir"), "${file}"))\n`

test.concurrent('outputs are announced at once and kept in results.json', async () => {
  const { results, console, exitCode } = await run(`tv_run({
    tv_progress(30, "Lendo a ação")
    tv_metric("Média", 1 / 0, "mm³")
    tv_metric("Correlação", 0.25)
    tv_plot("Curva", plot(1:3))
    tv_table("Tabela", data.frame(linha = 1:600, \`nome, ou não\` = "ç", check.names = FALSE))
    tv_warn("Cuidado — isto é um aviso.")
  })`)
  expect(exitCode).toBe(0)
  const markers = console.split('\n').filter((line) => line.includes('[[TV:'))
  expect(markers.join('')).toMatch(/^[ -~]*$/)
  const told = markers.map((line) => readMarkedLine(line)?.marker)
  expect(told[0]).toEqual({ kind: 'PROGRESS', percent: 30, message: 'Lendo a ação' })
  expect(told.slice(-2)).toMatchObject([{ kind: 'ARTIFACT', artifact: results!.artifacts.at(-1) }, { kind: 'DONE' }])
  expect(results).toMatchObject({ status: 'succeeded', metrics: { 'Média (mm³)': null, Correlação: 0.25 } })

  const [, , plot, table, warnings] = results!.artifacts
  expect(readFileSync(plot!.path!).subarray(1, 4).toString()).toBe('PNG')
  expect(table!.table).toMatchObject({ columns: ['linha', 'nome, ou não'], totalRows: 600 })
  expect(table!.table!.rows).toHaveLength(500)
  expect(readFileSync(table!.path!, 'utf8').split('\n')).toHaveLength(602)
  expect(warnings!.content).toContain('Cuidado — isto é um aviso.')
})

test.concurrent('a plot takes its height from its rows, and past the limit shows the most telling ones', async () => {
  const { results } = await run(`tv_run(for (n in c(1, 1000)) {
    tv_plot_rows("Linhas", rev(seq_len(n)), "as maiores", function(i) tv_draw_intervals(paste("linha", i), i, xlab = "x"))
  })`)
  const [one, many] = results!.artifacts
  const heights = [one, many].map((plot) => readFileSync(plot!.path!).readUInt32BE(20))
  expect(heights[0]).toBeGreaterThan(300)
  expect(heights[1]).toBeLessThan(2400)
  expect([one!.description, many!.description]).toEqual([
    undefined,
    'Mostra 67 de 1000: as maiores. O resto está na tabela.',
  ])
})

test.concurrent.each([
  ['tv_run({ tv_metric("n", 1); tv_fail("Falta a coluna ", "x.") })', 'Falta a coluna x.'],
  ['tv_run({ tv_metric("n", 1); f <- function() stop("não abre"); f() })', /inesperado: não abre\. Confira/],
  ['tv_init()\ntv_metric("n", 1)\ntv_fail("Sem tv_run.")', 'Sem tv_run.'],
  ['tv_init()\ntv_metric("n", 1)\nstop("sem tv_run")', /sem tv_run/],
  [`${fullDisk('out/x.csv.part')}tv_run({ tv_metric("n", 1); tv_table("T", iris, file = "x.csv") })`, /gravar “x\.csv”/],
  [`${fullDisk('out/x.png')}tv_run({ tv_metric("n", 1); tv_plot("P", plot(1), file = "x.png") })`, /gravar “x\.png”/],
  [`${fullDisk('results.json.part')}tv_run(tv_metric("n", 1))`, /gravar “results\.json”/],
])('a failure ends in results.json too: %s', async (code, sentence) => {
  const { results, exitCode, console } = await run(code)
  expect(exitCode).toBe(1)
  expect(console.match(/Falta a coluna|abre|sem tv_run|consegui gravar/gi)).toHaveLength(1)
  expect(results).toMatchObject({ status: 'failed', metrics: { n: 1 }, error: expect.stringMatching(sentence) })
})

test.concurrent('code typed by a person leaves its outputs in its folder', async () => {
  const { console, folder } = await run('Sys.setenv(TV_INPUT = "")\ntv_plot("Curva", plot(1:3))\ntv_metric("n", 1)')
  expect(readdirSync(join(folder, 'out'))).toContain('curva.png')
  expect(console).toContain('"title":"n"')
})

test.concurrent('an interrupted run ends and leaves no unfinished file', async () => {
  const { exitCode, folder } = await run(`tv_run(tv_plot("x", {
    plot(1:3)
    tools::pskill(Sys.getpid(), tools::SIGINT)
    repeat sort(runif(1e5))
  }))`)
  expect(exitCode).not.toBe(0)
  expect(readdirSync(join(folder, 'out'))).toEqual([])
})

test.concurrent("a model's only weight file is found among its terms and its record, once all has come", async () => {
  const { results } = await run(`tv_run({
    Sys.setenv(TV_MODELOS_DIR = tempdir())
    for (id in c("um", "meio")) dir.create(file.path(tempdir(), id))
    file.create(file.path(tempdir(), "um", c("LICENCA.txt", "model.safetensors", "procedencia.json")))
    file.create(file.path(tempdir(), "meio", c("a.safetensors", "b.safetensors.part")))
    tv_metric("Peso", basename(tv_modelo_arquivo("um")))
    tv_metric("Incompleto", tryCatch(tv_modelo("meio"), error = function(e) "ausente"))
  })`)
  expect(results).toMatchObject({ metrics: { Peso: 'model.safetensors', Incompleto: 'ausente' } })
})
