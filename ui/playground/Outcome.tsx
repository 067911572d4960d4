/*
 * Shows what the commands produced in three tabs: the gallery of plots, the last result and the
 * assistant. The active tab is kept in the playground store, and only its panel is mounted.
 * Switching tabs therefore drops a panel's local state, such as an enlarged plot, while whatever
 * is in a store survives.
 */
import { Alert, duration, Empty, Scroll, Tabs, Tag, useI18n } from '../shell'
import { PainelAssistente } from './assistant/PainelAssistente'
import { Plots } from './Plots'
import { type PanelTab, usePlayground } from './state'

/** What came of the commands: their plots, and the whole of the last answer. */
export function Outcome() {
  const { t } = useI18n()
  const active = usePlayground((state) => state.tab)
  const plots = usePlayground((state) => state.plots.length)
  return (
    <Tabs<PanelTab>
      label={t('playground.aba.nome')}
      active={active}
      onChange={(tab) => usePlayground.setState({ tab })}
      tabs={[
        { id: 'graficos', label: t('playground.aba.graficos'), badge: plots },
        { id: 'resultado', label: t('playground.aba.resultado') },
        { id: 'assistente', label: t('playground.assistente.aba') },
      ]}
    >
      {active === 'graficos' && <Plots />}
      {active === 'resultado' && <Result />}
      {active === 'assistente' && <PainelAssistente />}
    </Tabs>
  )
}

/** Only the pieces in sight are laid out: all lines of a long answer would take seconds. */
const PIECES = /(?:[^\n]*\n){1,200}|[^\n]+$/g

/**
 * PIECES cuts the output after at most 200 line breaks: 450 complete lines become spans of 200,
 * 200 and 50, and a last line without a break forms its own piece. Joined, the pieces give the
 * whole text again. The match cannot be null where it is used, since text that is not blank fits
 * one of the two alternatives.
 */
function Result() {
  const { t, tn } = useI18n()
  const result = usePlayground((state) => state.result)
  if (!result)
    return (
      <Empty icon="📄" title={t('playground.resultado.vazio.titulo')}>
        {t('playground.resultado.vazio.texto')}
      </Empty>
    )
  // The duration is raised to at least 1, so a command measured at 0 ms reads as 1. `error` and
  // `output` are tested separately: a result that has both shows both.
  const { ok, durationMs, plots, error, output } = result
  return (
    <Scroll className="scroll">
      <div className="result">
        <div className="tags">
          <Tag variant={ok ? 'ok' : 'err'}>
            {t(ok ? 'playground.resultado.ok' : 'playground.resultado.erro')}
          </Tag>
          <Tag>{duration(Math.max(1, durationMs))}</Tag>
          {plots.length > 0 && <Tag>{tn('playground.resultado.graficos', plots.length)}</Tag>}
        </div>
        {error && (
          <Alert kind="error" title={t('playground.resultado.erro_r')}>
            {error}
          </Alert>
        )}
        {output.trim() ? (
          <div className="code">
            <div className="box">
              <Scroll as="pre" className="output">
                {output.match(PIECES)!.map((piece, i) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: they are never reordered
                  <span key={i}>{piece}</span>
                ))}
              </Scroll>
            </div>
          </div>
        ) : (
          <p className="faint">{t('playground.resultado.sem_saida')}</p>
        )}
      </div>
    </Scroll>
  )
}
