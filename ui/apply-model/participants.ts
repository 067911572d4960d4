import { type ImageKind, TIPOS_DE_SINAL } from '../../shared/files'
import type { JobRecord } from '../../shared/jobs'
import type { BidsEntities } from '../../shared/workspace'
import { baseName, dirName } from '../shell'

/** An open document that a model may be applied to. */
export interface ApplyAiDocument {
  path: string
  kind: ImageKind
  name?: string
  /** null when they aren't known. */
  bids: BidsEntities | null
}

type Runs = Pick<JobRecord, 'jobDir' | 'inputFiles'>[]

/** The person and the session that a file is of, as its entities or its path tell them. */
function participanteDe(path: string, bids: BidsEntities | null): string | null {
  if (bids?.sub) return bids.ses ? `${bids.sub}/${bids.ses}` : bids.sub
  const parts = path.split(/[/\\_]/)
  const sub = parts.find((part) => /^sub-[A-Za-z0-9]+$/.test(part))
  const ses = parts.find((part) => /^ses-[A-Za-z0-9]+$/.test(part))
  return sub ? [sub, ses].filter(Boolean).join('/') : null
}

/** The open documents of the active one's participant and kind, in their order; it alone when it names nobody. */
export function conjuntoDoParticipante(
  documentos: ApplyAiDocument[],
  ativo: ApplyAiDocument,
  runs: Runs,
): { participante: string | null; conjunto: ApplyAiDocument[] } {
  const placed = (one: ApplyAiDocument) => {
    const place = placeOf(one.path, runs)
    return { participante: participanteDe(place, one.bids), dataset: datasetOf(place) }
  }
  const { participante, dataset } = placed(ativo)
  if (participante === null) return { participante, conjunto: [ativo] }
  const conjunto = documentos.filter((one) => {
    const other = placed(one)
    return (
      isSameClass(one.kind, ativo.kind) &&
      other.participante === participante &&
      // Two datasets may each have their own "sub-01".
      (!dataset || !other.dataset || dataset === other.dataset)
    )
  })
  return { participante, conjunto }
}

function isSameClass(a: ImageKind, b: ImageKind): boolean {
  return a === b || (TIPOS_DE_SINAL.has(a) && TIPOS_DE_SINAL.has(b))
}

/** What a run has made of one person's files counts as lying beside them. */
function placeOf(path: string, runs: Runs): string {
  const run = runs.find(({ jobDir }) => path.startsWith(jobDir) && /^[/\\]/.test(path.slice(jobDir.length)))
  const [input, ...others] = run?.inputFiles.map((file) => placeOf(file, runs)) ?? []
  if (input === undefined) return path
  const isOfOne = others.every(
    (other) =>
      participanteDe(other, null) === participanteDe(input, null) && datasetOf(other) === datasetOf(input),
  )
  return isOfOne ? `${dirName(input)}/${baseName(path)}` : path
}

/** The path before the participant's folder; null when there is no such folder. */
function datasetOf(path: string): string | null {
  return /^(.*?)[/\\]sub-[A-Za-z0-9]+[/\\]/.exec(path)?.[1] ?? null
}
