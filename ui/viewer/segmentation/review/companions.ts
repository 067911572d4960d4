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
  anterior: EarlierReview | null
}

export interface EarlierReview {
  registro: MaskReviewRecord
  /** null when nothing says which mask the record is of. */
  mascara: string | null
}

export async function findCompanions(proposta: string): Promise<Companions> {
  const [probabilityMap, suggestedReview, { ok }, anterior] = await Promise.all([
    firstWhere(candidatosDeProbabilidade(proposta), existe),
    destinoLivre(proposta),
    api.mask.readReview(proposta),
    earlierReview(proposta),
  ])
  return { probabilityMap, suggestedReview, isForbidden: !ok, anterior }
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

/** The newest that there is of this proposal. */
async function earlierReview(proposta: string): Promise<EarlierReview | null> {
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
  const newest = found.sort((a, b) => b.registro.quando.localeCompare(a.registro.quando))[0]
  return newest ?? lerRevisao(proposta, null)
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
