import { isRecord, lista } from '../../shared/values'
import { pause, t } from '../app'
import {
  asksForPeople,
  describesVariables,
  identifiesPeople,
  speaksOfKinds,
  speaksOfPeople,
  speaksOfPlaces,
  speaksOfThings,
} from './headings'
import { isPlaceholder } from './placeholders'
import {
  canBeName,
  explainedAmong,
  hasUsualName,
  isOrdinary,
  isUnknown,
  lettersOf,
  mayNameSomebody,
  speaksOfSomebody,
} from './possible-names'
import { readMap } from './pseudonyms'
import {
  isCapitalized,
  isGivenName,
  isHeadingWord,
  isName,
  isUsualName,
  mayBeName,
  readsLikeName,
} from './single-words'

type PatternId =
  | 'canario'
  | 'mapa'
  | 'cpf'
  | 'nome_dicom'
  | 'data_nascimento'
  | 'prontuario'
  | 'identificador_dicom'
  | 'coluna_identificadora'
  /** Not looked at, because the value is too large or too deep. */
  | 'nao_conferido'

/** A place where something seems to tell who a person is. Never holds the whole of it. */
export interface PrivacyFinding {
  padrao: PatternId
  /** Like contexto.tabelas[0].amostra[1]. */
  campo: string
  trecho: string
  /** What the columns are called that tell it. */
  colunas?: string[]
}

interface ForbiddenText {
  valor: string
  padrao: 'canario' | 'mapa'
}

interface Scan {
  findings: PrivacyFinding[]
  /** Values reached so far. */
  counted: number
  forbidden: ForbiddenTexts
}

const MAX_ACHADOS = 12
const MAX_DEPTH = 12
const MAX_VALUES = 200_000
const MIN_CANARIO = 6
const MAX_EXCERPT = 80

/** Thousands of texts that are looked for all at once, without regard to case. */
class ForbiddenTexts {
  private readonly byStart = new Map<string, (ForbiddenText & { place: number })[]>()

  constructor(texts: ForbiddenText[]) {
    for (const [place, { valor, padrao }] of texts.entries()) {
      const lower = valor.toLowerCase()
      const start = lower.slice(0, MIN_CANARIO)
      const alike = this.byStart.get(start) ?? []
      alike.push({ valor: lower, padrao, place })
      this.byStart.set(start, alike)
    }
  }

  /** Where each of them stands first. */
  in(text: string): { padrao: ForbiddenText['padrao']; start: number; end: number }[] {
    const lower = text.toLowerCase()
    const found = new Map<number, { padrao: ForbiddenText['padrao']; start: number; end: number }>()
    for (let start = 0; start + MIN_CANARIO <= lower.length; start++) {
      const candidates = this.byStart.get(lower.slice(start, start + MIN_CANARIO))
      for (const { valor, padrao, place } of candidates ?? []) {
        if (found.has(place) || !lower.startsWith(valor, start)) continue
        found.set(place, { padrao, start, end: start + valor.length })
      }
    }
    return [...found].sort(([a], [b]) => a - b).map(([, one]) => one)
  }
}

/** Texts that must not leave: those that people listed, and the identifiers that have a pseudonym. */
export function literaisProibidos(): ForbiddenTexts {
  const { canarios, estudos } = readMap()
  const origins = Object.values(estudos).flatMap(({ participantes }) =>
    Object.values(participantes).map(({ origem }) => origem),
  )
  // People write this list by hand.
  const texts = lista(canarios).filter((text) => typeof text === 'string')
  const forbidden = [
    ...texts.map((valor) => ({ valor, padrao: 'canario' as const })),
    ...origins.filter((id) => !isPlaceholder(id)).map((valor) => ({ valor, padrao: 'mapa' as const })),
  ]
  return new ForbiddenTexts(forbidden.filter(({ valor }) => valor.length >= MIN_CANARIO))
}

/** What identifies somebody in a value that is about to leave; empty when it may. */
export async function varrerSaida(value: unknown, campo = ''): Promise<PrivacyFinding[]> {
  const scan: Scan = { findings: [], counted: 0, forbidden: literaisProibidos() }
  await varrerValor(value, campo, scan, 0)
  return scan.findings
}

/** Adds what it finds to the scan, up to the limit. What lies too deep or too far on is a finding itself. */
async function varrerValor(value: unknown, campo: string, scan: Scan, nivel: number): Promise<void> {
  if (scan.findings.length >= MAX_ACHADOS) return
  scan.counted++
  if (typeof value !== 'string' && (typeof value !== 'object' || value === null)) return
  await pause.ifDue()
  if (scan.counted > MAX_VALUES || nivel > MAX_DEPTH) {
    scan.findings.push({ padrao: 'nao_conferido', campo, trecho: '…' })
  } else if (typeof value === 'string') {
    addFindings(scan, varrerTexto(value, campo, scan.forbidden))
  } else if (Array.isArray(value)) {
    for (let i = 0; i < value.length && scan.findings.length < MAX_ACHADOS; i++) {
      await varrerValor(value[i], `${campo}[${i}]`, scan, nivel + 1)
    }
  } else {
    for (const [key, member] of Object.entries(value)) {
      if (scan.findings.length >= MAX_ACHADOS) return
      // Names of members leave too, and then the path must not show this one.
      const inKey = varrerTexto(key, '', scan.forbidden)
      const path = [campo, inKey.length ? mascarar(key) : key].filter(Boolean).join('.')
      addFindings(
        scan,
        inKey.map((found) => ({ ...found, campo: path })),
      )
      await varrerValor(member, path, scan, nivel + 1)
    }
  }
}

function addFindings({ findings }: Scan, found: PrivacyFinding[]): void {
  findings.push(...found.slice(0, MAX_ACHADOS - findings.length))
}

const DATE = String.raw`(?:\d{2}[/.-]\d{2}[/.-]\d{4}|\d{4}[/.-]\d{2}[/.-]\d{2}|(?<!\d)\d{8}(?!\d))`
const BIRTH = String.raw`(?:nascimento|nascid|birth\s*date|date\s*of\s*birth|fecha\s*de\s*nacimiento|nacimiento|\bdob\b)`
const RECORD = String.raw`(?:prontu[áa]rio|registro\s+hospitalar|medical\s+record|record\s+number|historia\s+cl[íi]nica|\bmrn\b)`

const PATTERNS: [PatternId, RegExp][] = [
  // Begins at the "^" and looks back from there: from every letter on, a long text takes seconds.
  ['nome_dicom', /\^(?<=((?<![\p{L}\p{N}])\p{Lu}[\p{L}'`-]+\^))\p{Lu}[\p{L}'`-]*/u],
  ['data_nascimento', new RegExp(`${BIRTH}.{0,30}?${DATE}|${DATE}.{0,30}?${BIRTH}`, 'iu')],
  ['prontuario', new RegExp(String.raw`${RECORD}.{0,20}?(?<!\d)\d{4,}`, 'iu')],
  ['identificador_dicom', /patient(?:'?s)?\s*(?:name|id|birth\s*date)\s*[:=]\s*\S|\(0010,\s*00[1-4]0\)/iu],
]

export function varrerTexto(
  texto: unknown,
  campo: string,
  forbidden = literaisProibidos(),
): PrivacyFinding[] {
  if (typeof texto !== 'string' || !texto) return []
  const found: PrivacyFinding[] = []
  const add = (padrao: PatternId, trecho: string) => found.push({ padrao, campo, trecho: mascarar(trecho) })

  for (const { padrao, start, end } of forbidden.in(texto)) add(padrao, texto.slice(start, end))
  const cpf = texto
    .match(/(?<!\d)\d{3}[.\p{Zs}]?\d{3}[.\p{Zs}]?\d{3}[-\p{Zs}]?\d{2}(?!\d)/gu)
    ?.find((candidate) => cpfValido(candidate.replace(/\D/g, '')))
  if (cpf) add('cpf', cpf)
  for (const [padrao, pattern] of PATTERNS) {
    const match = pattern.exec(texto)
    if (match) add(padrao, match[1] ? match[1] + match[0].slice(1) : match[0])
  }
  return found
}

/** Whether eleven digits are a Brazilian taxpayer number: its last two follow from the others. */
function cpfValido(digits: string): boolean {
  if (!/^\d{11}$/.test(digits) || /^(\d)\1*$/.test(digits)) return false
  return [9, 10].every((k) => {
    let sum = 0
    for (let i = 0; i < k; i++) sum += Number(digits[i]) * (k + 1 - i)
    return ((sum * 10) % 11) % 10 === Number(digits[k])
  })
}

/** Enough to find the place again, too little to tell who it is: "Ma••• Si•••". */
function mascarar(trecho: string): string {
  const short = trecho.replace(/\s+/g, ' ').trim().slice(0, MAX_EXCERPT)
  return short.replace(/[\p{L}\p{N}]{2,}/gu, (run) => {
    const letters = [...run]
    return letters.slice(0, 2).join('') + '•'.repeat(Math.min(letters.length - 2, 6))
  })
}

/** Besides what any value is searched for: values of columns that tell who a row is about. */
export async function varrerEnvioDoAssistente(body: unknown): Promise<PrivacyFinding[]> {
  const contexto = isRecord(body) ? body.contexto : null
  const tabelas = isRecord(contexto) ? lista(contexto.tabelas) : []
  return [...(await varrerSaida(body)), ...tabelas.flatMap(findColumns)].slice(0, MAX_ACHADOS)
}

function findColumns(tabela: unknown, i: number): PrivacyFinding[] {
  if (!isRecord(tabela)) return []
  const path = `contexto.tabelas[${i}]`
  const colunas = lista(tabela.colunas).filter(isRecord)
  const names = colunas.map(({ nome }) => nome)
  const suspects = colunas.flatMap(({ nome, tipo, niveis, faixa }, j) => {
    if (typeof nome !== 'string') return []
    // A range is two of the values.
    const values = lista(niveis).length > 0 ? 'niveis' : faixa && 'faixa'
    const tells = asksWho({ nome, tipo, faixa }, names, tabela.linhas) || namePeople(nome, niveis)
    return tells ? [{ j, nome, values }] : []
  })
  const found = suspects
    .filter(({ values }) => values)
    .map(({ j, nome, values }) => columnFinding(`${path}.colunas[${j}].${values}`, [nome]))
  const lines = lista(tabela.amostra).filter((line) => typeof line === 'string')
  const cells = cellsOf(lines)
  const shown = suspects.filter(({ nome, j }) => !isHeldBack(nome, j, cells))
  const inLines = shown.length > 0 ? shown.map(({ nome }) => nome) : columnsOfNames(cells)
  if (lines.length > 0 && inLines.length > 0) found.push(columnFinding(`${path}.amostra`, inLines))
  return found
}

/** Stands in a table's first lines for each cell that stays here. */
export const HELD_BACK = '…'

/** Whether nothing but marks and missing values stands below a heading. Long lines are cut, and then its column's number tells the place. */
function isHeldBack(heading: string, column: number, lines: string[][]): boolean {
  const found = (lines[0] ?? []).flatMap((one, i) => (one === heading ? [i] : []))
  const places = found.length > 0 ? found : [column]
  const isEmpty = (row: string[], i: number) => row[i] === heading || isPlaceholder(row[i] ?? '')
  const isThere = found.length > 0 || lines.some((row) => row[column] === HELD_BACK)
  return isThere && lines.every((row) => places.every((i) => isEmpty(row, i)))
}

function cellsOf(lines: string[]): string[][] {
  const [header = ''] = lines
  const separator = [';', '\t', ','].reduce((most, one) =>
    header.split(one).length > header.split(most).length ? one : most,
  )
  const between = new RegExp(`${separator}(?=(?:[^"]*"[^"]*")*[^"]*$)`)
  return lines.map((line) =>
    line.split(between).map((cell) => cell.trim().replace(/^"|"$/g, '').replaceAll('""', '"')),
  )
}

/** The columns in which a table's first lines name people. */
function columnsOfNames([headings = [], ...rows]: string[][]): string[] {
  const areFound = (heading: string, i: number) =>
    !speaksOfPlaces(heading) && !speaksOfKinds(heading) && areNames(rows.map((row) => row[i] ?? ''))
  return headings.flatMap((heading, i) => (areFound(heading, i) ? heading || String(i + 1) : []))
}

/** Whether names stand below a heading that doesn't ask for them. */
export function namePeople(heading: string, values: unknown): boolean {
  return !speaksOfPlaces(heading) && !speaksOfKinds(heading) && areNames(values, speaksOfPeople(heading))
}

/** Whether a text has other words in small letters than names have, be it "Llamar a María García". */
function isPhrase(text: string): boolean {
  return /(^|\s)(?!(d[aeo]s|del|van|von|der)[\s-])\p{Ll}{3}|\s(a[lo]?|to)\s\p{Lu}/u.test(text)
}

/**
 * Whether some values are names, whatever their column is called: more than a third hold a usual one, as not everybody's is known.
 * Of people also unusual ones are.
 */
function areNames(values: unknown, areOfPeople = false): boolean {
  const texts = lista(values).filter((text) => typeof text === 'string')
  return namesAmong(texts, areOfPeople).length * 3 > texts.length
}

function namesAmong(texts: string[], areOfPeople: boolean): string[] {
  return texts.filter((text) => {
    // Schools, farms and boats are called after saints.
    const rest = text.replace(SAINT, '')
    // "Veio com Ana" and "Não respondeu" aren't written as names, "maria souza" is.
    if (isPhrase(text)) return !/\p{Lu}/u.test(text) && hasUsualName(rest)
    return areOfPeople ? mayNameSomebody(rest) : hasUsualName(rest)
  })
}

/** Whether a column's heading asks who a row is about, and what stands below may tell it. `names` are the table's headings. */
function asksWho(
  { nome, tipo, faixa }: { nome: string; tipo?: unknown; faixa?: unknown },
  names: unknown[],
  linhas: unknown,
): boolean {
  const isOfThings =
    nome === 'name' && BESIDE_THINGS.some((beside) => beside.every((one) => names.includes(one)))
  return identifiesPeople(nome) && !isOfThings && !onlyCounts(tipo, faixa, linhas)
}

/** Days, addresses and long numbers. */
const SOMEBODYS = /(?<![\d.,])\d{5}|@|(?<!\d)\d{1,4}([/.-])\d{1,2}\1\d{2,4}(?!\d)/

/** Different values in which names are looked for. */
const MAX_LOOKED_AT = 500
const REMARKS = /(?<!\p{L})(obs|[ck]om+ent|remar[kq]|bemerk|anmerk|notiz|anota|not[ae]s?(?!\p{L}))/iu
/** A word, and a longer one after it. Looks for the first word only once: from every letter on, long texts take seconds. */
const PHRASE = /^\P{L}*(\p{L}\P{L}+)*\p{L}{2}\S*\s.*?\p{L}{3}/su

/**
 * The cells of a column that had better stay here: all of animals below "nome", codes of patients, schools called after somebody, and
 * remarks. In other columns it is what may tell of somebody, or all where that is more than a third; and where texts have several words
 * also what few rows hold, as people wrote it in their own words and may have named anybody: categories come again. What surely tells of
 * people is found later, and then nothing leaves. `first` are those that stand in the table's first lines, and `people` says of each cell
 * whose it is.
 */
export function cellsThatStay(
  column: { nome: string; tipo?: unknown; faixa?: unknown; niveis?: string[] },
  names: string[],
  linhas: number | null,
  cells: string[],
  first: string[] = [],
  people: unknown[] = [...cells.keys()],
): Set<string> {
  const { nome, tipo, niveis } = column
  const all = new Set(cells)
  const values = [...all].slice(0, MAX_LOOKED_AT)
  const when = (stays: boolean) => (stays ? all : new Set<string>())
  if (asksWho(column, names, linhas)) {
    return when(!areNames(values, true) && !values.some((value) => SOMEBODYS.test(value)))
  }
  if (tipo === 'numero' || tipo === 'logico') return when(false)
  // Below "id|dose|obs" stand whole lines.
  const isLine = (text: string) => text.includes('|')
  if (REMARKS.test(nome) || (isLine(nome) && values.some(isLine))) return all
  // What is said of several people is a category, and no remark.
  const whose = new Map(cells.map((cell, n) => [cell, people[n]]))
  const shared = new Set(cells.filter((cell, n) => people[n] !== whose.get(cell)))
  const remarks = values.filter((value) => !shared.has(value) && isRemark(value))
  // Breeds come again, and who stands below a table once is somebody.
  if (speaksOfKinds(nome)) {
    const isSomebody = (value: string) =>
      !shared.has(value) && (hasUsualName(value) || speaksOfSomebody(value))
    return new Set(values.filter(isSomebody))
  }
  if (speaksOfPlaces(nome)) return new Set([...noPlacesAmong(values), ...remarks])
  // "Control" beside "Avena" is nobody, whatever "Avena" is.
  const ordinary = values.filter((value) => isOrdinary(value) && !speaksOfSomebody(value))
  const areMany = (some: string[]) => some.length * 3 > values.length
  // Among names "Castilla" is one, too.
  const amongNames = (named: string[]) =>
    named.length > ordinary.length ? all : new Set([...all].filter((value) => !ordinary.includes(value)))
  const areOfPeople = speaksOfPeople(nome)
  const areOfThings = speaksOfThings(nome) || describesVariables(nome, names)
  if (areNames(values, areOfPeople)) {
    // Two words may be of any kind, as "Castaño" and "Rubio" are.
    const named = namesAmong(values, areOfPeople)
    const areSure =
      named.length > ordinary.length && (named.length > 2 || named.some((name) => /\s/.test(name)))
    // Names are found by the levels, or by the first lines where there are too many.
    return areSure && !areOfThings && (niveis || areNames(first)) ? new Set() : amongNames(named)
  }
  // "Hope" beside "Callum" is somebody.
  const isNoWord = areOfThings ? hasUsualName : isUnknown
  if (values.some(isNoWord) && values.every((value) => mayNameSomebody(value) || canBeName(value))) return all
  // "Baker" beside "Frost", but neither "Day 0" nor "Green" beside "Red" or below "colour".
  const explained = explainedAmong([nome, ...values])
  const isExplained = (value: string) => /[\d_]/.test(value) || explained.includes(value)
  const areNamed = asksForPeople(nome)
  const namesakes = values.filter(
    (value) =>
      /^\p{Lu}(\p{Ll}|\p{Lu}{3})/u.test(value) && canBeName(value) && (areNamed || !isExplained(value)),
  )
  // "Mason" beside "A" and "B", or beside "Trethewey".
  const isStrange = (value: string) => isUnknown(value) && lettersOf(value).every(readsLikeName)
  const areAlone = values.every(
    (value) => namesakes.includes(value) || !/\p{L}{3}/u.test(value) || isStrange(value),
  )
  const telling = values.filter(
    (value) =>
      speaksOfSomebody(value.replace(SAINT, '')) ||
      hasUsualName(value.replace(SAINT, '')) ||
      isCalledAfterSomebody(value) ||
      (areOfPeople && value.length > 1 && isUnknown(value)) ||
      ((areNamed || areAlone) && namesakes.includes(value)),
  )
  const codes = values.filter(isMadeOfNames)
  if (areMany(codes) && codes.length > ordinary.length) return all
  if (areMany(telling) || (areOfPeople && telling.length > 0)) return amongNames(telling)
  if (areOfThings) return new Set([...telling, ...remarks])
  const areInOwnWords = values.some((value) => PHRASE.test(value))
  const rare = rareTexts(cells, shared).filter((value) => areInOwnWords || namesakes.includes(value))
  return new Set([...telling, ...remarks, ...rare].filter((value) => !ordinary.includes(value)))
}

/** What below "local" is somebody's. Towns are called after people, too: "Vitória", "São José dos Campos", "João Pessoa". */
function noPlacesAmong(values: string[]): string[] {
  // "Rua Direita, 5" and "12 Main Street", but not "Distrito 12".
  const areAddresses = values.some((value) => /^\d{1,4} \p{L}+ \p{L}|\p{L} \p{L}+,? \d{1,5}$/u.test(value))
  // "Rui Lima", "R. Lima" and "Rui L.".
  const people = values.filter((value) => {
    const [given = '', ...family] = lettersOf(value)
    const last = family.at(-1) ?? ''
    return (
      (given.length === 1 || isGivenName(given)) && (isName(last) || (last !== '' && value.endsWith('.')))
    )
  })
  // Some towns are called "Charlotte" and "Vitória", but hardly all.
  const named = values.filter((value) => isGivenName(value) && hasUsualName(value))
  const areNamed = values.length > 2 && named.length * 5 > values.length * 4
  if (areAddresses || areNamed || (people.length > 1 && people.length * 3 > values.length)) return values
  const isSmall = (value: string) => /^\p{Ll}/u.test(value)
  // "Estado" is "status", too, and then "Rui Lima" and "hija (Rosa) respondió" stand beside "pendiente".
  const areMixed = values.some((value) => isSmall(value) && isOrdinary(value))
  const isNamed = (word: string, i: number) => isGivenName(word) && (isUsualName(word) || i > 0)
  const isSomebody = (value: string) =>
    people.includes(value) || lettersOf(value.replace(SAINT, '')).some(isNamed)
  return values.filter((value) => {
    // A site may also be somebody's page.
    if (/(?<!\p{L})(dr|prof)a?[. ]|:\/\//iu.test(value) || saysOfSomebody(value)) return true
    return (areMixed && isSomebody(value)) || ((isSmall(value) || isPhrase(value)) && speaksOfSomebody(value))
  })
}

/** Whether a login or a file is called after somebody: "lcastro" and "joaosouza.edf". */
function isCalledAfterSomebody(text: string): boolean {
  if (/^\p{Ll}{7,}$/u.test(text)) return mayBeName(text) && hasUsualName(text.slice(1))
  return /\.\p{L}\w{1,3}$/u.test(text) && isMadeOfNames(text) && lettersOf(text).some(mayBeName)
}

/** Whether a code joins two names, or a name and an initial: "sub-anasouza", "LIMAP" and "jwilson2". Few words happen to. */
function isMadeOfNames(text: string): boolean {
  const isPart = (part: string) => part.length === 1 || (part.length > 2 && isName(part))
  const areNames = (start: string, end: string) =>
    isPart(start) && isPart(end) && (start.length === 1 || end.length === 1 || [start, end].some(isGivenName))
  const words = /\s|^\p{Lu}\p{Ll}+$/u.test(text) ? [] : lettersOf(text)
  return words.some(
    (word) =>
      word.length > 3 &&
      !isHeadingWord(word) &&
      // "Stones" is "stone" in the plural.
      ![word, word.replace(/s$/, '')].some(isName) &&
      [...word].some((_, i) => areNames(word.slice(0, i), word.slice(i))),
  )
}

/** Who gave a town their name is nobody's. */
const SAINT = /(?<!\p{L})(s[ãa]o|san|sant[ao]) \p{L}+/giu

/** What people write in remarks, and no town is called by. */
const SAYS = /(?<!\p{L})(n[ãa]o|no|com|con|sin|sem|que|en|em)(?!\p{L})/iu

/** "Marina no vino" and "reprogramado con Blanca". */
function saysOfSomebody(text: string): boolean {
  const isOne = (word: string, i: number) =>
    isGivenName(word) && (i === 0 || hasUsualName(word) || /^\p{Lu}/u.test(word))
  return SAYS.test(text) && lettersOf(text).some(isOne)
}

/** Whether a text seems to name somebody among other words: "veio com a esposa Charan". */
function isRemark(text: string): boolean {
  const [, ...words] = lettersOf(text.replace(SAINT, ''))
  const isNamed = (word: string) =>
    isCapitalized(word) ? !isHeadingWord(word) : isGivenName(word) && hasUsualName(word)
  return saysOfSomebody(text) || (isPhrase(text) && words.some(isNamed))
}

/** A person's remark may stand in the rows of each visit, and be written twice. */
function rareTexts(cells: string[], shared: Set<string>): string[] {
  const counts = new Map<string, number>()
  for (const cell of cells) counts.set(cell, (counts.get(cell) ?? 0) + 1)
  const mayName = (words: string[]) => words.length > 2 && words.some(isName)
  return [...counts.keys()].filter((text) => {
    const isRare = !shared.has(text) || (counts.get(text) === 2 && mayName(lettersOf(text)))
    return isRare && /\p{L}/u.test(text)
  })
}

/** What stands beside "name" in the tables in which BIDS lists regions, channels and electrodes. */
const BESIDE_THINGS = [['index'], ['type', 'units'], ['x', 'y', 'z']]

/** Whether a column numbers the rows or their people from one on, as REDCap's "record_id" does. */
function onlyCounts(tipo: unknown, faixa: unknown, linhas: unknown): boolean {
  if (tipo !== 'numero' || !isRecord(faixa) || typeof linhas !== 'number') return false
  const { min, max } = faixa as { min: number; max: number }
  // Some of them may be gone.
  return (min === 0 || min === 1) && max <= 1.5 * linhas + 1
}

function columnFinding(campo: string, colunas: string[]): PrivacyFinding {
  const trecho = colunas.map(mascarar).join(', ').slice(0, MAX_EXCERPT)
  return { padrao: 'coluna_identificadora', campo, trecho, colunas }
}

export function descreverAchados(findings: PrivacyFinding[]): string {
  const told = findings.map(({ padrao, campo, trecho }) =>
    t('privacidade.egresso.achado', {
      campo: campo || '—',
      padrao: t(`privacidade.padrao.${padrao}`),
      trecho,
    }),
  )
  // A column is found by its levels, and again in the first lines.
  return [...new Set(told)].join(' · ')
}
