import { useEffect, useState } from 'react'
import type { ModelCatalogEntry } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import { api } from '../shell'

/** What people have measured of a model themselves. */
export function useValidations({ id }: ModelCatalogEntry): LocalValidationRecord[] {
  const [records, setRecords] = useState<LocalValidationRecord[]>([])
  useEffect(() => {
    let wanted = true
    api.validation.list(id).then((answer) => wanted && answer.ok && setRecords(answer.data))
    return () => {
      wanted = false
    }
  }, [id])
  return records
}
