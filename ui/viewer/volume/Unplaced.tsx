import { useState } from 'react'
import { Alert, Button, useI18n } from '../../shell'
import { isPlaced } from '../planes/grids'
import { useView } from '../planes/view'

/** Whoever takes left for right operates on the wrong side: that nobody knows is said above the planes. */
export function Unplaced() {
  const { volume } = useView()
  const { t } = useI18n()
  const [closed, setClosed] = useState(false)
  if (closed || isPlaced(volume)) return null
  return (
    <Alert
      kind="warning"
      title={t('nifti.lados_desconhecidos.titulo')}
      action={<Button onClick={() => setClosed(true)}>{t('acao.fechar')}</Button>}
    >
      {t('nifti.lados_desconhecidos.texto')}
    </Alert>
  )
}
