import { Component, type ReactNode } from 'react'
import { useI18n } from './i18n'
import { Button, Empty } from './kit'

interface BoundaryProps {
  /** Leaves what can't be drawn. */
  onClose?: () => void
  children: ReactNode
}

/** Takes the place of what it holds when that can't be drawn: without it, one error would empty the whole window. */
export class Boundary extends Component<BoundaryProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override render() {
    const { onClose, children } = this.props
    return this.state.failed ? (
      <NotDrawn onRetry={() => this.setState({ failed: false })} onClose={onClose} />
    ) : (
      children
    )
  }
}

function NotDrawn({ onRetry, onClose }: { onRetry: () => void; onClose?: () => void }) {
  const { t } = useI18n()
  return (
    <Empty
      icon="⚠️"
      title={t('aviso.tela.nao_mostrada')}
      action={
        <>
          <Button variant="primary" onClick={onRetry}>
            {t('acao.tentar_novamente')}
          </Button>
          {onClose && <Button onClick={onClose}>{t('acao.fechar')}</Button>}
        </>
      }
    >
      {t('aviso.tela.nao_mostrada_texto')}
    </Empty>
  )
}
