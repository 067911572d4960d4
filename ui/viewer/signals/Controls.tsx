import type { DisplayFilters } from '../../../shared/signals'
import {
  Button,
  decimal,
  Group,
  IconButton,
  number,
  Select,
  Switch,
  sci,
  shortened,
  Tag,
  useI18n,
} from '../../shell'
import { algumFiltroAtivo, descreverFiltros, FILTROS_DESLIGADOS } from './filters'
import { curtoTipo } from './kinds'
import {
  ajustarGanho,
  autoGain,
  fitAll,
  gotoTime,
  irParaEvento,
  neighbouringEvent,
  setLane,
  setWindowSeconds,
  stepWindow,
} from './moves'
import { clock } from './scale'
import { MONTAGEM_AJUDA, MONTAGES, rotuloMontagem } from './traces'
import { ALL, currentScale, maxStart, traceByScale, traceGain, useSignal, useSignalState } from './view'

const WINDOW_OPTIONS = [1, 5, 10, 20, 30, 60]

/** Through time and markers, and below how the traces are shown. */
export function Controls() {
  return (
    <div className="tools">
      <div>
        <Time />
        <span className="divider" />
        <Events />
      </div>
      <div className="wrap">
        <MontageChoice />
        <span className="divider" />
        <Filters />
        <span className="divider" />
        <Scale />
        <span className="divider" />
        <Lanes />
        <span className="spacer" />
        <SpectrumSwitch />
      </div>
    </div>
  )
}

function Time() {
  const view = useSignal()
  const { t } = useI18n()
  const start = useSignalState((state) => state.start)
  const windowSeconds = useSignalState((state) => state.windowSeconds)
  const last = useSignalState((state) => maxStart(view, state))
  const end = Math.min(view.recording.durationSeconds, start + windowSeconds)
  const buttons = [
    ['⏮', 'inicio', start <= 0, () => gotoTime(view, 0)],
    ['◀', 'anterior', start <= 0, () => stepWindow(view, -1)],
    ['▶', 'proxima', start >= last, () => stepWindow(view, 1)],
    ['⏭', 'fim', start >= last, () => gotoTime(view, last)],
  ] as const
  return (
    <>
      <Group label={t('sinal.nav.grupo_aria')}>
        {buttons.map(([sign, name, disabled, go]) => (
          <IconButton key={name} size="sm" title={t(`sinal.nav.${name}`)} disabled={disabled} onClick={go}>
            {sign}
          </IconButton>
        ))}
      </Group>
      <input
        type="range"
        className="slider"
        aria-label={t('sinal.nav.deslizador_aria')}
        aria-valuetext={clock(start)}
        min={0}
        max={Math.max(last, 0.001)}
        step={Math.max(0.05, windowSeconds / 20)}
        value={Math.min(start, last)}
        disabled={last === 0}
        onChange={({ target }) => gotoTime(view, target.valueAsNumber)}
      />
      <span className="now" title={t('sinal.nav.trecho_titulo')}>
        {clock(start)} → {clock(end)}
      </span>
      <span className="divider" />
      <span className="labelled">
        <span>{t('sinal.janela.rotulo')}</span>
        <Select
          size="sm"
          label={t('sinal.janela.aria')}
          value={windowSeconds}
          options={WINDOW_OPTIONS.map((seconds) => [seconds, `${seconds} s`])}
          onChange={(seconds) => setWindowSeconds(view, seconds)}
        />
      </span>
    </>
  )
}

function Events() {
  const view = useSignal()
  const { t } = useI18n()
  const type = useSignalState((state) => state.eventoTipo)
  const types = useSignalState(() => view.tiposDeEvento())
  const count = useSignalState(() => view.annotations().length)
  // It stays chosen when the table that had it is removed.
  const isListed = type === ALL || types.some(([name]) => name === type)
  const hasBefore = useSignalState(() => neighbouringEvent(view, -1) !== undefined)
  const hasAfter = useSignalState(() => neighbouringEvent(view, 1) !== undefined)
  return (
    <>
      <span className="labelled">
        <span title={t('sinal.eventos.rotulo_titulo')}>{t('sinal.eventos.rotulo')}</span>
        <Select
          size="sm"
          label={t('sinal.eventos.tipo_aria')}
          value={type}
          options={[
            [ALL, t('sinal.eventos.todos_tipos', { n: count })],
            ...(isListed ? types : [[type, 0] as const, ...types]).map(
              ([type, count]) => [type, `${shortened(type, 40)} (${count})`] as const,
            ),
          ]}
          disabled={count === 0}
          onChange={(eventoTipo) => view.setState({ eventoTipo })}
        />
      </span>
      <Group label={t('sinal.eventos.grupo_aria')}>
        <IconButton
          size="sm"
          title={t('sinal.eventos.anterior')}
          disabled={!hasBefore}
          onClick={() => irParaEvento(view, -1)}
        >
          ⏪
        </IconButton>
        <IconButton
          size="sm"
          title={t('sinal.eventos.proximo')}
          disabled={!hasAfter}
          onClick={() => irParaEvento(view, 1)}
        >
          ⏩
        </IconButton>
      </Group>
    </>
  )
}

function MontageChoice() {
  const view = useSignal()
  const { t } = useI18n()
  const montagem = useSignalState((state) => state.montagem)
  return (
    <>
      <span className="labelled">
        <span>{t('sinal.montagem.rotulo')}</span>
        <Select
          size="sm"
          label={t('sinal.montagem.aria')}
          title={t(MONTAGEM_AJUDA[montagem])}
          value={montagem}
          options={MONTAGES.map((montage) => [montage, rotuloMontagem(t, montage)])}
          onChange={(montagem) => view.setState({ montagem })}
        />
      </span>
      {montagem === 'media-comum' && <Averaged />}
    </>
  )
}

/** The mean of a few electrodes is that of a region of the head: it shows when not all have been chosen. */
function Averaged() {
  const view = useSignal()
  const { t } = useI18n()
  const chosen = useSignalState(() => view.referencia().length)
  const total = view.referenceable.length
  if (chosen === total) return null
  return (
    <span className="faint" title={t('sinal.montagem.parte_titulo')}>
      {t('sinal.montagem.parte', { n: number(chosen), total: number(total) })}
    </span>
  )
}

const CORNERS = [
  ['passaAlta', 'pa', [0.1, 0.5, 1, 2, 5, 10]],
  ['passaBaixa', 'pb', [15, 30, 40, 70, 100, 200]],
  ['notch', 'notch', [50, 60]],
] as const satisfies [keyof DisplayFilters, string, number[]][]

function Filters() {
  const view = useSignal()
  const { t } = useI18n()
  const filtros = useSignalState((state) => state.filtros)
  return (
    <>
      <span title={`${t('sinal.filtros.rotulo_titulo')}. ${t('sinal.filtros.alcance')}`}>
        {t('sinal.filtros.rotulo')}
      </span>
      {CORNERS.map(([filter, key, corners]) => (
        <Select
          size="sm"
          key={filter}
          label={t(`sinal.filtros.${key}_aria`)}
          title={`${t(`sinal.filtros.${key}_titulo`)}. ${t('sinal.filtros.alcance')}`}
          value={filtros[filter] ?? 0}
          options={[
            [0, t(`sinal.filtros.${key}_nenhum`)],
            ...corners.map((hz) => [hz, t(`sinal.filtros.${key}`, { valor: decimal(`${hz}`) })] as const),
          ]}
          onChange={(hz) => view.setState({ filtros: { ...filtros, [filter]: hz || null } })}
        />
      ))}
      {algumFiltroAtivo(filtros) && (
        <>
          <Tag
            variant="warn"
            title={[
              descreverFiltros(t, filtros),
              t('sinal.filtros.alcance'),
              t('sinal.filtros.aviso_titulo'),
            ].join('\n')}
          >
            {t('sinal.filtros.exibicao')}
          </Tag>
          <IconButton
            size="sm"
            title={t('sinal.filtros.desligar')}
            onClick={() => view.setState({ filtros: FILTROS_DESLIGADOS })}
          >
            ✕
          </IconButton>
        </>
      )}
    </>
  )
}

function Scale() {
  const view = useSignal()
  const { t } = useI18n()
  const medida = useSignalState(() => currentScale(view))
  useSignalState(() => [...traceByScale(view).keys()].join('\n'))
  const drawn = traceByScale(view)
  const first = useSignalState(() => medida && traceByScale(view).get(medida))
  const gain = useSignalState((state) => first && traceGain(state, first))
  return (
    <>
      <span className="labelled">
        <span title={t('sinal.escala.rotulo_titulo')}>{t('sinal.escala.rotulo')}</span>
        <Select
          size="sm"
          label={t('sinal.escala.aria')}
          value={medida ?? ''}
          options={Array.from(drawn, ([medida, { tipo, unidade }]) => [
            medida,
            medida === tipo ? curtoTipo(t, tipo) : `${curtoTipo(t, tipo)} (${unidade})`,
          ])}
          disabled={!medida}
          onChange={(tipoEscala) => view.setState({ tipoEscala: tipoEscala || null })}
        />
      </span>
      <Group label={t('sinal.escala.grupo_aria')}>
        <IconButton
          size="sm"
          title={t('sinal.escala.menos')}
          disabled={!medida}
          onClick={() => ajustarGanho(view, 2)}
        >
          −
        </IconButton>
        <IconButton
          size="sm"
          title={t('sinal.escala.mais')}
          disabled={!medida}
          onClick={() => ajustarGanho(view, 0.5)}
        >
          +
        </IconButton>
      </Group>
      <span className="now" title={t('sinal.escala.rotulo_titulo')}>
        {first ? `${sci(gain, 3)} ${first.unidade}/div` : '—'}
      </span>
      <Button size="sm" variant="subtle" title={t('sinal.escala.auto_titulo')} onClick={() => autoGain(view)}>
        {t('sinal.escala.auto')}
      </Button>
    </>
  )
}

const LANE_STEP = 6

function Lanes() {
  const view = useSignal()
  const { t } = useI18n()
  const lane = useSignalState((state) => state.lane)
  return (
    <>
      <span className="labelled">
        <span title={t('sinal.espacamento.rotulo_titulo')}>{t('sinal.espacamento.rotulo')}</span>
        <Group label={t('sinal.espacamento.aria')}>
          <IconButton
            size="sm"
            title={t('sinal.espacamento.aproximar')}
            onClick={() => setLane(view, lane - LANE_STEP)}
          >
            −
          </IconButton>
          <IconButton
            size="sm"
            title={t('sinal.espacamento.afastar')}
            onClick={() => setLane(view, lane + LANE_STEP)}
          >
            +
          </IconButton>
        </Group>
      </span>
      <Button
        size="sm"
        variant="subtle"
        title={t('sinal.espacamento.ajustar_titulo')}
        onClick={() => fitAll(view)}
      >
        {t('sinal.espacamento.ajustar')}
      </Button>
    </>
  )
}

function SpectrumSwitch() {
  const view = useSignal()
  const { t } = useI18n()
  return (
    <Switch
      label={t('sinal.espectro.alternar')}
      checked={useSignalState((state) => state.mostrarEspectro)}
      onChange={(mostrarEspectro) => view.setState({ mostrarEspectro })}
    />
  )
}
