// Runs an analysis card without the application, in the way a job would run it:
//
//   node tools/run-card.mjs comparacao-grupos                                  its sample
//   node tools/run-card.mjs comparacao-grupos my.tsv variavel=idade grupo=sexo
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { readCards } from './cards.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))
const library = join(root, 'r-library')

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await main(process.argv.slice(2))

async function main([id, ...rest]) {
  const card = readCards(library).find((each) => each.id === id)
  if (!card) throw new Error(`There is no card "${id}" in r-library/cards.`)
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
}

/** A marker of the job protocol in the words of the console; other lines as they are. */
function readable(line) {
  const [, kind, payload] = /\[\[TV:(\w+)\]\](.*)/.exec(line) ?? []
  if (!kind) return line
  const { level, text, progress, message = '', type, title } = JSON.parse(payload)
  if (kind === 'LOG') return `[${level}] ${text}`
  return kind === 'PROGRESS' ? `${progress}% ${message}` : kind === 'ARTIFACT' ? `+ ${type}: ${title}` : '.'
}

export function sampleFiles(sample) {
  return (sample?.files ?? []).map((file) => join(root, 'examples', file))
}

/**
 * Runs a card, or other code in its place, on files and parameters. Parameters that are texts are taken as the Lab's
 * form takes them. What runs too long is interrupted as a person would interrupt it.
 */
export async function runCard({ card, code, files = [], params = {}, folder, onLine, timeoutMs = 600_000 }) {
  const jobDir = folder ?? mkdtempSync(join(tmpdir(), `card ${card.id} `))
  const script = join(jobDir, 'script.R')
  const input = join(jobDir, 'input.R')
  mkdirSync(join(jobDir, 'out'), { recursive: true })
  writeFileSync(script, code ?? readFileSync(join(library, 'scripts', `${card.id}.R`)))
  const fields = {
    job_id: 'test',
    script_id: card.id,
    job_dir: jobDir,
    output_dir: join(jobDir, 'out'),
    inputs: files.map((file) => resolve(file)),
    params: formValues(card, params),
    lib_dir: join(library, 'lib'),
    user_lib: process.env.R_LIBS_USER ?? '',
    models: {},
    models_errors: {},
    models_dir: process.env.TV_MODELOS_DIR ?? '',
  }
  writeFileSync(input, `.tv_input <- ${literal(fields)}\n`)

  const started = performance.now()
  // Every machine has this locale. Without one of UTF-8, R reads no accents.
  const locale = process.platform === 'darwin' ? 'en_US.UTF-8' : 'C.UTF-8'
  const env = { ...process.env, LC_ALL: locale, TV_LIB_DIR: fields.lib_dir, TV_INPUT: input }
  const child = spawn('Rscript', ['--no-save', '--no-restore', script, input], {
    cwd: jobDir,
    env,
    timeout: timeoutMs,
    killSignal: 'SIGINT',
  })
  const lines = []
  for (const stream of [child.stdout, child.stderr]) {
    createInterface({ input: stream }).on('line', (line) => {
      lines.push(line)
      onLine?.(line)
    })
  }
  const exitCode = await new Promise((done, fail) =>
    child.on('error', fail).on('close', (code) => done(code ?? 1)),
  )
  const seconds = (performance.now() - started) / 1000
  return { folder: jobDir, exitCode, seconds, console: lines.join('\n'), results: resultsOf(jobDir) }
}

function resultsOf(folder) {
  try {
    return JSON.parse(readFileSync(join(folder, 'results.json'), 'utf8'))
  } catch {
    return null
  }
}

/** What the Lab sends for a form: the defaults, and texts turned into the parameter's type. */
function formValues(card, given) {
  const values = card.params.map(({ name, type, default: initial }) => {
    const value = given[name] ?? initial
    if (typeof value !== 'string')
      return [name, value ?? { boolean: false, columns: [], multiselect: [] }[type] ?? '']
    if (type === 'boolean') return [name, value === 'true']
    if (type === 'number' || type === 'integer') return [name, Number(value.replace(',', '.'))]
    if (type === 'columns' || type === 'multiselect')
      return [name, value.split(',').map((item) => item.trim())]
    return [name, value.trim()]
  })
  const numbers = new Set(
    card.params.filter(({ type }) => type === 'number' || type === 'integer').map(({ name }) => name),
  )
  const unknown = Object.keys(given).find((name) => !card.params.some((param) => param.name === name))
  if (unknown) throw new Error(`The card "${card.id}" has no parameter "${unknown}".`)
  return Object.fromEntries(values.filter(([name, value]) => value !== '' || !numbers.has(name)))
}

function literal(value) {
  if (typeof value === 'string') return JSON.stringify(value).replace(/[\u007f-\uffff]/g, escaped)
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  if (typeof value === 'number')
    return Number.isInteger(value) && Math.abs(value) < 2 ** 31 ? `${value}L` : String(value)
  if (Array.isArray(value)) return value.length ? `c(${value.map(literal).join(', ')})` : 'list()'
  return `list(${Object.entries(value)
    .map(([name, member]) => `\`${name}\` = ${literal(member)}`)
    .join(', ')})`
}

function escaped(character) {
  return `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`
}
