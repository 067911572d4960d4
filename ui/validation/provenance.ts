import { withoutEnding } from '../../shared/files'
import type { TextKey } from '../../shared/i18n'
import type { JobRecord } from '../../shared/jobs'
import type { LocalValidationRecord } from '../../shared/rigor'
import { isRecord, textoDe } from '../../shared/values'
import { api, baseName, dirName } from '../shell'

/** How many references are looked at, and among how many of the newest runs. */
export const LIMITE_DE_REVISOES = 200
const LIMITE_DE_EXECUCOES = 300
const CODE_OUTSIDE = 'path-forbidden'

/** Where people say that their references come from. */
export type ReferenceOrigin = LocalValidationRecord['referencia']

export interface ReferenceProvenance {
  caminho: string
  /** The model whose output somebody corrected to make it. */
  revisao?: string
  /** The run in whose folder it lies. */
  execucao?: { jobId: string; scriptId: string }
}

export interface ProvenanceReading {
  itens: ReferenceProvenance[]
  /** Some may be the outputs of runs of which nothing is known any more. */
  lacksHistory: boolean
}

/** Finds out how the reference files came about. */
export async function lerProcedencia(references: string[]): Promise<ProvenanceReading> {
  const [jobs, { userDataPath }] = await Promise.all([
    api.jobs.list(LIMITE_DE_EXECUCOES).catch((): JobRecord[] => []),
    api.app.info(),
  ])
  const itens: ReferenceProvenance[] = []
  for (const caminho of references.slice(0, LIMITE_DE_REVISOES)) {
    const run = jobs.find(({ jobDir }) => liesIn(caminho, jobDir))
    itens.push({
      caminho,
      revisao: (await reviewedModel(caminho)) || undefined,
      execucao: run && { jobId: run.id, scriptId: run.scriptId },
    })
  }
  // The list of runs is empty, too, when it can't be read.
  const runs = `${userDataPath}/jobs`
  return { itens, lacksHistory: itens.some(({ caminho, execucao }) => !execucao && liesIn(caminho, runs)) }
}

/** The record beside a mask says whose output it was. */
async function reviewedModel(mask: string): Promise<string> {
  const answer = await api.mask.readReview(mask)
  if (answer.ok) return textoDe(answer.data?.modelId)
  if (answer.code !== CODE_OUTSIDE) return ''
  for (const record of [`${withoutEnding(mask)}.revisao.json`, `${dirName(mask)}/revisao.json`]) {
    const text = await api.fs.readText(record)
    const modelId = text.ok ? modelIn(text.data) : ''
    if (modelId) return modelId
  }
  return ''
}

function modelIn(json: string): string {
  try {
    const record: unknown = JSON.parse(json)
    return isRecord(record) ? textoDe(record.modelId) : ''
  } catch {
    return ''
  }
}

/** What the references are worth for measuring a model, and the sentence that says so. */
export interface ReferenceVerdict {
  origem: ReferenceOrigin | 'saida-do-modelo'
  /** The model would be compared with itself. */
  circular: boolean
  /** The references began as a model's output, so the result looks better than it is. */
  inflada: boolean
  chave: TextKey
  /** The files that are the reason. */
  arquivos: string[]
  outroModelo?: string
}

/** What is found out counts for more than what is declared. */
export function lerReferencia(
  modelId: string,
  cartoes: string[],
  declared: ReferenceOrigin,
  itens: ReferenceProvenance[],
  references: string[],
  predictions: string[],
): ReferenceVerdict {
  const circular = (chave: TextKey, arquivos: string[]) =>
    ({ origem: 'saida-do-modelo', circular: true, inflada: false, chave, arquivos }) as const
  const inflada = (chave: TextKey, arquivos: string[], outroModelo?: string) =>
    ({ origem: 'revisada', circular: false, inflada: true, chave, arquivos, outroModelo }) as const

  const same = references.filter((path) => predictions.some((other) => mesmoCaminho(path, other)))
  if (same.length > 0) return circular('validar.referencia.circular_mesmo_arquivo', same)

  const outputs = itens.filter(({ execucao }) => execucao && cartoes.includes(execucao.scriptId))
  const untouched = outputs.filter(({ revisao }) => !revisao)
  if (untouched.length > 0) return circular('validar.referencia.circular_saida', pathsOf(untouched))

  const corrected = itens.filter(({ revisao }) => revisao === modelId)
  if (corrected.length + outputs.length > 0)
    return inflada('validar.referencia.inflada_texto', [...new Set(pathsOf([...corrected, ...outputs]))])

  const others = itens.filter(({ revisao }) => revisao)
  if (others.length > 0)
    return inflada('validar.referencia.inflada_outro', pathsOf(others), others[0]!.revisao)

  if (declared === 'revisada') return inflada('validar.referencia.inflada_texto', [])
  return {
    origem: declared,
    circular: false,
    inflada: false,
    chave: 'validar.referencia.limpa',
    arquivos: [],
  }
}

function mesmoCaminho(a: string, b: string): boolean {
  return plain(a) === plain(b)
}

/** The first three names: "a.nii, b.nii, c.nii…" */
export function nomes(paths: string[]): string {
  return paths.slice(0, 3).map(baseName).join(', ') + (paths.length > 3 ? '…' : '')
}

function pathsOf(itens: ReferenceProvenance[]): string[] {
  return itens.map(({ caminho }) => caminho)
}

function liesIn(path: string, folder: string): boolean {
  return plain(path).startsWith(`${plain(folder)}/`)
}

function plain(path: string): string {
  return path.replaceAll('\\', '/').replace(/\/+$/, '')
}
