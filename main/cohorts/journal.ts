import { createHash } from 'node:crypto'
import {
  closeSync,
  constants,
  copyFileSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readdirSync,
  readSync,
  renameSync,
  rmSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import {
  codeOf,
  log,
  paths,
  pause,
  perHost,
  readRegularFile,
  t,
  writeFileAtomic,
  writeLargeFileAtomic,
} from '../app'

/** A line of a journal: something that happened to a cohort. Nothing ever erases one. */
export interface CohortJournalEvent {
  v: number
  seq: number
  ts: string
  tipo: string
  dados: Record<string, unknown>
}

export type NewEvent = Pick<CohortJournalEvent, 'tipo' | 'dados'>

const VERSAO_JORNAL = 1
const MAX_EVENTOS = 500_000
const MAX_BYTES_LINHA = 4 * 1024 * 1024
const ID_VALIDO = /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/
const EXTENSION = '.ndjson'
const LF = 10

const estudosDir = () => join(paths.userDataDir(), 'estudos')

/** One for each file, so that all who read and write a cohort share its events. */
const abertos = perHost(() => new Map<string, JornalInterno>())

/** Whoever has awaited a journal works on it without pause: nobody else's event comes between. */
export async function abrirJornal(id: string): Promise<JornalInterno> {
  const caminho = caminhoDoJornal(idSeguro(id))
  const journal = abertos().get(caminho) ?? new JornalInterno(caminho)
  abertos().set(caminho, journal)
  await journal.garantirCarga()
  return journal
}

export class JornalInterno {
  private lista: CohortJournalEvent[] = []
  private carga: Promise<void> | null = null

  constructor(private readonly caminho: string) {}

  eventos(): readonly CohortJournalEvent[] {
    return this.lista
  }

  /** Reads the file, once; one that could not be read is tried again when it is next asked for. */
  garantirCarga(): Promise<void> {
    this.carga ??= this.read().catch((error) => {
      this.carga = null
      log.warn('[estudo-db] diário ilegível', this.caminho, messageOf(error))
    })
    return this.carga
  }

  private async read(): Promise<void> {
    const bytes = await readRegularFile(this.caminho).catch((error) => {
      if (codeOf(error) === 'ENOENT') return Buffer.alloc(0)
      throw error
    })
    const lista: CohortJournalEvent[] = []
    let ilegiveis = 0
    for (let start = 0, end = 0; start < bytes.length; start = end + 1) {
      end = bytes.indexOf(LF, start)
      if (end < 0) end = bytes.length
      const linha = bytes.toString('utf8', start, end).trim()
      if (!linha) continue
      if (lista.length === MAX_EVENTOS) {
        log.warn(
          `[estudo-db] diário truncado na leitura: limite de ${MAX_EVENTOS} eventos em ${this.caminho}`,
        )
        break
      }
      const evento = interpretar(linha)
      if (evento) lista.push({ ...evento, seq: lista.length + 1 })
      else ilegiveis++
      await pause.ifDue()
    }
    if (ilegiveis > 0) {
      log.warn(
        `[estudo-db] ${ilegiveis} linhas ilegíveis ignoradas na leitura e mantidas no arquivo ${this.caminho}`,
      )
    }
    this.lista = lista
  }

  /** Writes the events at the end, all or none. Throws when that fails. */
  acrescentarVarios(novos: NewEvent[]): void {
    if (novos.length === 0) return
    if (this.lista.length + novos.length > MAX_EVENTOS) throw new Error(`More than ${MAX_EVENTOS} events`)
    const ts = new Date().toISOString()
    const linhas = novos.map((novo, i) => lineOf(novo, this.lista.length + i + 1, ts))
    try {
      appendWhole(this.caminho, linhas.join(''))
    } catch (error) {
      log.error('[estudo-db] falha ao gravar no diário', this.caminho, messageOf(error))
      throw error
    }
    // As the next start will read them.
    this.lista.push(...linhas.map((linha) => interpretar(linha)!))
  }

  /** Puts one event with the cohort's whole state in the place of all; the journal so far stays beside it. */
  compactar(estado: object): void {
    const ate = this.lista.length
    const dados = { ate, estado }
    const snapshot = { v: VERSAO_JORNAL, seq: 1, ts: new Date().toISOString(), tipo: 'instantaneo', dados }
    let copia: string | undefined
    try {
      copia = copyAside(this.caminho, ate)
      writeFileAtomic(this.caminho, `${JSON.stringify(snapshot)}\n`)
      this.lista = [snapshot]
    } catch (error) {
      log.error('[estudo-db] falha ao compactar o diário', this.caminho, messageOf(error))
      if (copia) rmSync(copia, { force: true })
    }
  }
}

/** Makes the journal of a new cohort, which appears whole or not at all. */
export async function createJournal(id: string, novos: NewEvent[]): Promise<void> {
  const ts = new Date().toISOString()
  const linhas: Buffer[] = []
  for (const novo of novos) {
    linhas.push(Buffer.from(lineOf(novo, linhas.length + 1, ts)))
    await pause.ifDue()
  }
  await writeLargeFileAtomic(caminhoDoJornal(idSeguro(id)), linhas)
}

/** The ids of all cohorts that have one. */
export function listarJornais(): string[] {
  try {
    return readdirSync(estudosDir())
      .filter((name) => name.endsWith(EXTENSION) && !name.includes('.ate-'))
      .map((name) => name.slice(0, -EXTENSION.length))
      .filter((id) => ID_VALIDO.test(id))
      .sort()
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') {
      log.warn('[estudo-db] não foi possível listar a pasta de estudos:', messageOf(error))
    }
    return []
  }
}

/** Moves the file aside, where nobody looks for cohorts, and answers whether it did. */
export function apagarJornal(id: string): boolean {
  const caminho = caminhoDoJornal(idSeguro(id))
  abertos().delete(caminho)
  try {
    renameSync(caminho, `${caminho}.removido-${new Date().toISOString().replace(/[:.]/g, '-')}`)
    return true
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') {
      log.error('[estudo-db] falha ao remover o diário', caminho, messageOf(error))
    }
    return false
  }
}

function caminhoDoJornal(idSeguro: string): string {
  return join(estudosDir(), idSeguro + EXTENSION)
}

/** An id that can name a file; the same bad one always gives the same. */
function idSeguro(id: string): string {
  const given = id.trim()
  if (ID_VALIDO.test(given)) return given
  const digest = createHash('sha256').update(given || 'sem-id')
  const safe = `e-${digest.digest('hex').slice(0, 24)}`
  log.warn(`[estudo-db] identificador de estudo inválido: "${given}" passa a ser ${safe}`)
  return safe
}

function lineOf({ tipo, dados }: NewEvent, seq: number, ts: string): string {
  const linha = `${JSON.stringify({ v: VERSAO_JORNAL, seq, ts, tipo, dados })}\n`
  if (Buffer.byteLength(linha) > MAX_BYTES_LINHA) throw new Error(t('erro.coorte.dados_demais'))
  return linha
}

/** Null for a line that holds no event. */
function interpretar(linha: string): CohortJournalEvent | null {
  let value: unknown
  try {
    value = JSON.parse(linha)
  } catch {
    return null
  }
  if (!isRecord(value) || !trimmed(value.tipo)) return null
  const { v, seq, ts, tipo, dados } = value
  return {
    v: typeof v === 'number' ? v : VERSAO_JORNAL,
    seq: typeof seq === 'number' ? seq : 0,
    ts: typeof ts === 'string' ? ts : new Date(0).toISOString(),
    tipo: tipo as string,
    dados: isRecord(dados) ? dados : {},
  }
}

/**
 * A journal that isn't there is not made anew: one without its first events would be no cohort. What a full disk took of
 * the text is cut off again, or it would count at the next start.
 */
function appendWhole(path: string, text: string): void {
  const file = openSync(path, 'r+')
  try {
    const { size } = fstatSync(file)
    // A crash can leave a last line without its end, to which the next one would be glued.
    const bytes = Buffer.from(endsLine(file, size) ? text : `\n${text}`)
    try {
      for (let done = 0; done < bytes.length; ) {
        done += writeSync(file, bytes, done, bytes.length - done, size + done)
      }
      fsyncSync(file)
    } catch (error) {
      ftruncateSync(file, size)
      throw error
    }
  } finally {
    closeSync(file)
  }
}

function endsLine(file: number, size: number): boolean {
  const last = Buffer.alloc(1)
  return size === 0 || (readSync(file, last, 0, 1, size - 1) === 1 && last[0] === LF)
}

/** Events are counted anew after each compaction, so an older copy may have the name already. */
function copyAside(path: string, ate: number): string {
  for (let i = 1; ; i++) {
    const copy = `${path}.ate-${ate}${i === 1 ? '' : `-${i}`}${EXTENSION}`
    try {
      copyFileSync(path, copy, constants.COPYFILE_EXCL)
      return copy
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error
    }
  }
}
