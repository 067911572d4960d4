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
export function lerMapa(): DeidMap {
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
  const estudo = studyId.trim()
  const origem = sourceId.trim()
  const sessao = session.trim()
  if (!estudo) throw new Error('[privacidade] pseudonimoDe exige um identificador de estudo.')
  if (!origem) throw new Error('[privacidade] pseudonimoDe exige o identificador do participante.')

  const { semente, participantes } = estudoNoMapa(estudo)
  const chave = origem.toLowerCase()
  const known = Object.hasOwn(participantes, chave) ? participantes[chave]! : null
  if (known && (!sessao || known.sessoes.includes(sessao))) return known
  if (known) {
    const link = { ...known, sessoes: [...known.sessoes, sessao] }
    gravarParticipante(estudo, chave, link)
    return link
  }
  const link = {
    origem,
    pseudonimo: `LMC-${simbolos(semente, `pseudonimo:${chave}`, SYMBOLS)}`,
    deslocamentoDias: deslocamentoDerivado(semente, chave),
    criadoEm: new Date().toISOString(),
    sessoes: sessao ? [sessao] : [],
  }
  gravarParticipante(estudo, chave, link)
  log.info(`[privacidade] Participante novo no estudo "${estudo}": pseudônimo ${link.pseudonimo}.`)
  return link
}

/** The study's secret; null for one that has none, unless it is to be made. */
export function sementeDoEstudo(estudo: string, missing?: 'criar'): string | null {
  if (missing) return estudoNoMapa(estudo).semente
  const known = noMapa(estudo)
  return known && SEED.test(known.semente) ? known.semente : null
}

function noMapa(estudo: string): StudyEntry | null {
  const { estudos } = lerMapa()
  return Object.hasOwn(estudos, estudo) ? estudos[estudo]! : null
}

/** The study with its seed, which is made at the first use. */
function estudoNoMapa(estudo: string): StudyEntry {
  const known = noMapa(estudo)
  if (known && SEED.test(known.semente)) return known
  const entry = {
    semente: randomBytes(SEED_BYTES).toString('hex'),
    participantes: known?.participantes ?? {},
  }
  gravarEstudo(estudo, entry)
  log.info(`[privacidade] Semente criada para o estudo "${estudo}".`)
  return entry
}

function gravarParticipante(estudo: string, chave: string, link: PseudonymLink): void {
  const { estudos } = lerMapa()
  if (!Object.hasOwn(estudos, estudo)) return
  const { semente, participantes } = estudos[estudo]!
  gravarEstudo(estudo, { semente, participantes: { ...participantes, [chave]: link } })
}

function gravarEstudo(estudo: string, entry: StudyEntry): void {
  const map = lerMapa()
  const error = store.trySet({ ...map, estudos: { ...map.estudos, [estudo]: entry } })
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
