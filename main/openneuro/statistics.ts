import type { RepositoryStats } from '../../shared/openneuro'
import { messageOf } from '../../shared/result'
import { numeroOuNulo } from '../../shared/values'
import { createStore, dataOf, log, perHost } from '../app'
import { gql } from './client'
import { PARTICIPANTS_QUERY, PROBE_QUERY } from './queries'

const PARTICIPANTS_TTL_MS = 6 * 60 * 60_000
const DATASET_COUNT_TTL_MS = 24 * 60 * 60_000
const FIRST_BOUND = 2048
const COUNT_PROBE_CEILING = 65_536

const totals = createStore('openneuro-cache.json', {
  datasetCount: null as number | null,
  datasetCountAt: null as number | null,
  participants: null as number | null,
  participantsAt: null as number | null,
})
const probe = perHost(() => ({ isRunning: false }))

/** The repository's totals, as far as they are known. Those of the datasets are counted for the next call. */
export async function getStats(): Promise<RepositoryStats> {
  const datasets = numeroOuNulo(totals.get().datasetCount)
  if (!isFresh(totals.get().participantsAt, PARTICIPANTS_TTL_MS)) await refreshParticipants()
  if (!isFresh(totals.get().datasetCountAt, DATASET_COUNT_TTL_MS)) void refreshDatasetCount()
  return { datasets, participants: numeroOuNulo(totals.get().participants) }
}

function isFresh(time: number | null, lifeMs: number): boolean {
  return Number.isFinite(time) && Date.now() - time! < lifeMs
}

async function refreshParticipants(): Promise<void> {
  const answer = await gql(PARTICIPANTS_QUERY)
  const participants = answer.ok ? numeroOuNulo(answer.data.participantCount) : null
  if (!answer.ok) log.warn('[openneuro] não foi possível ler o total de participantes:', answer.error)
  if (participants === null) return
  totals.update((stored) => ({ ...stored, participants, participantsAt: Date.now() }))
}

async function refreshDatasetCount(): Promise<void> {
  const run = probe()
  if (run.isRunning) return
  run.isRunning = true
  try {
    const datasetCount = await countDatasets()
    totals.update((stored) => ({ ...stored, datasetCount, datasetCountAt: Date.now() }))
    log.info(`[openneuro] total de datasets públicos atualizado: ${datasetCount}`)
  } catch (error) {
    log.warn('[openneuro] contagem de datasets interrompida:', messageOf(error))
  } finally {
    run.isRunning = false
  }
}

/** The repository doesn't tell how many it has: the first place without a dataset is looked for. */
async function countDatasets(): Promise<number> {
  let upper = FIRST_BOUND
  while (upper <= COUNT_PROBE_CEILING && (await hasDatasetAt(upper))) upper *= 2
  let lower = upper > FIRST_BOUND ? upper / 2 : 0
  while (lower < upper) {
    const middle = Math.floor((lower + upper) / 2)
    if (await hasDatasetAt(middle)) lower = middle + 1
    else upper = middle
  }
  return lower
}

async function hasDatasetAt(offset: number): Promise<boolean> {
  const after = offset ? Buffer.from(JSON.stringify({ offset })).toString('base64') : null
  const { datasets } = dataOf(await gql(PROBE_QUERY, { after })) as { datasets?: { edges?: unknown[] } }
  return (datasets?.edges?.length ?? 0) > 0
}
