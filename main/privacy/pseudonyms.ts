import { createHmac, randomBytes } from 'node:crypto'
import { createStore, diskReason, log, Refusal, t } from '../app'

/** A person of a study, under the name that the study uses in public. */
export interface PseudonymLink {
  /** As the source files name the person. */
  origem: string
  pseudonimo: string
  /** How far this person's dates move, always into the past. */
  deslocamentoDias: number
  criadoEm: string
  sessoes: string[]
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
 * when that, or reading what is there, fails.
 */
export function pseudonimoDe(studyId: string, sourceId: string, session = ''): PseudonymLink {
  const study = studyId.trim()
  const origem = sourceId.trim()
  const sessao = session.trim()
  if (!study) throw new Error('[privacidade] pseudonimoDe exige um identificador de estudo.')
  if (!origem) throw new Error('[privacidade] pseudonimoDe exige o identificador do participante.')

  const { semente, participantes } = estudoNoMapa(study)
  const chave = origem.toLowerCase()
  const known = Object.hasOwn(participantes, chave) ? participantes[chave]! : null
  if (known && (!sessao || known.sessoes.includes(sessao))) return known
  if (known) {
    const link = { ...known, sessoes: [...known.sessoes, sessao] }
    gravarParticipante(study, chave, link)
    return link
  }
  const link = {
    origem,
    pseudonimo: `LMC-${simbolos(semente, `pseudonimo:${chave}`, SYMBOLS)}`,
    deslocamentoDias: deslocamentoDerivado(semente, chave),
    criadoEm: new Date().toISOString(),
    sessoes: sessao ? [sessao] : [],
  }
  gravarParticipante(study, chave, link)
  log.info(`[privacidade] Participante novo no estudo "${study}": pseudônimo ${link.pseudonimo}.`)
  return link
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
