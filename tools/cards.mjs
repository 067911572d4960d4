// Reads the analysis cards' text files (r-library/cards/*.txt) and makes from each the header of its R script, its
// entry in the catalogue and its texts in three languages. The form of the text files: r-library/README.md.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const LANGUAGES = ['pt', 'en', 'es']
const PARAM_TYPES = 'string number integer boolean select multiselect column columns'.split(' ')
const SOURCE = ['Fonte', 'Source', 'Fuente']
const LINES = [
  'category',
  'packages',
  'optionalPackages',
  'pythonPackages',
  'optionalPythonPackages',
  'models',
]
const OTHER_LINES = ['tags', 'estimatedTime', 'tempoLimiteMin']

/** The header's own limits; the catalogue's texts have none. */
const MAX = { title: 200, summary: 600, inputs: 160, label: 160, help: 400 }

export function readCards(library) {
  return filesOf(join(library, 'cards'), '.txt').map((id) =>
    parseCard(id, readFileSync(join(library, 'cards', `${id}.txt`), 'utf8')),
  )
}

/** The scripts whose header is not the one that their card's text file gives, with the text they should have. */
export function outdatedScripts(library, cards) {
  const scripts = filesOf(join(library, 'scripts'), '.R')
  const orphan = scripts.find((id) => !cards.some((card) => card.id === id))
  if (orphan) throw new Error(`r-library/scripts/${orphan}.R has no text file r-library/cards/${orphan}.txt`)
  return cards.flatMap((card) => {
    const path = join(library, 'scripts', `${card.id}.R`)
    const code = scripts.includes(card.id) ? readFileSync(path, 'utf8') : null
    const text = withHeader(code, headerOf(card))
    return text === code ? [] : [{ card, path, text }]
  })
}

/** Three texts are always a list in the order Portuguese, English, Spanish. */
export function parseCard(id, text) {
  const card = { id, params: [], references: [], samples: [] }
  for (const block of blocksOf(id, text)) readBlock(card, block)
  for (const key of ['category', 'title', 'summary', 'inputs']) {
    if (!card[key]) throw new Error(`r-library/cards/${id}.txt: "${key}" is missing`)
  }
  return card
}

/** What the application shall read from the card's header; also the card's entry in catalog.json. */
export function catalogEntry(card) {
  const list = (key) => (card[key] ? { [key]: items(card[key]) } : {})
  return {
    id: card.id,
    title: shorten(card.title[0], MAX.title),
    category: card.category,
    summary: shorten(card.summary[0], MAX.summary),
    ...(card.description ? { description: card.description } : {}),
    ...list('packages'),
    ...list('optionalPackages'),
    ...list('pythonPackages'),
    ...list('optionalPythonPackages'),
    ...list('models'),
    inputs: { ...card.inputs, label: shorten(card.inputs.label[0], MAX.inputs) },
    params: card.params.map(({ label, help, options, ...param }) => ({
      ...param,
      label: shorten(label[0], MAX.label),
      help: shorten(help[0], MAX.help),
      ...(options ? { options: options.map((option) => ({ ...option, label: option.label[0] })) } : {}),
    })),
    ...list('tags'),
    ...(card.estimatedTime ? { estimatedTime: card.estimatedTime[0] } : {}),
    ...(card.tempoLimiteMin ? { tempoLimiteMin: Number(card.tempoLimiteMin) } : {}),
    ...(card.references.length ? { references: card.references } : {}),
  }
}

export function headerOf(card) {
  const entry = catalogEntry(card)
  const { kinds, min, max, label } = entry.inputs
  const lines = [
    `id: ${card.id}`,
    ...wrap(`title: ${entry.title}`),
    ...wrap(`summary: ${entry.summary}`),
    ...(card.description ? `description: ${card.description}`.split('\n') : []),
    ...LINES.filter((key) => card[key]).map((key) => `${key}: ${items(card[key]).join(', ')}`),
    ...wrap(`inputs: ${kinds.join(', ')} | ${min} | ${max ?? '*'} | ${label}`),
    ...(entry.params.length ? entry.params.flatMap((param) => wrap(paramLine(param))) : ['params: nenhum']),
    ...OTHER_LINES.filter((key) => entry[key]).map((key) => `${key}: ${[entry[key]].flat().join(', ')}`),
    ...card.references.map((reference) => `references: ${reference}`),
  ]
  return lines.map((line) => `#' ${line}`).join('\n')
}

/** Where the header as the application reads it says something else than the card. */
export function differences(card, header) {
  const { models = [], tags: own = [], ...entry } = catalogEntry(card)
  const tags = [...models, ...own]
  const expected = { ...entry, ...(tags.length ? { tags } : {}) }
  const keys = new Set([...Object.keys(expected), ...Object.keys(header)])
  const said = (value) => JSON.stringify(value, (_, part) => (isPlain(part) ? sorted(part) : part))
  return [...keys].flatMap((key) => {
    if (key !== 'params' || header.params?.length !== expected.params.length) {
      return said(expected[key]) === said(header[key])
        ? []
        : [`${key} reads as ${said(header[key])} instead of ${said(expected[key])}`]
    }
    return expected.params.flatMap((param, i) =>
      said(param) === said(header.params[i])
        ? []
        : [`parameter ${param.name} reads as ${said(header.params[i])} instead of ${said(param)}`],
    )
  })
}

/** The script with its header block replaced; a script that doesn't exist yet begins with the usual frame. */
export function withHeader(code, header) {
  const body =
    code === null
      ? 'source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")\n\nanalysis <- function() {\n}\n\ntv_run(analysis())\n'
      : code.replace(/^(#'.*\n|\s*\n)*/, '')
  return `${header}\n\n${body}`
}

/** Key and texts of every text that the interface shows of a card. */
export function textsOf(card) {
  const key = `catalogo.${card.id}.`
  const texts = {
    [`${key}title`]: card.title,
    [`${key}summary`]: card.summary,
    [`${key}input.label`]: card.inputs.label,
    ...(card.estimatedTime ? { [`${key}tempo`]: card.estimatedTime } : {}),
  }
  for (const param of card.params) {
    const base = `${key}param.${param.name}.`
    texts[`${base}label`] = param.label
    texts[`${base}help`] = param.help
    for (const option of param.options ?? [])
      texts[`${base}opcao.${option.value.toLowerCase()}`] = option.label
  }
  return texts
}

function filesOf(folder, extension) {
  return readdirSync(folder)
    .filter((file) => file.endsWith(extension))
    .map((file) => file.slice(0, -extension.length))
    .sort()
}

/** A block is a line at the margin and the indented lines below it. */
function blocksOf(id, text) {
  const blocks = []
  text.split(/\r?\n/).forEach((line, i) => {
    if (line.startsWith('#')) return
    const fail = (why) => {
      throw new Error(`r-library/cards/${id}.txt:${i + 1}: ${why}`)
    }
    if (/^\s*$/.test(line)) blocks.at(-1)?.lines.push('')
    else if (/^\s/.test(line)) (blocks.at(-1) ?? fail('this line belongs to nothing')).lines.push(line)
    else {
      const [, key, name, value] =
        /^(\w+)(?: (\w[\w.]*))?(?:: *(.*))?$/.exec(line) ?? fail('expected "key: value"')
      blocks.push({ key, name, value: value?.trim() ?? '', lines: [], fail })
    }
  })
  return blocks
}

function readBlock(card, block) {
  const { key, value, fail } = block
  const text = block.lines.map((line) => line.trim())
  if (key === 'title' || key === 'summary') card[key] = translations(block).map((lines) => lines.join(' '))
  else if (key === 'description') card.description = paragraphs(text).join('\n')
  else if (key === 'estimatedTime') card.estimatedTime = inThreeLanguages(value, fail)
  else if (key === 'references') card.references = text.filter(Boolean)
  else if (key === 'inputs') card.inputs = readInputs(block)
  else if (key === 'param') card.params.push(readParam(block))
  else if (key === 'sample') card.samples.push(readSample(block))
  else if ([...LINES, ...OTHER_LINES].includes(key)) card[key] = [value, ...text].filter(Boolean).join(' ')
  else fail(`"${key}" is none of the things a card declares`)
}

/** "table 1..1", "nifti, dicom 1..*" */
function readInputs(block) {
  const [, kinds, min, max] =
    /^(.*?)\s*(\d+)\.\.(\d+|\*)$/.exec(block.value) ?? block.fail('expected "inputs: kinds 1..2"')
  return {
    kinds: items(kinds),
    min: Number(min),
    max: max === '*' ? null : Number(max),
    label: translations(block).map((lines) => lines.join(' ')),
  }
}

/** "param alfa: number 0..1 step 0.01 required = 0.05" */
function readParam(block) {
  const { name, value, fail } = block
  const [, type, range, step, required, written] =
    /^(\w+)(?: (\S*\.\.\S*))?(?: step (\S+))?( required)?(?: = (.*))?$/.exec(value) ??
    fail('expected "param name: type min..max step 1 required = default"')
  if (!name || !PARAM_TYPES.includes(type)) fail(`"${type}" is no type: ${PARAM_TYPES.join(', ')}`)
  const [min, max] = range?.split('..') ?? []

  const blocks = translations(block)
  const source = block.lines.map((line) => /^ {2}source: (.*)/.exec(line)?.[1]).find(Boolean)
  const help = blocks.map(([, ...lines], i) =>
    [...lines, ...(source ? [`${SOURCE[i]}: ${source}.`] : [])].join(' '),
  )
  if (help.some((text) => !text)) fail('each language needs a label and, on the lines below it, a help')
  const options = block.lines.flatMap((line) => {
    const [, option, labels] = /^ {2}- ([^:]+):\s*(.*)/.exec(line) ?? []
    if (!option) return []
    return [
      {
        value: option,
        label: labels.includes(' | ') ? inThreeLanguages(labels, fail) : [labels, labels, labels],
      },
    ]
  })
  const param = { name, label: blocks.map(([label]) => label), type }
  if (options.length) param.options = options
  param.help = help
  if (min) param.min = Number(min)
  if (max) param.max = Number(max)
  if (step) param.step = Number(step)
  if (required) param.required = true
  if (written !== undefined) param.default = readDefault(type, written)
  return param
}

function inThreeLanguages(value, fail) {
  const texts = value.split(' | ').map((text) => text.trim())
  return texts.length === 3 ? texts : fail(`"${value}" must be three texts divided by " | "`)
}

function readDefault(type, text) {
  if (type === 'number' || type === 'integer') return Number(text)
  if (type === 'boolean') return text === 'true'
  return type === 'multiselect' || type === 'columns' ? items(text) : text
}

/** "sample: tabela.tsv, outra.tsv" and below it "name = value" lines. Files lie in examples/. */
function readSample({ name, value, lines, fail }) {
  const params = lines.filter(Boolean).map((line) => {
    const [, param, given] = /^\s*([\w.]+)\s*=\s*(.*)$/.exec(line) ?? fail('expected "parameter = value"')
    return [param, given]
  })
  return { files: items(value), params: Object.fromEntries(params), slow: name === 'slow' }
}

/** The lines under "  pt", "  en" and "  es", each language's first line beginning beside its name. */
function translations({ lines, fail }) {
  const texts = new Map()
  let current = null
  for (const line of lines) {
    const [, language, start] = /^ {2}(pt|en|es):? +(.*)$/.exec(line) ?? []
    if (language) {
      current = [start.trim()]
      texts.set(language, current)
    } else if (/^ {4}/.test(line)) current?.push(line.trim())
    else current = null
  }
  return LANGUAGES.map((language) => texts.get(language) ?? fail(`the text in "${language}" is missing`))
}

function paramLine(param) {
  const { name, label, type, options, min, max, step, required, help } = param
  const extras = [
    options && `options=${options.map((option) => `${option.value}:${option.label}`).join(', ')}`,
    min !== undefined && `min=${min}`,
    max !== undefined && `max=${max}`,
    step !== undefined && `step=${step}`,
    required && 'required=true',
    `help=${help}`,
  ]
  const value = Array.isArray(param.default) ? param.default.join('; ') : (param.default ?? '')
  return `param: ${name} | ${label} | ${type} | ${value} | ${extras.filter(Boolean).join(', ')}`
}

/** Cuts a text at the end of a sentence, else behind a word. */
function shorten(text, max) {
  if (text.length <= max) return text
  const sentence = text.slice(0, max + 1).lastIndexOf('. ')
  if (sentence > max / 3) return text.slice(0, sentence + 1)
  return `${text.slice(0, text.slice(0, max).lastIndexOf(' ')).replace(/[,;:.]$/, '')}…`
}

/** Breaks a directive into lines. None may begin with a word and a colon, which would read as the next directive. */
function wrap(text) {
  const lines = []
  for (const word of text.split(' ')) {
    const last = lines.length - 1
    const joins = last >= 0 && (lines[last].length + word.length < 96 || /^[A-Za-z][\w.-]*:/.test(word))
    if (joins) lines[last] += ` ${word}`
    else lines.push(last < 0 ? word : `  ${word}`)
  }
  return lines
}

function isPlain(value) {
  return value !== null && typeof value === 'object' && !Array.isArray(value)
}

function sorted(object) {
  return Object.fromEntries(Object.entries(object).sort(([a], [b]) => (a < b ? -1 : 1)))
}

function paragraphs(lines) {
  return lines
    .join('\n')
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim().replaceAll('\n', ' '))
    .filter(Boolean)
}

function items(text) {
  return text
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)
}
