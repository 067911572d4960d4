import { type PointerEvent, useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Chave } from '../../../shared/i18n'
import {
  Alert,
  Button,
  Field,
  Group,
  getColormap,
  IconButton,
  Loading,
  listenToKeys,
  number,
  Scroll,
  Select,
  Switch,
  sci,
  Tag,
  useI18n,
  useOneAtATime,
} from '../../shell'
import { Bench, Colorbar, ColormapSelect, NotOpened, Slider, useCanvas } from '../kit'
import type { ViewerProps } from '../panel'
import { Sides } from '../solid/Sides'
import { gravarFigura } from './figure'
import type { SourceBenchData } from './load'
import { desenharCurvas, desenharSensores, eixoDeTempo, paraTempo, TEMA_PALCO } from './panels'
import { limitesDeCor } from './series'
import {
  ampliar,
  carregar,
  createSources,
  girar,
  irAoTempo,
  irPara,
  mostrarMapa,
  type Sources,
  type SourcesState,
  VELOCIDADES,
} from './state'
import { avisosDeFonte, ELETRODOS_MINIMOS } from './warnings'
import './sources.css'

/** A map of where in the brain a signal arose: with its limits first, then over time. */
export function SourceBench({ path, displayed, inUse }: ViewerProps) {
  const { t } = useI18n()
  const [sources] = useState(() => createSources(path))
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads the file again
  useEffect(() => {
    const ended = new AbortController()
    carregar(sources, ended.signal)
    return () => ended.abort()
  }, [sources, attempt])
  const opening = useStore(sources, (state) => state.opening)
  if (opening.state === 'loading') return <Loading text={t('bancada.carregando')} />
  if (opening.state === 'failed') {
    return (
      <NotOpened
        title={t('bancada.erro.titulo')}
        reason={opening.reason}
        path={path}
        onRetry={() => setAttempt((count) => count + 1)}
      />
    )
  }
  return <Opened sources={sources} data={opening.data} displayed={displayed} inUse={inUse} />
}

interface PartProps {
  sources: Sources
  data: SourceBenchData
}

function Opened({ sources, data, displayed, inUse }: PartProps & Pick<ViewerProps, 'displayed' | 'inUse'>) {
  const { t } = useI18n()
  usePlayer(sources, data, displayed)
  useEffect(() => (inUse ? followKeys(sources, data) : undefined), [sources, data, inUse])
  const part = { sources, data }
  return (
    <div className="sources">
      <div className="tools">
        <div>
          <Heading {...part} />
        </div>
      </div>
      <Bench title={t('bancada.titulo')} controls={<Controls {...part} />}>
        <Limits data={data} />
        <Panels {...part} />
        <Player {...part} />
        <Keys {...part} />
      </Bench>
    </div>
  )
}

function Heading({ sources, data }: PartProps) {
  const { t } = useI18n()
  const instante = useStore(sources, (state) => state.instante)
  const { malha, serie, meta, nomeDaMalha, emIndice } = data
  const n = serie.nInstantes
  const times = { k: instante + 1, n, t: serie.tempos[instante]!.toFixed(4) }
  return (
    <>
      <span className="heading">
        <b>{t('bancada.titulo')}</b>{' '}
        <span className="faint">
          {t('bancada.barra.malha', {
            ...{ arquivo: nomeDaMalha, vertices: number(malha.nVertices), instantes: number(n) },
          })}
        </span>
      </span>
      {meta.metodo && <Tag variant="mod">{meta.metodo}</Tag>}
      {meta.unidade && <Tag>{meta.unidade}</Tag>}
      <span className="spacer" />
      <span className="time">
        {emIndice ? t('bancada.tempo.em_indice', { k: instante }) : t('bancada.tempo.instante', times)}
      </span>
    </>
  )
}

/** Above the picture: whoever sees the map first believes it. */
function Limits({ data }: Pick<PartProps, 'data'>) {
  const { t, tn } = useI18n()
  const { meta, motivoSemTempo } = data
  const { nEletrodos, razaoSubdeterminacao: ratio } = meta
  return (
    <Scroll className="limits">
      <div className="section-head">
        <h2>{t('bancada.limite.titulo')}</h2>
        {nEletrodos === null ? (
          <Tag variant="warn">{t('bancada.limite.eletrodos_desconhecidos')}</Tag>
        ) : (
          <Tag variant={nEletrodos < ELETRODOS_MINIMOS ? 'err' : 'mod exact'}>
            {tn('bancada.limite.eletrodos', nEletrodos)}
          </Tag>
        )}
        {ratio !== null && (
          <Tag variant="warn">{t('bancada.limite.razao_curta', { razao: number(Math.round(ratio)) })}</Tag>
        )}
        <span className="small dim">{t('bancada.limite.resolucao_curta')}</span>
      </div>
      <Alert kind="warning" title={t('bancada.limite.destaque')}>
        {avisosDeFonte(meta)
          .filter(({ grave }) => grave)
          .map(({ chave, valores }) => (
            <p key={chave}>{t(chave, valores as never)}</p>
          ))}
      </Alert>
      {motivoSemTempo && (
        <Alert title={t('bancada.sem_serie.titulo')}>
          {t(motivoSemTempo)} {t('bancada.sem_serie.texto')}
        </Alert>
      )}
    </Scroll>
  )
}

function Panels({ sources, data }: PartProps) {
  const { t, tn } = useI18n()
  const eixo = useMemo(() => eixoDeTempo(data), [data])
  const instante = useStore(sources, (state) => state.instante)
  const panel = { data, eixo, tema: TEMA_PALCO }
  const sensors = useCanvas((...at) => desenharSensores(...at, panel), [data])
  const curves = useCanvas((...at) => desenharCurvas(...at, panel), [data])
  const { serie, resumo, sensores, posicoes } = data
  // It moves twenty times a second, while the traces stay.
  const along = (serie.tempos[instante]! - eixo.inicio) / (eixo.fim - eixo.inicio)
  const cursor = <i className="cursor" style={{ left: `${100 * along}%` }} />
  const [most] = posicoes
  const value = serie.valores[instante * serie.nPos + resumo.pico.posicao]!
  const place =
    most && most.x !== null
      ? t('bancada.curva.posicao', { x: number(most.x), y: number(most.y), z: number(most.z) })
      : t('bancada.curva.sem_coordenada')
  const drag = (event: PointerEvent<HTMLElement>) => {
    if (event.type === 'pointerdown') event.currentTarget.setPointerCapture(event.pointerId)
    else if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    const { left, width } = event.currentTarget.getBoundingClientRect()
    irAoTempo(sources, paraTempo(event.clientX - left, eixo, width))
  }
  const dragged = { onPointerDown: drag, onPointerMove: drag }
  return (
    <div
      className="panels"
      ref={(element) => {
        sources.stage = element
      }}
    >
      <div className="scene time" {...dragged}>
        <canvas ref={sensors} />
        {cursor}
        <span className="name">{t('bancada.painel.sensores')}</span>
        <span className="read">
          {sensores.length ? (
            <>
              <span>{tn('bancada.sensores.canais', sensores.length)}</span>
              <span className="cut" title={t('bancada.sensores.legenda')}>
                {t('bancada.sensores.legenda')}
              </span>
            </>
          ) : (
            <span>{t('bancada.sensores.ausentes')}</span>
          )}
        </span>
      </div>
      <MapScene sources={sources} data={data} />
      <div className="scene time" {...dragged}>
        <canvas ref={curves} />
        {cursor}
        <span className="name">{t('bancada.painel.curvas')}</span>
        <span className="read">
          <span className="cut" title={place}>
            {place}
          </span>
          <span>{t('bancada.curva.valor', { valor: sci(value) })}</span>
        </span>
      </div>
    </div>
  )
}

function MapScene({ sources, data }: PartProps) {
  const { t } = useI18n()
  const { instante, modoEscala, limiar, mapaCor, zoom, guinada, inclinacao } = useStore(sources)
  const map = useCanvas(
    (context) => mostrarMapa(sources, context),
    [data, instante, modoEscala, limiar, mapaCor, zoom, guinada, inclinacao],
  )
  const [min, max] = useLimits(sources, data)
  const drag = (event: PointerEvent<HTMLElement>) => {
    if (event.type === 'pointerdown') event.currentTarget.setPointerCapture(event.pointerId)
    else if (event.currentTarget.hasPointerCapture(event.pointerId)) {
      girar(sources, event.movementX, event.movementY)
    }
  }
  return (
    <div className="scene" onPointerDown={drag} onPointerMove={drag}>
      <canvas ref={map} />
      <span className="name">{t('bancada.painel.mapa')}</span>
      <Sides camera={sources.camera} />
      <span className="read">
        <span>{t('bancada.mapa.dica')}</span>
        <span>{t('bancada.mapa.escala_atual', { min: sci(min), max: sci(max) })}</span>
      </span>
    </div>
  )
}

/** Of the colours. While they are fixed, what shows them needn't be drawn at each instant. */
function useLimits(sources: Sources, { serie }: SourceBenchData) {
  return useStore(
    sources,
    useShallow(({ modoEscala, instante }) => limitesDeCor(serie, modoEscala, instante)),
  )
}

/** Advances the instant while it plays, and the bench is seen. */
function usePlayer(sources: Sources, { serie }: SourceBenchData, displayed: boolean) {
  const tocando = useStore(sources, (state) => state.tocando)
  const velocidade = useStore(sources, (state) => state.velocidade)
  useEffect(() => {
    if (!tocando || !displayed || serie.nInstantes < 2) return
    const next = () => sources.setState(({ instante }) => ({ instante: (instante + 1) % serie.nInstantes }))
    const timer = setInterval(next, Math.max(16, Math.round(1000 / velocidade)))
    return () => clearInterval(timer)
  }, [sources, serie, tocando, velocidade, displayed])
}

function followKeys(sources: Sources, { serie, resumo }: SourceBenchData): () => void {
  return listenToKeys(({ key, shiftKey }) => {
    const { instante } = sources.getState()
    const step = shiftKey ? 10 : 1
    const actions: Record<string, () => void> = {
      ArrowRight: () => irPara(sources, instante + step),
      ArrowLeft: () => irPara(sources, instante - step),
      Home: () => irPara(sources, 0),
      End: () => irPara(sources, serie.nInstantes - 1),
      ' ': () => sources.setState(({ tocando }) => ({ tocando: !tocando })),
      p: () => irPara(sources, resumo.pico.instante),
    }
    return actions[key.length === 1 ? key.toLowerCase() : key]
  })
}

function Player({ sources, data }: PartProps) {
  const { t } = useI18n()
  const instante = useStore(sources, (state) => state.instante)
  const tocando = useStore(sources, (state) => state.tocando)
  const velocidade = useStore(sources, (state) => state.velocidade)
  const count = data.serie.nInstantes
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
        title={t(tocando ? 'bancada.acao.parar' : 'bancada.acao.tocar')}
        disabled={disabled}
        onClick={() => sources.setState({ tocando: !tocando })}
      >
        {tocando ? '⏸' : '▶'}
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
        value={velocidade}
        options={VELOCIDADES.map((n) => [n, t('bancada.acao.velocidade_valor', { n })])}
        onChange={(next) => sources.setState({ velocidade: next })}
      />
      <Button
        size="sm"
        variant="subtle"
        title={t('bancada.acao.ir_ao_pico_titulo')}
        onClick={() => irPara(sources, data.resumo.pico.instante)}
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

function Keys({ sources, data }: PartProps) {
  const { t } = useI18n()
  const hasTime = data.serie.nInstantes > 1
  const [ms, setMs] = useState(0)
  useEffect(() => {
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
          {ms ? t('bancada.desempenho.ms', { ms: ms.toFixed(2) }) : t('bancada.desempenho.medindo')}
        </span>
      )}
    </div>
  )
}

function Controls({ sources, data }: PartProps) {
  const { t } = useI18n()
  const { modoEscala, limiar, mapaCor } = useStore(
    sources,
    useShallow(({ modoEscala, limiar, mapaCor }) => ({ modoEscala, limiar, mapaCor })),
  )
  const [min, max] = useLimits(sources, data)
  return (
    <>
      <section>
        <h3>{t('bancada.escala.rotulo')}</h3>
        <Select
          label={t('bancada.escala.rotulo')}
          value={modoEscala}
          options={(['fixa', 'instante'] as const).map((mode) => [mode, t(`bancada.escala.${mode}`)])}
          onChange={(mode) => sources.setState({ modoEscala: mode })}
        />
        <p className={modoEscala === 'instante' ? 'warn' : undefined}>
          {t(`bancada.escala.aviso_${modoEscala}`)}
        </p>
        <ColormapSelect
          label={t('bancada.cor.rotulo')}
          value={mapaCor}
          onChange={(name) => sources.setState({ mapaCor: name })}
        />
        <Colorbar colormap={getColormap(mapaCor)} />
        <div className="ends">
          <span>{sci(min)}</span>
          <span>{sci(max)}</span>
        </div>
        <Slider
          label={t('bancada.limiar.curto')}
          name={t('bancada.limiar.rotulo', { pct: Math.round(100 * limiar) })}
          max={95}
          value={Math.round(100 * limiar)}
          text={`${Math.round(100 * limiar)}%`}
          onMove={(percent) => sources.setState({ limiar: percent / 100 })}
        />
      </section>
      <section>
        <h3>{t('bancada.limite.titulo')}</h3>
        <ul className="notes">
          {avisosDeFonte(data.meta)
            .filter(({ grave }) => !grave)
            .map(({ chave, valores }) => (
              <li key={chave}>{t(chave, valores as never)}</li>
            ))}
          <li>{t('bancada.limite.projecao')}</li>
        </ul>
      </section>
      <FigureForm sources={sources} />
    </>
  )
}

const SWITCHES = [
  ['capEscala', 'bancada.captura.escala'],
  ['capProcedencia', 'figura.procedencia.modo'],
] as const satisfies (readonly [keyof SourcesState, Chave])[]

function FigureForm({ sources }: Pick<PartProps, 'sources'>) {
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  const state = useStore(
    sources,
    useShallow(({ capEscopo, capFundo, capAmpliacao, capEscala, capProcedencia, capLegenda }) => ({
      ...{ capEscopo, capFundo, capAmpliacao, capEscala, capProcedencia, capLegenda },
    })),
  )
  return (
    <section>
      <h3>{t('bancada.captura.titulo')}</h3>
      <Field label={t('bancada.captura.escopo')}>
        <Select
          title={t('bancada.captura.escopo_dica')}
          value={state.capEscopo}
          options={(['cerebro', 'montagem'] as const).map((each) => [
            each,
            t(`bancada.captura.escopo_${each}`),
          ])}
          onChange={(capEscopo) => sources.setState({ capEscopo })}
        />
      </Field>
      <div className="two">
        <Field label={t('bancada.captura.fundo')}>
          <Select
            value={state.capFundo}
            options={(['branco', 'transparente', 'tela'] as const).map((each) => [
              each,
              t(`bancada.captura.fundo_${each}`),
            ])}
            onChange={(capFundo) => sources.setState({ capFundo })}
          />
        </Field>
        <Field label={t('bancada.captura.ampliacao')}>
          <Select
            value={state.capAmpliacao}
            options={[1, 2, 3, 4].map((times) => [times, `${times}×`])}
            onChange={(capAmpliacao) => sources.setState({ capAmpliacao })}
          />
        </Field>
      </div>
      {SWITCHES.map(([name, key]) => (
        <Switch
          key={name}
          label={t(key)}
          disabled={name === 'capEscala' && state.capEscopo !== 'cerebro'}
          checked={state[name]}
          onChange={(on) => sources.setState({ [name]: on } as Pick<SourcesState, typeof name>)}
        />
      ))}
      <p className="faint">{t('figura.procedencia.dica')}</p>
      <Field label={t('bancada.captura.legenda')}>
        <input
          className="input"
          placeholder={t('bancada.captura.legenda_espaco')}
          value={state.capLegenda}
          onChange={({ target }) => sources.setState({ capLegenda: target.value })}
        />
      </Field>
      <p className="faint">{t('bancada.captura.procedencia')}</p>
      <Button
        icon="📷"
        title={t('bancada.captura.dica')}
        loading={busy}
        onClick={() => run(() => gravarFigura(sources))}
      >
        {t('bancada.captura.salvar')}
      </Button>
    </section>
  )
}
