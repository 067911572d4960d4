import { createStore, type StoreApi } from 'zustand'
import { ENDINGS, withoutEnding } from '../../../shared/files'
import type { TableData } from '../../../shared/workspace'
import { api, armazem, baseName, saveFile, siblingPath, t, tellFailure, unwrap, useStore } from '../../shell'
import {
  type ContactDecision,
  csvDaRevisao,
  type Decision,
  type Decisions,
  gravarRascunho,
  joinDecisions,
  lerRascunho,
} from './review'
import type { ContactRecord } from './table'

const MAX_LINHAS = 5000
const MAP_FILE = 'contatos-mapa.nii.gz'
/** A name that is still being typed may begin like a colleague's. */
const NAME_MS = 1000

/** In which a table's places are given, and how many millimetres one is. */
const UNITS: Record<string, number> = { mm: 1, cm: 10, m: 1000 }

export type AxisPair = 'xy' | 'xz' | 'yz'
export type PanelId = 'mapa' | 'fila' | 'bipolar'

interface ContactsState {
  caminho: string
  /** Another one each time that the person opens a table: the same one is read again, too. */
  turn: number
  /** Electrodes and numbers come from the contacts' names. */
  derivarGrupo: boolean
  tolerancia: number
  aba: PanelId
  plano: AxisPair
  selecionado: string | null
  /** As typed, and as taken: decisions are signed and kept by the second. */
  typedName: string
  revisor: string
  registros: Decisions
  rascunhoRecuperado: boolean
  /** The decisions lie on this computer. */
  isKept: boolean
  paresTexto: string
  tcEscolhida: string | null
}

export interface ReadTable {
  data: TableData
  mmPerUnit: number
  /** The places are voxels of a picture: no distance holds. */
  inPixels: boolean
  /** The map of the contacts that the analysis wrote beside the table. */
  mapaSugerido: string | null
}

export interface Contacts extends StoreApi<ContactsState> {
  /** The document's own table. */
  path: string
  /** What was decided before the reviewer's name was edited. */
  before: Decisions | null
  timer: number
  /** What was decided without a name: it goes to whoever gives theirs next. */
  unsigned: Decisions
}

export function createContacts(path: string): Contacts {
  const store = createStore<ContactsState>(() => ({
    caminho: path,
    turn: 0,
    derivarGrupo: false,
    tolerancia: 1.5,
    aba: 'mapa',
    plano: 'xy',
    selecionado: null,
    typedName: '',
    revisor: '',
    registros: {},
    rascunhoRecuperado: false,
    isKept: true,
    paresTexto: '',
    tcEscolhida: null,
  }))
  return { ...store, path, before: null, timer: 0, unsigned: {} }
}

/** Reads the table, and looks for what lies beside it. */
export async function readContacts(path: string): Promise<ReadTable> {
  const data = unwrap(await api.fs.readTable(path, MAX_LINHAS))
  const unit = await unitOf(path)
  const map = siblingPath(path, MAP_FILE)
  const mapaSugerido = (await api.fs.stat(map)).ok ? map : null
  return { data, mmPerUnit: UNITS[unit] ?? 1, inPixels: unit === 'pixels', mapaSugerido }
}

/** BIDS tells it in a file beside the table; otherwise they are millimetres. */
async function unitOf(table: string): Promise<string> {
  const name = baseName(table)
  const described = name.replace(/electrodes\.tsv$/i, 'coordsystem.json')
  if (described === name) return 'mm'
  const text = await api.fs.readText(siblingPath(table, described))
  if (!text.ok) return 'mm'
  try {
    const { iEEGCoordinateUnits: unit } = JSON.parse(text.data) as { iEEGCoordinateUnits?: unknown }
    return typeof unit === 'string' ? unit : 'mm'
  } catch {
    return 'mm'
  }
}

/** Lets the person choose another table. What was decided on this one stays in its draft. */
export async function openAnother(contacts: Contacts): Promise<void> {
  try {
    const filter = { name: t('ieeg.filtro.tabela'), extensions: ENDINGS.tableDialog }
    const [caminho] = await api.fs.pickFiles([filter])
    if (!caminho) return
    takeName(contacts)
    if (caminho !== contacts.getState().caminho) {
      const { revisor } = contacts.getState()
      const draft = revisor ? lerRascunho(armazem(), caminho, revisor) : null
      contacts.unsigned = {}
      contacts.setState({
        caminho,
        registros: draft ?? {},
        rascunhoRecuperado: draft !== null,
        isKept: true,
      })
    }
    contacts.setState(({ turn }) => ({ turn: turn + 1, selecionado: null, derivarGrupo: false }))
  } catch (error) {
    tellFailure('ieeg.erro.abrir', error)
  }
}

/** Waits until the name is finished: it decides whose work is shown. */
export function typeName(contacts: Contacts, typedName: string) {
  contacts.before ??= contacts.getState().registros
  contacts.setState({ typedName })
  clearTimeout(contacts.timer)
  contacts.timer = window.setTimeout(() => applyName(contacts), NAME_MS)
}

/** The field was left. */
export function takeName(contacts: Contacts) {
  if (contacts.before === null) return
  applyName(contacts)
  contacts.before = null
  if (contacts.getState().revisor) contacts.unsigned = {}
}

function applyName(contacts: Contacts) {
  clearTimeout(contacts.timer)
  const { caminho, typedName, revisor: last } = contacts.getState()
  const revisor = typedName.trim()
  if (revisor === last) return
  const draft = revisor ? lerRascunho(armazem(), caminho, revisor) : null
  contacts.setState({ revisor, rascunhoRecuperado: draft !== null })
  keep(contacts, draft ? joinDecisions(draft, contacts.unsigned) : contacts.before!)
}

function keep(contacts: Contacts, registros: Decisions) {
  const { caminho, revisor } = contacts.getState()
  const isEmpty = Object.keys(registros).length === 0
  const isKept = isEmpty || (revisor !== '' && gravarRascunho(armazem(), caminho, revisor, registros))
  contacts.setState({ registros, isKept })
}

export function decide(contacts: Contacts, nome: string, decisao: Decision) {
  // A click on another tab takes the field away before it is left.
  takeName(contacts)
  const motivo = contacts.getState().registros[nome]?.motivo ?? ''
  record(contacts, nome, { decisao, motivo, decididoEm: new Date().toISOString() })
}

export function explain(contacts: Contacts, nome: string, motivo: string) {
  const decision = contacts.getState().registros[nome]
  if (decision) record(contacts, nome, { ...decision, motivo })
}

function record(contacts: Contacts, nome: string, decision: ContactDecision) {
  const { registros, revisor } = contacts.getState()
  if (!revisor) contacts.unsigned = { ...contacts.unsigned, [nome]: decision }
  keep(contacts, { ...registros, [nome]: decision })
}

/** Through those that are to be looked at, without going round. */
export function andar(contacts: Contacts, queue: readonly string[], step: 1 | -1) {
  if (queue.length === 0) return
  const at = queue.indexOf(contacts.getState().selecionado ?? '')
  const next = at < 0 ? 0 : Math.max(0, Math.min(queue.length - 1, at + step))
  contacts.setState({ selecionado: queue[next]! })
}

/** Writes what was decided where the person wants it. */
export async function gravarRevisao(
  contacts: Contacts,
  contatos: readonly ContactRecord[],
  isDerived: boolean,
) {
  takeName(contacts)
  const { toast } = useStore.getState()
  const { caminho, registros, revisor } = contacts.getState()
  const decided = contatos.filter(({ nome }) => registros[nome])
  if (decided.length === 0) {
    const title = t('ieeg.gravar.nada.titulo')
    return toast({ kind: 'warning', title, message: t('ieeg.gravar.nada.texto') })
  }
  const silent = decided.find(({ nome }) => {
    const { decisao, motivo } = registros[nome]!
    return decisao !== 'confirmado' && !motivo.trim()
  })
  if (silent) {
    contacts.setState({ selecionado: silent.nome, aba: 'fila' })
    const message = t('ieeg.gravar.sem_motivo.texto', { contato: silent.nome })
    return toast({ kind: 'warning', title: t('ieeg.gravar.sem_motivo.titulo'), message })
  }
  // No system takes much longer names.
  const name = `revisao-de-contatos-${withoutEnding(baseName(caminho)).slice(0, 180)}.csv`
  await saveFile(name, () => csvDaRevisao(contatos, registros, revisor, caminho, isDerived), {
    kind: t('ieeg.filtro.csv'),
    failed: 'ieeg.erro.gravar',
    saved: (path) => ({
      title: t('ieeg.gravar.ok.titulo'),
      message: t('ieeg.gravar.ok.texto', { n: decided.length, arquivo: baseName(path) }),
    }),
  })
}

export async function chooseCt(contacts: Contacts): Promise<void> {
  try {
    const filter = { name: t('ieeg.filtro.volume'), extensions: ENDINGS.niftiDialog }
    const [tcEscolhida] = await api.fs.pickFiles([filter])
    if (tcEscolhida) contacts.setState({ tcEscolhida })
  } catch (error) {
    tellFailure('ieeg.erro.abrir', error)
  }
}
