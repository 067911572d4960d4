import { Button, useI18n } from '../../../shell'
import { adicionarSobreposicao, useOverlay } from '../../planes/overlay'
import { useView } from '../../planes/view'

export function AddOverlay() {
  const view = useView()
  const { t } = useI18n()
  return (
    <Button
      size="sm"
      variant="subtle"
      icon="⧉"
      title={t('nifti.sobreposicao.adicionar_dica')}
      loading={useOverlay(({ request }) => request !== null)}
      onClick={() => adicionarSobreposicao(view)}
    >
      {t('nifti.sobreposicao.adicionar')}
    </Button>
  )
}
