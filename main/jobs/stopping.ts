import { log, t } from '../app'
import type { ActiveJob } from './active-job'
import { emitirLog } from './output'

/** From a polite request to a kill, once per job, whoever asks first. */
export function iniciarEscadaDeParada(job: ActiveJob): void {
  if (job.parando) return
  job.parando = true
  job.processo.stop(undefined, ({ degrau }, index) => {
    // The first step was announced by who asked for the stop.
    if (index > 0) {
      emitirLog(
        job,
        'warn',
        t(degrau === 'forcar' ? 'execucao_r.parada_forcada' : 'execucao_r.parada_encerramento'),
      )
    }
    log.info(`[R] Execução ${job.registro.id} — degrau de parada`, degrau)
  })
}
