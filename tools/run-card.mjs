// Runs an analysis card without the application, in the way a job would run it:
//
//   node tools/run-card.mjs comparacao-grupos                                  its sample
//   node tools/run-card.mjs comparacao-grupos my.tsv variavel=idade grupo=sexo
import { fileURLToPath } from 'node:url'
import { readCards } from './cards.mjs'
import { importSource } from './import-source.mjs'

const [id, ...rest] = process.argv.slice(2)
const card = readCards(fileURLToPath(new URL('../r-library', import.meta.url))).find((each) => each.id === id)
if (!card) throw new Error(`There is no card "${id}" in r-library/cards.`)
const { readable, runCard, sampleFiles } = await importSource('tools/card-runner.ts')

const files = rest.filter((argument) => !/^[\w.]+=/.test(argument))
const params = Object.fromEntries(
  rest
    .filter((argument) => !files.includes(argument))
    .map((argument) => argument.split(/=(.*)/s).slice(0, 2)),
)
const sample = card.samples[0]
const run = await runCard({
  card,
  files: files.length ? files : sampleFiles(sample),
  params: files.length ? params : { ...sample?.params, ...params },
  onLine: (line) => console.log(readable(line)),
})
console.log(
  `\n${run.results?.status ?? 'no results.json'} after ${run.seconds.toFixed(1)} s, exit code ${run.exitCode}`,
)
for (const { type, title, value, path } of run.results?.artifacts ?? []) {
  console.log(
    `${type.padEnd(7)} ${title}${value === undefined ? '' : `: ${value}`}${path ? `\n        ${path}` : ''}`,
  )
}
process.exitCode = run.exitCode
