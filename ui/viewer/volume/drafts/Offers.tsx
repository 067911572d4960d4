import { useEffect } from 'react'
import { useStore } from 'zustand'
import { Alert, Button, dateTime, useI18n } from '../../../shell'
import { useView } from '../../planes/view'
import { discard, draftsOf, followDrafts, recover } from './state'

/** Above the planes: unsaved work on this volume that the application ended with. */
export function DraftOffers() {
  const view = useView()
  const { t } = useI18n()
  const { offered, reading } = useStore(draftsOf(view).store)
  useEffect(() => followDrafts(view), [view])
  return offered.map((draft) => (
    <Alert
      key={draft.id}
      kind="warning"
      title={t(draft.kind === 'mask' ? 'nifti.rascunho.mascara' : 'nifti.rascunho.marcacoes')}
      action={
        <>
          <Button
            variant="primary"
            loading={reading === draft.id}
            disabled={reading !== null}
            onClick={() => recover(view, draft)}
          >
            {t('nifti.rascunho.recuperar')}
          </Button>
          <Button disabled={reading !== null} onClick={() => discard(view, draft)}>
            {t('nifti.rascunho.descartar')}
          </Button>
        </>
      }
    >
      {t('nifti.rascunho.texto', { quando: dateTime(draft.savedAt) })}
    </Alert>
  ))
}
