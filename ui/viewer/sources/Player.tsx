/*
 * Moves the shared instant, by a timer while playing and by buttons and a slider otherwise, and
 * shows how long a map takes to paint. Everything goes through the store: a button only flips
 * `isPlaying` or `speed`, and the effect in `usePlayer` answers by starting, replacing or stopping
 * its timer. The painting cost lies outside the store's state, so it is polled.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { Button, decimalDaTela, Group, IconButton, Select, useI18n } from '../../shell'
import { ampliar, irPara, type Sources, type SourcesProps, VELOCIDADES } from './state'

/** Advances the instant while it plays, and the bench is seen. */
export function usePlayer(sources: Sources, displayed: boolean) {
  const { nInstantes } = sources.data.serie
  const isPlaying = useStore(sources, (state) => state.isPlaying)
  const speed = useStore(sources, (state) => state.speed)
  useEffect(() => {
    // With fewer than two instants there is nothing to advance to, so no timer is started.
    if (!isPlaying || !displayed || nInstantes < 2) return
    // Takes the instant from the state at each tick, so a jump made during playback is carried on
    // from there and the effect need not depend on it. After the last instant it starts over: with
    // 5 instants, 4 is followed by 0.
    const next = () => sources.setState(({ instante }) => ({ instante: (instante + 1) % nInstantes }))
    // `speed` is in instants a second: 20 gives a tick every 50 ms. 100 would give 10 ms, which is
    // raised to 16.
    const timer = setInterval(next, Math.max(16, Math.round(1000 / speed)))
    // Runs before each restart too, so a change of speed never leaves two timers advancing the
    // same instant.
    return () => clearInterval(timer)
  }, [sources, nInstantes, isPlaying, speed, displayed])
}

/**
 * The step buttons pass on the neighbouring instant without looking at the ends, so `irPara`
 * receives -1 from the first one. The peak and zoom buttons stay enabled for a single map, since
 * neither needs a second instant.
 */
export function Player({ sources }: SourcesProps) {
  const { t } = useI18n()
  const instante = useStore(sources, (state) => state.instante)
  const isPlaying = useStore(sources, (state) => state.isPlaying)
  const speed = useStore(sources, (state) => state.speed)
  const count = sources.data.serie.nInstantes
  const disabled = count < 2
  return (
    <div className="player">
      <IconButton
        size="sm"
        title={t('bancada.acao.anterior')}
        disabled={disabled}
        onClick={() => irPara(sources, instante - 1)}
      >
        ◀
      </IconButton>
      <IconButton
        size="sm"
        title={t(isPlaying ? 'bancada.acao.parar' : 'bancada.acao.tocar')}
        disabled={disabled}
        onClick={() => sources.setState({ isPlaying: !isPlaying })}
      >
        {isPlaying ? '⏸' : '▶'}
      </IconButton>
      <IconButton
        size="sm"
        title={t('bancada.acao.proximo')}
        disabled={disabled}
        onClick={() => irPara(sources, instante + 1)}
      >
        ▶
      </IconButton>
      <input
        className="slider"
        type="range"
        aria-label={t('bancada.tempo.rotulo')}
        max={count - 1}
        disabled={disabled}
        value={instante}
        onChange={({ target }) => irPara(sources, target.valueAsNumber)}
      />
      <Select
        size="sm"
        label={t('bancada.acao.velocidade')}
        disabled={disabled}
        value={speed}
        options={VELOCIDADES.map((n) => [n, t('bancada.acao.velocidade_valor', { n })])}
        onChange={(next) => sources.setState({ speed: next })}
      />
      <Button
        size="sm"
        variant="subtle"
        title={t('bancada.acao.ir_ao_pico_titulo')}
        onClick={() => irPara(sources, sources.data.resumo.pico.instante)}
      >
        {t('bancada.acao.ir_ao_pico')}
      </Button>
      <Group>
        <IconButton size="sm" title={t('bancada.acao.reduzir')} onClick={() => ampliar(sources, 1 / 1.15)}>
          −
        </IconButton>
        <IconButton size="sm" title={t('bancada.acao.ampliar')} onClick={() => ampliar(sources, 1.15)}>
          +
        </IconButton>
      </Group>
    </div>
  )
}

/** What the keys do, and how long a picture takes. */
export function Keys({ sources }: SourcesProps) {
  const { t } = useI18n()
  // `showMap` measures only a change of instant, so a single map would never get a figure to show.
  const hasTime = sources.data.serie.nInstantes > 1
  const [ms, setMs] = useState(0)
  useEffect(() => {
    // Rounded to steps of 0.05, so that small changes don't render anew: 7.33 becomes 147 / 20 =
    // 7.35. Zero means nothing has been measured yet.
    const timer = setInterval(() => setMs(Math.round(20 * sources.cost.ms) / 20), 500)
    return () => clearInterval(timer)
  }, [sources])
  return (
    <div className="keys">
      <span className="cut" title={t('bancada.teclado.ajuda')}>
        {t('bancada.teclado.ajuda')}
      </span>
      {['←', '→', 'Shift', 'Home', 'End', 'P'].map((key) => (
        <kbd key={key}>{key}</kbd>
      ))}
      <span className="spacer" />
      {hasTime && (
        <span>
          {ms
            ? t('bancada.desempenho.ms', { ms: decimalDaTela(ms.toFixed(2)) })
            : t('bancada.desempenho.medindo')}
        </span>
      )}
    </div>
  )
}
