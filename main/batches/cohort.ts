/*
 * Finds the cohort that a batch runs on. The cohort service is asked first, and its answer passes
 * through as it is; when it throws or knows no such id, the old JSON file is searched. Only that
 * file's content goes through the parsers, which bring loosely typed data into the same shape.
 * Storage that can't be read is logged and ends as null, not as an exception.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Cohort, CohortParticipant, CohortSession } from '../../shared/cohorts'
import { messageOf } from '../../shared/result'
import { isRecord, lista, textoDe } from '../../shared/values'
import { codeOf, log, paths } from '../app'
import { obter } from '../cohorts'

/** What a batch asks of a cohort: older ones hold no more. */
export interface BatchCohort extends Pick<Cohort, 'nome' | 'rootPath'> {
  participantes: Pick<CohortParticipant, 'id' | 'sessoes'>[]
}

/** Null when there is none. */
export async function carregarCoorte(id: string): Promise<BatchCohort | null> {
  try {
    const coorte = await obter(id)
    if (coorte) return coorte
  } catch (error) {
    log.warn('[lote] Serviço de coortes indisponível; caindo para o arquivo:', messageOf(error))
  }
  // Also reached when the service works but has no cohort of this id, so one that exists in the
  // old file alone is still found.
  return readOldCohort(id)
}

/** From the one file that held all cohorts before each had a journal. */
async function readOldCohort(id: string): Promise<BatchCohort | null> {
  let stored: unknown
  try {
    stored = JSON.parse(await readFile(join(paths.userDataDir(), 'coortes.json'), 'utf8'))
  } catch (error) {
    // A missing file is normal and stays out of the log; broken JSON or a refused read is worth a
    // warning.
    if (codeOf(error) !== 'ENOENT') log.warn('[lote] Arquivo de coortes ilegível:', messageOf(error))
    return null
  }
  // Three layouts are accepted: a list under `coortes` or `itens`, a bare array, or an object
  // whose members are the cohorts. With { "a": { "id": "a" } } neither key exists, so `list` is
  // undefined and the object's values become the candidates.
  const list = isRecord(stored) ? (stored.coortes ?? stored.itens) : stored
  const candidates = Array.isArray(list) ? list : isRecord(stored) ? Object.values(stored) : []
  const found = candidates.filter(isRecord).find((coorte) => coorte.id === id)
  return found ? parseOldCohort(found) : null
}

/** Participants without a name are left out. */
function parseOldCohort({ nome, rootPath, participantes }: Record<string, unknown>): BatchCohort {
  const participants = lista(participantes)
    .filter(isRecord)
    .map(({ id, sessoes }) => ({
      id: textoDe(id),
      sessoes: lista(sessoes).filter(isRecord).map(parseSession),
    }))
  return {
    nome: textoDe(nome),
    rootPath: textoDe(rootPath),
    participantes: participants.filter(({ id }) => id),
  }
}

function parseSession({ id, arquivos }: Record<string, unknown>): CohortSession {
  const files = Object.entries(isRecord(arquivos) ? arquivos : {})
  return {
    id: textoDe(id) || null,
    arquivos: Object.fromEntries(files.map(([papel, path]) => [papel, textoDe(path)])),
  }
}
