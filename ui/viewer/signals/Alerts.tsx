import { Alert, Button, baseName, number, useI18n } from '../../shell'
import { removerMarcacoes } from './readings'
import { MAX_DRAWN_CHANNELS, useSignal, useSignalState } from './view'

/** What there is to know before reading the traces. */
export function Alerts() {
  const view = useSignal()
  const { t, tn } = useI18n()
  const selected = useSignalState((state) => state.selected.length)
  const windowError = useSignalState((state) => state.traces.error)
  const marcacoes = useSignalState((state) => state.marcacoes)
  const isBipolar = useSignalState((state) => state.montagem === 'bipolar')
  const omitted = useSignalState(() => view.tracos().omitidos)
  const pairs = useSignalState(({ montagem, selected }) =>
    montagem === 'original' ? 0 : selected.filter((index) => view.pairs.has(index)).length,
  )
  return (
    <div className="notices">
      {view.recording.avisos?.map((notice) => (
        <Alert key={notice} kind="warning">
          {notice}
        </Alert>
      ))}
      {selected > MAX_DRAWN_CHANNELS && (
        <Alert kind="warning" title={t('sinal.limite.titulo')}>
          {t('sinal.limite.mensagem', { n: number(selected), maximo: MAX_DRAWN_CHANNELS })}
        </Alert>
      )}
      {windowError && (
        <Alert kind="error" title={t('sinal.erro.trecho_titulo')}>
          {windowError}
        </Alert>
      )}
      {marcacoes.state === 'falhou' && (
        <Alert
          kind="warning"
          title={t('sinal.marcacoes.erro_titulo')}
          action={
            <Button size="sm" variant="ghost" onClick={() => removerMarcacoes(view)}>
              {t('acao.fechar')}
            </Button>
          }
        >
          <p>{marcacoes.reason}</p>
          <p className="faint">{marcacoes.path}</p>
        </Alert>
      )}
      {marcacoes.state === 'lida' && marcacoes.descartadas > 0 && (
        <Alert title={t('sinal.marcacoes.descartadas_titulo')}>
          {tn('sinal.marcacoes.descartadas', marcacoes.descartadas, {
            n: number(marcacoes.descartadas),
            arquivo: baseName(marcacoes.path),
          })}
        </Alert>
      )}
      {isBipolar && omitted > 0 && (
        <Alert title={t('sinal.bipolar.titulo')}>{tn('sinal.bipolar.mensagem', omitted)}</Alert>
      )}
      {pairs > 0 && <Alert title={t('sinal.pares.titulo')}>{tn('sinal.pares.mensagem', pairs)}</Alert>}
    </div>
  )
}
