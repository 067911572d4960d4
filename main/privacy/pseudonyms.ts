import { createHmac, randomBytes } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { createStore, diskReason, log, Refusal, t } from '../app'
import { combined, disguise, isSamePerson, type Person } from './people'

/** A person of a study, under the name that the study uses in public. */
export interface PseudonymLink {
  /** As the source files name the person. */
  origem: string
  pseudonimo: string
  /** How far this person's dates move, always into the past. */
  deslocamentoDias: number
  criadoEm: string
  sessoes: string[]
  /** Disguised with the study's secret; older links have none. */
  person?: Person
}

interface StudyEntry {
  /** Hexadecimal. Whoever knows it and a person's identifier can tell the pseudonym. */
  semente: string
  participantes: Record<string, PseudonymLink>
}

interface DeidMap {
  versao: number
  estudos: Record<string, StudyEntry>
  /** Texts that must never leave this machine. */
  canarios: string[]
}

/** Digits and consonants that can't be taken for one another, nor make words. */
const ALFABETO = '3456789BCDFGHJKMNPQRTVWXY'
const SYMBOLS = 8
const DESLOCAMENTO_MIN = 1
const DESLOCAMENTO_MAX = 3650
const SEED_BYTES = 32
const SEED = /^[0-9a-f]{32,}$/i

const store = createStore<DeidMap>(
  'desidentificacao.json',
  { versao: 1, estudos: {}, canarios: [] },
  { irreplaceable: true },
)

/** Throws when the map can't be read: others would be made up in its place. */
export function readMap(): DeidMap {
  try {
    return store.get()
  } catch {
    // What was thrown may quote the file.
    throw new Refusal('MAPA_ILEGIVEL', t('privacidade.mapa.ilegivel', { arquivo: store.path }))
  }
}

/**
 * The person's pseudonym in a study, the same at every call. A new one is given only when it is on the disk. Throws
 * when that, or reading what is there, fails. `whose` tells people apart whom two hospitals gave one number.
 */
export function pseudonimoDe(studyId: string, sourceId: string, session = '', whose?: Person): PseudonymLink {
  const study = studyId.trim()
  const id = sourceId.trim()
  const sessao = session.trim()
  if (!study) throw new Error('[privacidade] pseudonimoDe exige um identificador de estudo.')
  if (!id) throw new Error('[privacidade] pseudonimoDe exige o identificador do participante.')

  const { semente, participantes } = estudoNoMapa(study)
  const person = whose && disguise(whose, semente)
  const origem = originOf(id, participantes, person)
  const chave = origem.toLowerCase()
  const known = Object.hasOwn(participantes, chave) ? participantes[chave]! : null
  if (known) {
    const sessoes = !sessao || known.sessoes.includes(sessao) ? known.sessoes : [...known.sessoes, sessao]
    const told = person && known.person ? combined(known.person, person) : (known.person ?? person)
    const link = { ...known, sessoes, ...(told && { person: told }) }
    if (isDeepStrictEqual(link, known)) return known
    gravarParticipante(study, chave, link)
    return link
  }
  const link = {
    origem,
    pseudonimo: `LMC-${simbolos(semente, `pseudonimo:${chave}`, SYMBOLS)}`,
    deslocamentoDias: deslocamentoDerivado(semente, chave),
    criadoEm: new Date().toISOString(),
    sessoes: sessao ? [sessao] : [],
    ...(person && { person }),
  }
  gravarParticipante(study, chave, link)
  log.info(`[privacidade] Participante novo no estudo "${study}": pseudônimo ${link.pseudonimo}.`)
  return link
}

/** Tells apart people who bear one id: "001" and "001 (2)". */
export function numberedId(id: string, n: number): string {
  return n === 1 ? id : `${id} (${n})`
}

/** The id, or the one with a number behind it when the id is somebody else's. */
function originOf(id: string, participantes: Record<string, PseudonymLink>, person?: Person): string {
  const linkOf = (n: number) => {
    const chave = numberedId(id, n).toLowerCase()
    return Object.hasOwn(participantes, chave) ? participantes[chave] : undefined
  }
  let firstFree = 0
  for (let n = 1; ; n++) {
    const link = linkOf(n)
    if (person && link?.person && isSamePerson(link.person, person)) return numberedId(id, n)
    // A link that nobody was told of belongs to the first who asks.
    if (!link?.person) firstFree ||= n
    if (!link || !person) return numberedId(id, firstFree || 1)
  }
}

/** The study's secret; null for one that has none, unless it is to be made. */
export function studySeed(study: string, missing?: 'criar'): string | null {
  if (missing) return estudoNoMapa(study).semente
  const known = studyInMap(study)
  return known && SEED.test(known.semente) ? known.semente : null
}

function studyInMap(study: string): StudyEntry | null {
  const { estudos } = readMap()
  return Object.hasOwn(estudos, study) ? estudos[study]! : null
}

/** The study with its seed, which is made at the first use. */
function estudoNoMapa(study: string): StudyEntry {
  const known = studyInMap(study)
  if (known && SEED.test(known.semente)) return known
  const entry = {
    semente: randomBytes(SEED_BYTES).toString('hex'),
    participantes: known?.participantes ?? {},
  }
  writeStudy(study, entry)
  log.info(`[privacidade] Semente criada para o estudo "${study}".`)
  return entry
}

function gravarParticipante(study: string, chave: string, link: PseudonymLink): void {
  const { estudos } = readMap()
  if (!Object.hasOwn(estudos, study)) return
  const { semente, participantes } = estudos[study]!
  writeStudy(study, { semente, participantes: { ...participantes, [chave]: link } })
}

function writeStudy(study: string, entry: StudyEntry): void {
  const map = readMap()
  const error = store.trySet({ ...map, estudos: { ...map.estudos, [study]: entry } })
  if (!error) return
  const values = { arquivo: store.path, detalhe: diskReason(error) }
  throw new Refusal('MAPA_NAO_GRAVADO', t('privacidade.mapa.nao_gravado', values))
}

/** At most 32 of them, which only the seed can tell from chance. */
function simbolos(semente: string, text: string, count: number): string {
  return [...hmac(semente, text).subarray(0, count)].map((byte) => ALFABETO[byte % ALFABETO.length]).join('')
}

function deslocamentoDerivado(semente: string, chave: string): number {
  const number = hmac(semente, `deslocamento:${chave}`).readUInt32BE(0)
  return -(DESLOCAMENTO_MIN + (number % DESLOCAMENTO_MAX))
}

function hmac(semente: string, text: string): Buffer {
  return createHmac('sha256', Buffer.from(semente, 'hex')).update(text).digest()
}
