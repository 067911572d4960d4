/*
 * Stores named lists of batch steps in versions and runs them on a cohort. A save turns loose
 * input into steps and moves the version it replaces to the older ones, so a version is in one of
 * the two lists. A run looks a version up, checks its steps, expands them by their grids and
 * starts the batches one at a time, waiting for each to end.
 */
import { randomUUID } from 'node:crypto'
import type { BatchRecord, BatchRequest, Protocol, ProtocolStep } from '../../shared/batches'
import type { TextKey } from '../../shared/i18n'
import { type IpcFailure, type IpcResult, success } from '../../shared/result'
import { isRecord, lista, textoDe } from '../../shared/values'
import { createStore, diskReason, envelope, t } from '../app'
import { requireCard, rodarLote } from './batches'
import { expandirGrade } from './grid'
import type { BatchRunOptions } from './output'
import { aguardarLote } from './run'
import { obterLote } from './store'

/** Current versions, one for each protocol, and all older ones. */
const store = createStore<{ protocolos: Protocol[]; versoes: Protocol[] }>('protocolos.json', {
  protocolos: [],
  versoes: [],
})

/** Keeps a new version; the one before stays and can still be run. */
export async function salvarProtocolo(valor: unknown): Promise<IpcResult<Protocol>> {
  const given = isRecord(valor) ? valor : {}
  const nome = textoDe(given.nome)
  if (!nome) return refused('erro.lote.protocolo_invalido')
  // Steps without a script are dropped without a word; the save fails when none is left.
  const passos = lista(given.passos).flatMap(parseStep)
  if (passos.length === 0) return refused('erro.lote.protocolo_sem_passos')

  // A given id that nobody knows is kept and starts at version 1. With a known one, version 3
  // becomes 4 and the day of creation is carried over.
  const id = textoDe(given.id) || randomUUID()
  const before = obterProtocolo(id)
  const now = new Date().toISOString()
  const protocolo: Protocol = {
    id,
    nome,
    versao: (before?.versao ?? 0) + 1,
    criadoEm: before?.criadoEm ?? now,
    atualizadoEm: now,
    passos,
    exploratorio: passos.some(hasGrid),
    cohortIdOrigem: typeof given.cohortIdOrigem === 'string' ? given.cohortIdOrigem : null,
  }
  const { protocolos, versoes } = store.get()
  return keep(
    {
      protocolos: [...protocolos.filter((one) => one.id !== id), protocolo],
      versoes: before ? [...versoes, before] : versoes,
    },
    protocolo,
  )
}

/**
 * Answers with a list so that flatMap can leave out a step that is no use.
 */
function parseStep(valor: unknown): ProtocolStep[] {
  const given = isRecord(valor) ? valor : {}
  const scriptId = textoDe(given.scriptId)
  const rotulo = textoDe(given.rotulo)
  if (!scriptId) return []
  const step = {
    scriptId,
    params: isRecord(given.params) ? given.params : {},
    mapeamento: isRecord(given.mapeamento) ? (given.mapeamento as ProtocolStep['mapeamento']) : {},
    ...(rotulo && { rotulo }),
    ...(isRecord(given.grade) && { grade: given.grade }),
  }
  return [step]
}

/**
 * An empty grid counts as none, so such a step isn't exploratory.
 */
function hasGrid({ grade = {} }: ProtocolStep): boolean {
  return Object.keys(grade).length > 0
}

/** The current versions; the one that was saved last comes first. */
export function listarProtocolos(): Protocol[] {
  // ISO times in UTC have one length and sort as text in the order of time.
  return store
    .get()
    .protocolos.toSorted((a, b) =>
      a.atualizadoEm < b.atualizadoEm ? 1 : a.atualizadoEm > b.atualizadoEm ? -1 : 0,
    )
}

/** The current version unless another one is asked for. */
export function obterProtocolo(id: string, versao?: number): Protocol | null {
  const { protocolos, versoes } = store.get()
  // Older versions are searched just when a number is given. Without one, an id that has no
  // current version gives null.
  const isWanted = (one: Protocol) => one.id === id && (versao === undefined || one.versao === versao)
  return protocolos.find(isWanted) ?? (versao === undefined ? null : (versoes.find(isWanted) ?? null))
}

/** With all its versions. */
export async function removerProtocolo(id: string): Promise<IpcResult<null>> {
  if (!obterProtocolo(id)) return refused('erro.lote.protocolo_desconhecido', { id })
  const { protocolos, versoes } = store.get()
  const others = (all: Protocol[]) => all.filter((one) => one.id !== id)
  return keep({ protocolos: others(protocolos), versoes: others(versoes) }, null)
}

/** Runs one batch after the other, and answers when the last has ended or somebody has cancelled one. */
export async function rodarProtocolo(
  id: string,
  cohortId: string,
  versao?: number,
): Promise<IpcResult<BatchRecord[]>> {
  const protocolo = obterProtocolo(id, versao)
  if (!protocolo) return refused('erro.lote.protocolo_desconhecido', { id })
  // The steps are checked before the first batch starts, so a bad third step doesn't leave two
  // batches behind. Names from the grid are checked along with the fixed parameters.
  const checked = await envelope(async () => {
    for (const { scriptId, params, grade } of protocolo.passos) {
      await requireCard(scriptId, { ...params, ...grade })
    }
  })
  if (!checked.ok) return checked
  const lotes: BatchRecord[] = []
  for (const { pedido, ...opcoes } of pedidosDoProtocolo(protocolo, cohortId)) {
    // Records the version that was found, since the argument may be undefined.
    const { versao, nome } = protocolo
    const started = await rodarLote(pedido, { ...opcoes, protocolo: { id, versao, nome } })
    // A batch that can't start ends the protocol with its failure, and the records gathered so far
    // are not in the answer.
    if (!started.ok) return started
    lotes.push(started.data)
    await aguardarLote(started.data.id)
    // Just a cancelled batch stops the rest; after one that ended in error the next still starts.
    if (obterLote(started.data.id)?.estado === 'cancelado') break
  }
  return success(lotes)
}

interface ProtocolRequest extends Omit<BatchRunOptions, 'protocolo'> {
  pedido: BatchRequest
}

/** A batch for each combination of each step. */
function pedidosDoProtocolo({ passos }: Protocol, cohortId: string): ProtocolRequest[] {
  return passos.flatMap((step) => {
    const { scriptId, mapeamento, params, grade = {} } = step
    return expandirGrade(params, grade).map((combinacao) => ({
      pedido: { cohortId, scriptId, params: combinacao, mapeamento },
      exploratorio: hasGrid(step),
      combinacao: hasGrid(step) ? combinacao : null,
    }))
  })
}

function keep<T>(value: ReturnType<typeof store.get>, answer: T): IpcResult<T> {
  // The answer counts as success only once the store has reported no error.
  const error = store.trySet(value)
  return error ? refused('erro.gravar.falhou', { detalhe: diskReason(error) }) : success(answer)
}

function refused(reason: TextKey, values?: Record<string, string>): IpcFailure {
  return { ok: false, error: t(reason, values) }
}
