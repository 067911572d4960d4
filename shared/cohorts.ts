export type CohortRecord = Record<string, unknown>

export interface BatchEvent {
  batchId: string
  tipo: 'estado' | 'item' | 'fim'
  batch: CohortRecord
  item?: CohortRecord
}
