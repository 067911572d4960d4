/*
 * Lists the published versions of a dataset, fetches one, and fixes one for a download together
 * with its citation. In fixarSnapshot the list serves to choose and check the tag, getSnapshot
 * brings that version, and montarCitacao draws the citation from it; what is still unknown then
 * becomes sentences in the record. A failed list doesn't end the pinning, since the version itself
 * can still be asked for. Ids and tags are checked before they go into a query, and the functions
 * that ask the service answer through envelope.
 */
import type { DatasetSnapshot } from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { isRecord, lista, numeroOuNulo } from '../../shared/values'
import { dataOf, envelope, Refusal, t } from '../app'
import { acceptedId, acceptedTag, isVersionTag } from './accepted'
import { ask } from './client'
import { normalizeSnapshot, textOrNull } from './normalize'
import { SNAPSHOT_QUERY, SNAPSHOTS_QUERY } from './queries'
import { getDataset } from './search'

/**
 * Those beyond this number are replaced in the sentence by a closing phrase, but stay in the
 * autores field.
 */
const MAX_AUTORES_NA_CITACAO = 8

/** A version fixed for a download. */
export interface PinnedSnapshot {
  datasetId: string
  tag: string
  criadoEm: string | null
  tamanhoBytes: number | null
  /**
   * "pedido" when the caller named the tag, otherwise the newest at the time of pinning.
   */
  origemDaVersao: 'pedido' | 'ultimo-no-momento'
  fixadoEm: string
  nome: string | null
  licenca: string | null
  /**
   * null exactly when licenca is null.
   */
  licencaOrigem: 'dataset_description.json' | null
  doi: string | null
  citacao: DatasetCitation
  /** Newest first; empty when the list could not be read. */
  versoesDisponiveis: string[]
  /** Sentences that say what the record lacks. */
  pendencias: string[]
  /**
   * Left out, not null, when the service gave no id.
   */
  snapshotId?: string
}

/**
 * The parts stand on their own: a missing year takes away the sentence, but not the authors or the
 * DOI.
 */
export interface DatasetCitation {
  /** null unless authors, title and year are known. */
  texto: string | null
  autores: string[]
  titulo: string | null
  ano: string | null
  doi: string | null
}

/** A published version, as the list of them has it. */
export interface SnapshotRef {
  id?: string
  tag: string
  created: string | null
  size: number | null
}

/**
 * Fixes the version from which files will be taken: the one asked for, or without `tag` the newest. Says in the
 * user's language what its record lacks.
 */
export function fixarSnapshot(datasetId: string, tag: string | null): Promise<IpcResult<PinnedSnapshot>> {
  return envelope(async () => {
    const dataset = acceptedId(datasetId)
    // A blank tag counts as none and leads to the newest version, so it must not reach
    // acceptedTag.
    const asked = tag?.trim() ? acceptedTag(tag) : null
    const list = await listSnapshots(dataset)
    // A successful list has at least one version, so an empty array here means that the list
    // failed, and listFailure says why.
    const available = list.ok ? list.data.map((version) => version.tag) : []
    const listFailure = list.ok ? '' : list.error

    const absent = (versao: string) => {
      const sentence = available.length
        ? t('erro.acervo.versao_fora_do_acervo', { versao, dataset, disponiveis: available.join(', ') })
        : t('erro.acervo.versao_fora_do_acervo_sem_lista', { versao, dataset, detalhe: listFailure })
      return new Refusal('SNAPSHOT_NOT_FOUND', sentence)
    }
    // Only a list that was read can rule a tag out. Without one, the request for the version
    // itself has to decide.
    if (asked && list.ok && !available.includes(asked)) throw absent(asked)
    // The list is newest first, so its first tag is the newest. The dataset is asked for only when
    // there is neither a tag nor a list.
    const chosen = asked ?? available[0] ?? dataOf(await getDataset(dataset)).latestSnapshot.tag
    const answer = await getSnapshot(dataset, chosen)
    // Replaces the plain refusal by one that names the other versions, or the reason why they are
    // unknown. Other failures keep their own code.
    if (!answer.ok && answer.code === 'NOT_FOUND' && asked) throw absent(asked)
    const snapshot = dataOf(answer)

    const citacao = montarCitacao(snapshot)
    const licenca = snapshot.description.License?.trim() || null
    // Each condition is a real boolean, so an entry is either a sentence or false, and the filter
    // below needs to test only for false.
    const pendencias = [
      !licenca && t('acervo.pendencia.sem_licenca'),
      !citacao.doi && t('acervo.pendencia.sem_doi'),
      !citacao.autores.length && t('acervo.pendencia.sem_autores'),
      !citacao.titulo && t('acervo.pendencia.sem_titulo'),
      !citacao.ano && t('acervo.pendencia.sem_ano'),
      !available.length && t('acervo.pendencia.versoes_nao_listadas', { detalhe: listFailure }),
    ]
    return {
      datasetId: dataset,
      tag: snapshot.tag,
      criadoEm: snapshot.created,
      tamanhoBytes: snapshot.size,
      origemDaVersao: asked ? 'pedido' : 'ultimo-no-momento',
      fixadoEm: new Date().toISOString(),
      nome: citacao.titulo,
      licenca,
      licencaOrigem: licenca ? 'dataset_description.json' : null,
      doi: citacao.doi,
      citacao,
      versoesDisponiveis: available,
      pendencias: pendencias.filter((sentence) => sentence !== false),
      ...(snapshot.id && { snapshotId: snapshot.id }),
    }
  })
}

/** The published versions of a dataset, newest first; at least one. */
export function listSnapshots(datasetId: string): Promise<IpcResult<SnapshotRef[]>> {
  return envelope(async () => {
    const id = acceptedId(datasetId)
    // Serves both ways of being absent: it is handed to ask, and thrown here when the answer has
    // no dataset in it.
    const absent = () => new Refusal('NOT_FOUND', t('erro.acervo.dataset_nao_encontrado', { dataset: id }))
    const { dataset } = await ask(SNAPSHOTS_QUERY, { id }, absent)
    if (!isRecord(dataset)) throw absent()
    const listed = lista(dataset.snapshots)
    // Entries without a usable label are dropped silently, so one odd label doesn't cost the user
    // the whole list.
    const versions = listed.map(normalizeSnapshotRef).filter((version) => version !== null)
    if (!versions.length) throw new Refusal('NO_SNAPSHOT', t('erro.acervo.sem_versoes', { dataset: id }))
    return ordenarSnapshots(versions)
  })
}

function normalizeSnapshotRef(raw: unknown): SnapshotRef | null {
  if (!isRecord(raw)) return null
  // Trimmed before the check, so the label that is checked is also the one that is kept.
  const tag = textOrNull(raw.tag)?.trim() ?? ''
  if (!isVersionTag(tag)) return null
  const id = textOrNull(raw.id)
  return { ...(id && { id }), tag, created: textOrNull(raw.created), size: numeroOuNulo(raw.size) }
}

/** One version with its README, description and summary, without its files. */
export function getSnapshot(datasetId: string, tag: string): Promise<IpcResult<DatasetSnapshot>> {
  return envelope(async () => {
    const dataset = acceptedId(datasetId)
    const versao = acceptedTag(tag)
    const absent = () => new Refusal('NOT_FOUND', t('erro.acervo.versao_nao_encontrada', { versao, dataset }))
    const answer = await ask(SNAPSHOT_QUERY, { datasetId: dataset, tag: versao }, absent)
    const snapshot = normalizeSnapshot(answer.snapshot)
    if (!snapshot) throw absent()
    // It will name a folder.
    acceptedTag(snapshot.tag)
    return snapshot
  })
}

function ordenarSnapshots(versions: SnapshotRef[]): SnapshotRef[] {
  return versions.toSorted((a, b) => {
    // Missing or unreadable dates make this NaN and equal ones make it 0. Both are falsy, so the
    // labels decide, also in descending order: 1.0.10 before 1.0.9.
    const later = Date.parse(b.created ?? '') - Date.parse(a.created ?? '')
    return later || compararVersoes(b.tag, a.tag)
  })
}

/** Like a list's comparison: 1.9 comes before 1.10, and 1.0 before 1.0.1. */
export function compararVersoes(a: string, b: string): number {
  // "1.10-beta" becomes "1", "10" and "beta".
  const [ofA, ofB] = [a.split(/[._-]/), b.split(/[._-]/)]
  for (let i = 0; i < Math.max(ofA.length, ofB.length); i++) {
    const [one = '', other = ''] = [ofA[i], ofB[i]]
    // Number('') is 0, so without NaN for a part that one side lacks, 1.0 and 1.0.0 would be
    // equal. As text, the missing part is '' and comes first.
    const difference = i < ofA.length && i < ofB.length ? Number(one) - Number(other) : Number.NaN
    if (Number.isFinite(difference)) {
      if (difference) return difference
    } else if (one !== other) {
      // Reached when a part is no number or is lacking: "1.10" comes before "1.10-beta", and "1.0"
      // before "v1".
      return one < other ? -1 : 1
    }
  }
  return 0
}

export function montarCitacao({ tag, created, description }: DatasetSnapshot): DatasetCitation {
  const autores = (description.Authors ?? []).map((author) => author.trim()).filter(Boolean)
  const titulo = description.Name?.trim() || null
  // Read from the text and not through Date, whose local year could differ: 2020-01-01T00:00:00Z
  // is still 2019 west of Greenwich.
  const ano = /^\d{4}/.exec(created?.trim() ?? '')?.[0] ?? null
  const doi = normalizarDoi(description.DatasetDOI ?? '')
  return { texto: formatted(), autores, titulo, ano, doi }

  function formatted(): string | null {
    if (!autores.length || !titulo || !ano) return null
    const named = autores.slice(0, MAX_AUTORES_NA_CITACAO).join('; ')
    const others = autores.length > MAX_AUTORES_NA_CITACAO ? ` ${t('acervo.citacao.demais')}` : ''
    const values = { autores: named + others, ano, titulo }
    // Without a DOI the sentence names the tag, so that it still says which version was used.
    return doi
      ? t('acervo.citacao.formato', { ...values, doi })
      : t('acervo.citacao.formato_sem_doi', { ...values, versao: tag })
  }
}

/** Without the resolver's address or the scheme before it; null when it is no DOI. */
function normalizarDoi(text: string): string | null {
  const bare = text
    .trim()
    .replace(/^https?:\/\/(dx\.)?doi\.org\//i, '')
    .replace(/^doi:\s*/i, '')
    .trim()
  return /^10\.\d{4,9}\/\S+$/.test(bare) ? bare : null
}
