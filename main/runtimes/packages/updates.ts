import type { StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import type { PackageUpdateRequest } from '../../../shared/runtimes'
import { emit, log, t } from '../../app'
import { installPython } from '../python'
import { installPackages } from './installation'

const NAMES_TOLD = 6

/** Brings packages up to date; one that isn't there is installed. */
export async function updatePackages({
  ecosystem,
  names,
}: PackageUpdateRequest): Promise<IpcResult<StartedJob>> {
  const pacotes = names.slice(0, NAMES_TOLD).join(', ') + (names.length > NAMES_TOLD ? '…' : '')
  emit('packageProgress', {
    ecosystem,
    message: t('pacotes.progresso.atualizando', { n: names.length, pacotes }),
  })
  const answer = await (ecosystem === 'r' ? installPackages(names) : installPython(names))
  if (answer.ok) {
    const language = ecosystem === 'r' ? 'R' : 'Python'
    log.info(`[pacotes] Atualização ${language} iniciada (${names.join(', ')}).`)
  } else {
    const message = t('erro.pacotes.inicio_atualizacao_falhou', { detalhe: answer.error })
    emit('packageProgress', { ecosystem, message, done: true })
  }
  return answer
}
