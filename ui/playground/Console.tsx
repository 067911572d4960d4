/*
 * Draws the console pane: a toolbar with the line count and its buttons, and below it either the
 * log or an empty notice. All state sits in the playground store, so Console passes nothing to Log
 * and each selects what it needs. The `following` flag joins the two: the log reports changes
 * through `onFollow`, and while it is false the toolbar marks the count as paused and offers a way
 * back to the end.
 */
import { ConsoleLog } from '../runs'
import { Button, Empty, useI18n } from '../shell'
import { forgetHistory } from './history'
import { MAX_LINHAS_CONSOLE } from './lines'
import { usePlayground } from './state'

/**
 * Clearing empties the lines and turns `following` back on in a single setState, so output that
 * comes after a clear is followed even if the log was paused before.
 */
export function Console() {
  const { t, tn } = useI18n()
  // Selects the length and not the array, so a new array of equal length does not draw the toolbar
  // again.
  const shown = usePlayground((state) => state.lines.length)
  const following = usePlayground((state) => state.following)
  const stored = usePlayground((state) => state.history.length)
  // The plural is settled here; when the log is paused, this finished text goes into the longer
  // one as `linhas`.
  const linhas = tn('playground.console.linhas', shown)
  return (
    <>
      <div className="toolbar thin">
        <span className="cut">
          <b>{t('playground.console.titulo')}</b> ·{' '}
          {following ? linhas : t('playground.console.linhas_pausada', { linhas })}
        </span>
        <span className="spacer" />
        {!following && (
          <Button
            size="sm"
            title={t('playground.console.ir_fim.dica')}
            onClick={() => usePlayground.setState({ following: true })}
          >
            {t('playground.console.ir_fim')}
          </Button>
        )}
        {stored > 0 && (
          <Button
            size="sm"
            variant="subtle"
            title={t('playground.console.historico.dica')}
            onClick={forgetHistory}
          >
            {tn('playground.console.historico', stored)}
          </Button>
        )}
        <Button
          size="sm"
          variant="subtle"
          disabled={shown === 0}
          onClick={() => usePlayground.setState({ lines: [], following: true })}
        >
          {t('playground.console.limpar')}
        </Button>
      </div>
      {shown > 0 ? (
        <Log />
      ) : (
        <Empty icon="🖥" title={t('playground.console.vazio.titulo')}>
          {t('playground.console.vazio.texto')}
        </Empty>
      )}
    </>
  )
}

/** Apart from the toolbar, which a flood of lines need not draw again. */
function Log() {
  const { t } = useI18n()
  const lines = usePlayground((state) => state.lines)
  const following = usePlayground((state) => state.following)
  return (
    <ConsoleLog
      lines={lines}
      maxLines={MAX_LINHAS_CONSOLE}
      following={following}
      onFollow={(follows) => usePlayground.setState({ following: follows })}
      label={t('playground.console.titulo')}
    />
  )
}
