import { Button, useI18n } from '../shell'

interface RevocableCellsProps {
  ativa: boolean
  onToggle: () => void
}

/** The last cells of what is undone and done again, but never erased. */
export function RevocableCells({ ativa, onToggle }: RevocableCellsProps) {
  const { t } = useI18n()
  return (
    <>
      <td>{t(ativa ? 'coorte.estado.ativa' : 'coorte.estado.revogada')}</td>
      <td>
        <Button size="sm" variant="subtle" onClick={onToggle}>
          {t(ativa ? 'coorte.acao.reverter' : 'coorte.acao.restaurar')}
        </Button>
      </td>
    </>
  )
}
