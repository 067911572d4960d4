import { Button, CodeBlock, Icon, useI18n } from '../shell'
import { EXEMPLO_BOAS_VINDAS } from './helpers'

export interface BoasVindasProps {
  rDisponivel: boolean
  iniciando: boolean
  onIniciar: () => void
  onUsarExemplo: () => void
}

export function BoasVindas({ rDisponivel, iniciando, onIniciar, onUsarExemplo }: BoasVindasProps) {
  const { t } = useI18n()
  return (
    <div className="welcome">
      <header>
        <Icon>🧪</Icon>
        <div>
          <h1>{t('playground.boasvindas.titulo')}</h1>
          <p className="dim">{t('playground.boasvindas.subtitulo')}</p>
        </div>
      </header>
      <p className="dim">
        {t('playground.boasvindas.texto.antes')} <b>{t('playground.boasvindas.texto.destaque')}</b>{' '}
        {t('playground.boasvindas.texto.depois')}
      </p>
      <CodeBlock label={t('playground.boasvindas.exemplo')} code={EXEMPLO_BOAS_VINDAS} />
      <div className="actions">
        <Button
          variant="primary"
          icon="▶"
          loading={iniciando}
          disabled={!rDisponivel}
          title={t(
            rDisponivel ? 'playground.boasvindas.iniciar.dica' : 'playground.boasvindas.iniciar.sem_r',
          )}
          onClick={onIniciar}
        >
          {t('playground.boasvindas.iniciar')}
        </Button>
        <Button onClick={onUsarExemplo}>{t('playground.boasvindas.copiar_exemplo')}</Button>
      </div>
      <p className="small faint">
        {t('playground.boasvindas.nota.antes')} <span className="mono">pg_ajuda()</span>{' '}
        {t('playground.boasvindas.nota.depois')}
      </p>
    </div>
  )
}
