import { Button, tituloDoScript, useI18n, useStore } from '../shell'
import type { CardRequest } from './handover'

interface PrepareButtonProps {
  request: CardRequest
  onPrepare: (request: CardRequest) => void
}

/** Leads to the card that prepares files. */
export function PrepareButton({ request, onPrepare }: PrepareButtonProps) {
  const { t } = useI18n()
  const card = useStore(({ scripts }) => scripts.find(({ id }) => id === request.card))
  const cartao = card ? tituloDoScript(t, card) : request.card
  // What aligns a scan to a template wants the template first: handed over alone, the scan would take its place.
  const wantsTemplate = card !== undefined && card.inputs.min > request.files.length
  return (
    <Button
      size="sm"
      title={t(wantsTemplate ? 'aplicar_ia.acao.alinhar_dica' : 'aplicar_ia.acao.preparar_dica', { cartao })}
      onClick={() => onPrepare(wantsTemplate ? { ...request, files: [] } : request)}
    >
      {t('aplicar_ia.acao.preparar', { cartao })}
    </Button>
  )
}
