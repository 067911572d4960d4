import { type CSSProperties, useMemo } from 'react'
import { Button, IconButton, number, Switch, sci, useI18n } from '../../shell'
import { length, Slider, sample } from '../kit'
import { useView } from '../planes/view'
import { useEditor } from '../segmentation/state'
import { construirCoresRotulo, corDaTabela } from './colours'
import { referenceStep } from './stage'
import {
  alternarRotulo,
  coloursOf,
  SEM_CORTES,
  type Solid,
  setCorte,
  setJanela,
  solidOf,
  useSolid,
} from './state'
import { TransferSection } from './TransferSection'
import { textureText } from './VolumeRender'

/** How the solid is drawn. */
export function SolidTab() {
  return (
    <>
      <TransferSection />
      <WindowSection />
      <ClipSection />
      <LabelSection />
      <LightSection />
      <QualitySection />
      <InfoSection />
    </>
  )
}

function WindowSection() {
  const view = useView()
  const { t } = useI18n()
  const { min, max } = view.volume.stats
  const { low, high } = useSolid((state) => state.janela)
  const span = max - min
  const range = { min, max, step: span > 0 ? span / 1000 : 0.001 }
  // Diffusivities lie around a billionth.
  const apart = span > 0 ? Math.min(1e-6, span * 1e-6) : 1e-6
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.janela.titulo')}</h3>
        <span className="spacer" />
        <Button size="sm" variant="subtle" onClick={() => setJanela(view, { low: min, high: max })}>
          {t('volume3d.janela.cheia')}
        </Button>
      </div>
      <Slider
        label={t('volume3d.janela.inferior')}
        {...range}
        value={low}
        text={sample(low)}
        onMove={(value) => setJanela(view, { low: Math.min(value, high - apart), high })}
      />
      <Slider
        label={t('volume3d.janela.superior')}
        {...range}
        value={high}
        text={sample(high)}
        onMove={(value) => setJanela(view, { low, high: Math.max(value, low + apart) })}
      />
    </section>
  )
}

const AXES = ['x', 'y', 'z'] as const

function ClipSection() {
  const view = useView()
  const { t } = useI18n()
  const active = useSolid((state) => state.cortesAtivos)
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.corte.titulo')}</h3>
        <span className="spacer" />
        {active && (
          <Button size="sm" variant="subtle" onClick={() => solidOf(view).setState({ cortes: SEM_CORTES })}>
            {t('volume3d.corte.reiniciar')}
          </Button>
        )}
        <Switch
          label={t('volume3d.corte.ativar')}
          title={t('volume3d.corte.dica')}
          checked={active}
          onChange={(cortesAtivos) => solidOf(view).setState({ cortesAtivos })}
        />
      </div>
      {active && AXES.map((name, axis) => <ClipPlane key={name} name={name} axis={axis} />)}
    </section>
  )
}

function ClipPlane({ name, axis }: { name: (typeof AXES)[number]; axis: number }) {
  const view = useView()
  const { t } = useI18n()
  const { ligado, invertido, pos } = useSolid((state) => state.cortes[axis]!)
  const extent = useSolid((state) => state.preparado?.extensao[axis])
  const plane = t(`volume3d.corte.eixo_${name}`)
  return (
    <div className="line cut-plane">
      <label className="choice">
        <input
          type="checkbox"
          checked={ligado}
          onChange={({ target }) => setCorte(view, axis, { ligado: target.checked })}
        />
        {plane}
      </label>
      <input
        className="slider"
        type="range"
        aria-label={plane}
        min={0}
        max={1}
        step={0.005}
        value={pos}
        disabled={!ligado}
        onChange={({ target }) => setCorte(view, axis, { pos: target.valueAsNumber })}
      />
      <span>
        {extent === undefined
          ? '—'
          : t('volume3d.corte.posicao', { mm: length(pos * extent, 1), total: length(extent, 0) })}
      </span>
      <IconButton
        size="sm"
        title={t('volume3d.corte.inverter')}
        pressed={invertido}
        onClick={() => setCorte(view, axis, { invertido: !invertido })}
      >
        ↔
      </IconButton>
    </div>
  )
}

function LabelSection() {
  const view = useView()
  const { t } = useI18n()
  useSolid((state) => state.contador)
  const shown = useSolid((state) => state.mostrarRotulos)
  const opacity = useSolid((state) => state.opacidadeRotulo)
  const texture = useSolid((state) => state.preparado)
  if (!texture?.rotulos) {
    return (
      <section>
        <h3>{t('volume3d.rotulos.titulo')}</h3>
        <p className="small faint">{t('volume3d.rotulos.sem_dados')}</p>
      </section>
    )
  }
  const { valoresRotulo } = texture
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.rotulos.titulo')}</h3>
        <span className="faint small">
          {t('volume3d.rotulos.quantidade', { n: number(valoresRotulo.length) })}
        </span>
        <span className="spacer" />
        <Switch
          label={t('volume3d.rotulos.ativar')}
          checked={shown}
          onChange={(mostrarRotulos) => solidOf(view).setState({ mostrarRotulos })}
        />
      </div>
      {shown && (
        <Slider
          label={t('volume3d.rotulos.opacidade')}
          min={0}
          max={1}
          step={0.01}
          value={opacity}
          text={`${number(100 * opacity)}%`}
          onMove={(opacidadeRotulo) => solidOf(view).setState({ opacidadeRotulo })}
        />
      )}
      {shown && valoresRotulo.length > 0 && <Legend ids={valoresRotulo} />}
    </section>
  )
}

function Legend({ ids }: { ids: number[] }) {
  const view = useView()
  const { t } = useI18n()
  const segments = useEditor(({ estado }) => estado?.segmentos)
  const statistics = useEditor((state) => state.estatisticas)
  const hidden = useSolid((state) => state.ocultos)
  const colours = useMemo(() => construirCoresRotulo(ids, coloursOf(segments)), [ids, segments])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would hold something to fill in
    <div className="legend" role="group" aria-label={t('volume3d.rotulos.legenda')}>
      {ids.map((id) => {
        const voxels = statistics.find((each) => each.id === id)?.voxels
        return (
          <button
            key={id}
            type="button"
            style={{ '--colour': corDaTabela(colours, id) } as CSSProperties}
            aria-pressed={!hidden.has(id)}
            title={t(hidden.has(id) ? 'volume3d.rotulos.mostrar_um' : 'volume3d.rotulos.ocultar_um')}
            onClick={() => alternarRotulo(view, id)}
          >
            <i />
            <span className="cut">
              {segments?.find((segment) => segment.id === id)?.nome || t('volume3d.rotulos.sem_nome', { id })}
            </span>
            {voxels ? <span>{t('volume3d.rotulos.voxels', { n: number(voxels) })}</span> : null}
          </button>
        )
      })}
    </div>
  )
}

const LIGHTS = [
  { name: 'ambiente', min: 0, max: 1, step: 0.01, decimals: 2 },
  { name: 'difusa', min: 0, max: 1.5, step: 0.01, decimals: 2 },
  { name: 'especular', min: 0, max: 1, step: 0.01, decimals: 2 },
  { name: 'brilho', min: 4, max: 120, step: 1, decimals: 0 },
] as const

function LightSection() {
  const view = useView()
  const { t } = useI18n()
  const lit = useSolid((state) => state.iluminar)
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.luz.titulo')}</h3>
        <span className="spacer" />
        <Switch
          label={t('volume3d.luz.ativar')}
          title={t('volume3d.luz.dica')}
          checked={lit}
          onChange={(iluminar) => solidOf(view).setState({ iluminar })}
        />
      </div>
      {lit && LIGHTS.map((light) => <Light key={light.name} {...light} />)}
    </section>
  )
}

function Light({ name, decimals, ...range }: (typeof LIGHTS)[number]) {
  const view = useView()
  const { t } = useI18n()
  const value = useSolid((state) => state[name])
  return (
    <Slider
      label={t(`volume3d.luz.${name}`)}
      {...range}
      value={value}
      text={number(value, decimals)}
      onMove={(value) => solidOf(view).setState({ [name]: value } as Pick<Solid, typeof name>)}
    />
  )
}

function QualitySection() {
  const view = useView()
  const { t } = useI18n()
  const factor = useSolid((state) => state.fatorPasso)
  const voxel = useSolid((state) => state.preparado?.voxel)
  const mm = voxel ? length(referenceStep(voxel) * factor, 2) : '—'
  return (
    <section>
      <h3>{t('volume3d.qualidade.titulo')}</h3>
      <Slider
        label={t('volume3d.qualidade.passo')}
        min={0.2}
        max={2}
        step={0.05}
        value={factor}
        text={`${mm} mm`}
        onMove={(fatorPasso) => solidOf(view).setState({ fatorPasso })}
      />
      <p className="small faint">
        {t('volume3d.qualidade.passo_dica', { fator: number(factor, 2), mm })}{' '}
        {t('volume3d.qualidade.interacao_dica')}
      </p>
    </section>
  )
}

function InfoSection() {
  const { dims, stats } = useView().volume
  const { t } = useI18n()
  const texture = useSolid((state) => state.preparado)
  const textureKey = useSolid(textureText)
  const across = ([x, y, z]: readonly [number, number, number], decimals: number) => ({
    x: length(x, decimals),
    y: length(y, decimals),
    z: length(z, decimals),
  })
  return (
    <section>
      <h3>{t('volume3d.info.titulo')}</h3>
      <ul className="mono small dim facts">
        <li>{t('volume3d.info.dimensoes', across(dims, 0))}</li>
        {texture && (
          <>
            <li>{t('volume3d.info.grade', across(texture.grade, 0))}</li>
            <li>{t('volume3d.info.voxel', across(texture.voxel, 2))}</li>
            <li>{t('volume3d.info.extensao', across(texture.extensao, 0))}</li>
          </>
        )}
        <li>{t('volume3d.info.faixa', { min: sci(stats.min), max: sci(stats.max) })}</li>
        <li>{t(textureKey)}</li>
      </ul>
    </section>
  )
}
