import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord, JobRequest } from '../../shared/jobs'
import { secretParameter } from '../../shared/scripts'
import { textoDe } from '../../shared/values'
import { Refusal, t } from '../app'
import { studySeed } from '../privacy'
import { parseScriptHeader } from '../scripts'
import { JOB_SCRIPT_FILE } from './folders'
import { neighbours } from './neighbours'
import { normalizarParametros, type ResolvedCode } from './preparation'

/** What the record says in place of a study's secret: where it came from. A run that is repeated sends that back. */
const TYPED = 'digitada'
const STUDY = 'estudo:'

interface SeparatedParameters {
  /** For the record, which may say where a secret came from. */
  params: Record<string, unknown>
  /** For the input file. */
  given: Record<string, unknown>
  /** For the process's environment alone. */
  secrets: Record<string, string>
}

export async function separateSecret(
  { scriptId, params: asked, projectId }: JobRequest,
  inputs: string[],
  { code, card }: ResolvedCode,
): Promise<SeparatedParameters> {
  const params = normalizarParametros(asked)
  // A removed card's code may still be on somebody's desk.
  const { derivedFrom } = card ?? parseScriptHeader(code)
  const name = secretParameter({ id: scriptId.trim(), derivedFrom })
  if (!name) return { params, given: params, secrets: {} }
  const { [name]: typed, ...given } = params
  const { origem, secret } = findSecret(textoDe(typed), projectId || neighbours.projectHolding(inputs))
  return { params: { ...given, [name]: origem }, given, secrets: secret ? { [name]: secret } : {} }
}

function findSecret(typed: string, projectId: string | null): { origem: string; secret: string } {
  if (typed === TYPED) throw new Refusal('SEGREDO_DIGITADO', t('erro.execucao_r.segredo_digitado'))
  if (typed.startsWith(STUDY)) {
    const secret = studySeed(typed.slice(STUDY.length))
    if (!secret) throw new Refusal('SEGREDO_PERDIDO', t('erro.execucao_r.segredo_perdido'))
    return { origem: typed, secret }
  }
  if (typed) return { origem: TYPED, secret: typed }
  if (!projectId) return { origem: '', secret: '' }
  return { origem: STUDY + projectId, secret: studySeed(projectId, 'criar')! }
}

/** Whether a run is one of the card that takes people's identities out of files, or of somebody's own form of it. */
export async function takesIdentitiesOut({ scriptId, jobDir }: JobRecord): Promise<boolean> {
  if (secretParameter({ id: scriptId })) return true
  const code = await readFile(join(jobDir, JOB_SCRIPT_FILE), 'utf8').catch(() => '')
  return secretParameter({ id: scriptId, derivedFrom: parseScriptHeader(code).derivedFrom }) !== null
}
