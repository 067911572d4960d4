import type { JobEvent, JobRecord } from '../../shared/jobs'
import { emit } from '../app'

export function emitirEvento(event: JobEvent): void {
  emit('jobEvent', event)
}

export function emitirEstado(record: JobRecord): void {
  emitirEvento({ jobId: record.id, type: 'state', state: record.state, record })
}
