import { Button, tituloDoScript, useI18n, useStore } from '../shell'
import type { CardRequest } from './handover'

/** Leads to the card that prepares files. */
export function PrepareButton({ request, onPrepare }: { request: CardRequest; onPrepare: () => void }) {
  const { t } = useI18n()
  const card = useStore(({ scripts }) => scripts.find(({ id }) => id === request.card))
  const cartao = card ? tituloDoScript(t, card) : request.card
  return (
    <Button size="sm" title={t('aplicar_ia.acao.preparar_dica', { cartao })} onClick={onPrepare}>
      {t('aplicar_ia.acao.preparar', { cartao })}
    </Button>
  )
}
