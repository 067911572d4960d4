import type { Artifact, JobEvent, JobRecord } from '../../shared/jobs'
import { emit } from '../app'
import { forList } from './records'

export function emitirEvento(event: JobEvent): void {
  emit('jobEvent', event)
}

/** As the list has it when a batch ran it: nobody looks at thousands of them. */
export function emitirEstado(record: JobRecord): void {
  emitirEvento({
    jobId: record.id,
    type: 'state',
    state: record.state,
    record: record.batchId ? forList(record) : record,
  })
}

/** An output that the interface hasn't heard of; those of batches stay in their records. */
export function announce({ id, batchId }: JobRecord, artifact: Artifact): void {
  if (!batchId) emitirEvento({ jobId: id, type: 'artifact', artifact })
}
