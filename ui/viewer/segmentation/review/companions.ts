import type { MaskReviewRecord } from '../../../../shared/rigor'
import { api } from '../../../shell'
import { candidatosDeProbabilidade, revisedNames, separarExtensaoNifti } from './names'
import { parseRecord, withoutRecord } from './stored-record'
import { caminhoDaTabela } from './volume-table'

/** What lies beside a proposal. */
export interface Companions {
  probabilityMap: string | null
  /** Where the next review is saved; null when all names are taken. */
  suggestedReview: string | null
  /** No record may be kept in this folder, so no review either. */
  isForbidden: boolean
  /** The newest first, and before all others those that somebody has signed. */
  anteriores: EarlierReview[]
}

export interface EarlierReview {
  registro: MaskReviewRecord
  /** null when nothing says which mask the record is of. */
  mascara: string | null
}

export async function findCompanions(proposta: string): Promise<Companions> {
  const [probabilityMap, suggestedReview, { ok }, anteriores] = await Promise.all([
    firstWhere(candidatosDeProbabilidade(proposta), existe),
    destinoLivre(proposta),
    api.mask.readReview(proposta),
    earlierReviews(proposta),
  ])
  return { probabilityMap, suggestedReview, isForbidden: !ok, anteriores }
}

/**
 * The first name of which neither the mask, nor its table, nor its record is there, other than those known to be
 * taken. What can't be asked about counts as free: whoever writes there must not replace anything.
 */
export function destinoLivre(proposta: string, taken: readonly string[] = []): Promise<string | null> {
  return firstWhere(revisedNames(proposta), async (mascara) => {
    if (taken.includes(mascara)) return false
    const files = [mascara, caminhoDaTabela(mascara), recordPath(mascara)]
    return !(await Promise.all(files.map(existe))).includes(true)
  })
}

async function earlierReviews(proposta: string): Promise<EarlierReview[]> {
  const reviews = await Promise.all(
    revisedNames(proposta).map(async (mascara) => {
      const mask = await api.fs.stat(mascara)
      if (!mask.ok) return null
      const known = (await existe(recordPath(mascara))) ? await lerRevisao(mascara, mascara) : null
      // The application ended between the two, or the record was damaged since.
      return known ?? { registro: withoutRecord(mask.data.modifiedAt), mascara }
    }),
  )
  const found = reviews.filter((review) => review !== null)
  found.sort((a, b) => b.registro.quando.localeCompare(a.registro.quando))
  const isSigned = ({ registro }: EarlierReview) => registro.segmentos.length > 0
  const all = [...found.filter(isSigned), ...found.filter((one) => !isSigned(one))]
  const beside = all.length > 0 ? null : await lerRevisao(proposta, null)
  return beside ? [beside] : all
}

async function lerRevisao(path: string, mascara: string | null): Promise<EarlierReview | null> {
  const answer = await api.mask.readReview(path)
  const registro = answer.ok && answer.data && parseRecord(answer.data)
  return registro ? { registro, mascara } : null
}

function recordPath(mascara: string): string {
  return `${separarExtensaoNifti(mascara).base}.revisao.json`
}

async function existe(path: string): Promise<boolean> {
  return (await api.fs.stat(path)).ok
}

async function firstWhere(
  paths: readonly string[],
  isIt: (path: string) => Promise<boolean>,
): Promise<string | null> {
  for (const path of paths) if (await isIt(path)) return path
  return null
}
