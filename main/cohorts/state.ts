import type {
  Cohort,
  CohortExclusion,
  CohortParticipant,
  CohortQuery,
  CohortRecoding,
  CohortRunLink,
  DataDictionaryEntry,
} from '../../shared/cohorts'
import { isRecord, lista, textoDe } from '../../shared/values'
import type { CohortJournalEvent, JornalInterno } from './journal'

type Stored = Omit<Cohort, 'pseudonimos' | 'consultaAtiva' | 'analitica' | 'avisos'>

/** What a journal's events add up to. The salt never leaves the back end. */
export interface CohortState extends Stored {
  sal: string
  execucoes: CohortRunLink[]
  removida: boolean
}

type EventData = CohortJournalEvent['dados']

const folded = new WeakMap<JornalInterno, { last: CohortJournalEvent; state: CohortState | null }>()

/** The state that a journal is in; null when it holds no cohort. */
export function reduzir(journal: JornalInterno): CohortState | null {
  const events = journal.eventos()
  const last = events.at(-1)
  if (!last) return null
  const known = folded.get(journal)
  if (known?.last === last) return known.state
  const state = fold(events)
  folded.set(journal, { last, state })
  return state
}

function fold(events: readonly CohortJournalEvent[]): CohortState | null {
  let state: CohortState | null = null
  for (const { tipo, dados, ts } of events) {
    if (tipo === 'estudo-criado') state = created(dados, ts)
    else if (tipo === 'instantaneo' && isRecord(dados.estado)) state = copyOf(dados.estado as never)
    else if (state) CHANGES.get(tipo)?.(state, dados)
    if (state) state.atualizadaEm = ts
  }
  return state
}

function created(dados: EventData, ts: string): CohortState {
  return {
    id: textoDe(dados.coorteId),
    nome: textoDe(dados.nome),
    projectId: textoDe(dados.projectId),
    rootPath: text(dados.rootPath) ?? '',
    tabelaClinica: text(dados.tabelaClinica),
    sal: textoDe(dados.sal),
    criadaEm: text(dados.criadaEm) ?? ts,
    atualizadaEm: ts,
    participantes: [],
    papeis: [],
    colunas: [],
    colunaSitio: null,
    dicionario: [],
    recodificacoes: [],
    exclusoes: [],
    consultas: [],
    execucoes: [],
    removida: false,
  }
}

/** The events stay as they are: later ones change lists of this copy. */
function copyOf(state: CohortState): CohortState {
  return {
    ...state,
    recodificacoes: [...state.recodificacoes],
    exclusoes: [...state.exclusoes],
    consultas: [...state.consultas],
    execucoes: [...state.execucoes],
  }
}

/** What each kind of event does to the state; others do nothing. */
const CHANGES = new Map<string, (state: CohortState, dados: EventData) => void>([
  [
    'estrutura-definida',
    (state, { participantes, papeis, colunas, colunaSitio }) => {
      if (Array.isArray(participantes)) state.participantes = participantes
      state.papeis = texts(papeis)
      state.colunas = texts(colunas)
      state.colunaSitio = text(colunaSitio)
    },
  ],
  [
    'participantes-acrescentados',
    (state, { participantes }) => {
      state.participantes = state.participantes.concat(lista(participantes) as CohortParticipant[])
    },
  ],
  [
    'dicionario-definido',
    (state, { dicionario }) => {
      if (Array.isArray(dicionario)) state.dicionario = dicionario as DataDictionaryEntry[]
    },
  ],
  ['consulta-registrada', (state, { consulta }) => add<CohortQuery>(state.consultas, consulta)],
  [
    'coorte-renomeada',
    (state, { nome }) => {
      state.nome = text(nome) ?? state.nome
    },
  ],
  [
    'sitio-definido',
    (state, { colunaSitio }) => {
      state.colunaSitio = text(colunaSitio)
    },
  ],
  [
    'recodificacao-registrada',
    (state, { recodificacao }) => add<CohortRecoding>(state.recodificacoes, recodificacao),
  ],
  ['recodificacao-revogada', (state, { id }) => activate(state.recodificacoes, id, false)],
  ['recodificacao-restaurada', (state, { id }) => activate(state.recodificacoes, id, true)],
  ['exclusao-registrada', (state, { exclusao }) => add<CohortExclusion>(state.exclusoes, exclusao)],
  ['exclusao-revogada', (state, { id }) => activate(state.exclusoes, id, false)],
  ['exclusao-restaurada', (state, { id }) => activate(state.exclusoes, id, true)],
  ['execucao-vinculada', (state, { vinculo }) => add<CohortRunLink>(state.execucoes, vinculo)],
  [
    'coorte-removida',
    (state) => {
      state.removida = true
    },
  ],
])

function add<T>(list: T[], item: unknown): void {
  if (isRecord(item)) list.push(item as T)
}

function activate(list: { id: string; ativa: boolean }[], id: unknown, ativa: boolean): void {
  const at = list.findIndex((item) => item.id === id)
  if (at >= 0) list[at] = { ...list[at]!, ativa }
}

function text(value: unknown): string | null {
  return typeof value === 'string' && value ? value : null
}

export function texts(value: unknown): string[] {
  return lista(value).filter((item): item is string => text(item) !== null)
}
