import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { codeOf, log, paths } from '../app'
import { obter } from '../cohorts'

/** A cohort's record; of an older form, perhaps, whose parts nobody has checked. Null when there is none. */
export async function carregarCoorte(id: string): Promise<Record<string, unknown> | null> {
  try {
    const coorte = await obter(id)
    if (coorte) return { ...coorte }
  } catch (error) {
    log.warn('[lote] Serviço de coortes indisponível; caindo para o arquivo:', messageOf(error))
  }
  return readOldCohort(id)
}

/** From the one file that held all cohorts before each had a journal. */
async function readOldCohort(id: string): Promise<Record<string, unknown> | null> {
  let stored: unknown
  try {
    stored = JSON.parse(await readFile(join(paths.userDataDir(), 'coortes.json'), 'utf8'))
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') log.warn('[lote] Arquivo de coortes ilegível:', messageOf(error))
    return null
  }
  const list = isRecord(stored) ? (stored.coortes ?? stored.itens) : stored
  const candidates = Array.isArray(list) ? list : isRecord(stored) ? Object.values(stored) : []
  return candidates.filter(isRecord).find((coorte) => coorte.id === id) ?? null
}
