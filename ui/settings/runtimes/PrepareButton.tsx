import { Button, navigate, ROUTES, useI18n } from '../../shell'

/** Leads back to the screen of the first start. */
export function PrepareButton({ primary = false }: { primary?: boolean }) {
  const { t } = useI18n()
  return (
    <Button
      variant={primary ? 'primary' : 'default'}
      title={t('preparo.acao.abrir_dica')}
      onClick={() => navigate(ROUTES.setup)}
    >
      {t('preparo.acao.abrir')}
    </Button>
  )
}
