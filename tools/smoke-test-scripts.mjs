// Tries every analysis card on its sample, as the compatibility check of the packages screen does:
//
//   node tools/smoke-test-scripts.mjs [--quick] [card …]
//
// The application reads these lines: the header with the number of cards, one line per card with its marker
// (✓ passed; · not tried, for want of a sample or of what is named; ◐ an R package is missing; ✗ failed), and the
// reasons below "Falhas:". To see all that a
// card says and writes, run it alone with tools/run-card.mjs.
import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { catalogEntry, readCards } from './cards.mjs'
import { importSource } from './import-source.mjs'

const { runCard, sampleFiles } = await importSource('tools/card-runner.ts')
const quick = process.argv.includes('--quick')
const wanted = process.argv.slice(2).filter((argument) => !argument.startsWith('--'))
const cards = readCards(join(fileURLToPath(new URL('..', import.meta.url)), 'r-library')).filter(
  (card) => wanted.length === 0 || wanted.includes(card.id),
)
const installed = installedPackages()
const pythonPackages = installedPythonPackages()
const failures = []

console.log(`Testando ${cards.length} scripts`)
const waiting = [...cards]
const workers = Math.max(1, Math.floor(availableParallelism() / 2))
await Promise.all(
  Array.from({ length: workers }, async () => {
    for (let card = waiting.shift(); card; card = waiting.shift()) {
      const { marker, detail } = await tryCard(card)
      console.log(`  ${card.id} ${marker} ${detail}`.trimEnd())
      if (marker === '✗') failures.push(`  ${card.id}: ${detail}`)
    }
  }),
)
if (failures.length) console.log(`\nFalhas:\n${failures.join('\n')}`)
process.exitCode = failures.length ? 1 : 0

async function tryCard(card) {
  const { packages = [], pythonPackages: modules = [] } = catalogEntry(card)
  const missing = packages.filter((name) => !installed.has(name))
  if (missing.length) return { marker: '◐', detail: missing.join(', ') }
  if (modules.length && !pythonPackages) return { marker: '·', detail: 'Python' }
  const absent = modules.filter((name) => !pythonPackages.has(plainName(name)))
  if (absent.length) return { marker: '·', detail: `Python: ${absent.join(', ')}` }
  const samples = card.samples.filter((sample) => !(quick && sample.slow))
  if (samples.length === 0) return { marker: '·', detail: card.samples.length ? 'amostra demorada' : '' }
  let seconds = 0
  for (const sample of samples) {
    const run = await runCard({ card, files: sampleFiles(sample), params: sample.params })
    seconds += run.seconds
    rmSync(run.folder, { recursive: true, force: true })
    const problem = problemOf(run)
    if (problem) return { marker: '✗', detail: problem.replace(/\s+/g, ' ') }
  }
  return { marker: '✓', detail: `${seconds.toFixed(1)} s` }
}

function problemOf({ exitCode, results, console: output }) {
  if (results?.error) return results.error
  if (exitCode !== 0 || !results) return output.trim().split('\n').at(-1) || `código ${exitCode}`
  return results.artifacts.length ? null : 'terminou sem nenhum resultado'
}

function installedPackages() {
  const names = execFileSync('Rscript', ['-e', 'cat(.packages(all.available = TRUE), sep = "\\n")'], {
    encoding: 'utf8',
  })
  return new Set(names.split('\n'))
}

/** Those of the Python that a card would use; null without one. */
function installedPythonPackages() {
  const program =
    'from importlib import metadata\nfor d in metadata.distributions(): print(d.metadata["Name"])'
  try {
    const names = execFileSync(process.env.TV_PYTHON, ['-c', program], { encoding: 'utf8' })
    return new Set(names.split(/\r?\n/).map(plainName))
  } catch {
    return null
  }
}

/** Python's packages are the same however their names' dashes and letters are written. */
function plainName(name) {
  return name.toLowerCase().replace(/[-_.]+/g, '-')
}
