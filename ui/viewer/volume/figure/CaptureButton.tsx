import { Button, useI18n } from '../../../shell'
import { useView, useViewState } from '../../planes/view'
import { capturarVista, useCapture } from './capture'

export function CaptureButton() {
  const view = useView()
  const { t } = useI18n()
  return (
    <Button
      size="sm"
      variant="subtle"
      icon="📷"
      title={t('nifti.captura.dica')}
      disabled={useViewState((state) => state.mode === '3d')}
      loading={useCapture((state) => state.capturando)}
      onClick={() => capturarVista(view)}
    >
      {t('nifti.captura.botao')}
    </Button>
  )
}
