import { Button, baseName, classes, Group, Icon, IconButton, Select, Switch, Tag, useI18n } from '../../shell'
import { ColormapSelect, length } from '../kit'
import { Readout, useDicom, useDicomState, useLive } from './live'
import { FERRAMENTAS, isCt, spacingOf } from './measures'
import { screenDate } from './metadata'
import { followA } from './moves'
import { activePane, type DicomState, instanceOf, seriesOf, viewportOwner } from './state'
import type { ViewportAction } from './viewer'
import { autoWindow, CT_PRESETS, type DisplayWindow, defaultWindow, presetOf } from './window'
import './bars.css'

export function Toolbars() {
  const comparing = useDicomState((state) => state.comparando)
  return (
    <div className={classes('tools', comparing && 'comparing')}>
      <SeriesBar />
      <ImageBar />
    </div>
  )
}

/** Which series it is, and how its values are displayed. */
function SeriesBar() {
  const { t, tn } = useI18n()
  const series = useDicomState((state) => seriesOf(state, 'a'))
  if (!series) return null
  const { modality, seriesNumber, instances } = series
  return (
    <div className="wrap">
      <Caption />
      <Tag variant="mod" title={t('dicom.barra.modalidade')}>
        {modality}
      </Tag>
      {seriesNumber !== null && (
        <Tag title={t('dicom.barra.numero_serie')}>{t('dicom.barra.serie', { numero: seriesNumber })}</Tag>
      )}
      <Tag title={t('dicom.barra.instancias')}>{tn('dicom.imagens', instances.length)}</Tag>
      <span className="divider" />
      <WindowTools withPresets={isCt(series)} />
      <span className="divider" />
      <ColourTools />
      <span className="spacer" />
      <Group>
        <PanelSwitch panel="showSeriesPanel" name="series" icon="☰" />
        <PanelSwitch panel="showMedidas" name="medidas" icon="📐" />
        <PanelSwitch panel="showMeta" name="meta" icon="🧾" />
      </Group>
    </div>
  )
}

function Caption() {
  const dicom = useDicom()
  const { study } = useDicomState((state) => seriesOf(state, 'a'))!
  const about = `${study.description} · ${screenDate(study.date)}`
  const ref = useLive<HTMLElement>((element) => {
    const path = instanceOf(dicom.store.getState(), 'a')?.filePath ?? dicom.store.getState().path
    element.title = `${path}\n${about}`
  })
  return (
    <span className="caption cut" ref={ref}>
      <Icon>🩻</Icon>{' '}
      <b>
        <Readout text={(state) => baseName(instanceOf(state, 'a')?.filePath ?? state.path)} />
      </b>{' '}
      {about}
    </span>
  )
}

function WindowTools({ withPresets }: { withPresets: boolean }) {
  const { t } = useI18n()
  const dicom = useDicom()
  const preset = useDicomState((state) => presetOf(state.a.win)?.id ?? '')
  const empty = useDicomState((state) => !state.a.shown)
  const setWindow = (win: DisplayWindow) => dicom.store.setState(({ a }) => ({ a: { ...a, win } }))
  const choose = (id: string) => {
    const chosen = CT_PRESETS.find((row) => row.id === id)
    if (chosen) setWindow({ center: chosen.center, width: chosen.width })
  }
  const fromFrame = (windowOfFrame: typeof defaultWindow) => () => {
    const { shown } = dicom.store.getState().a
    if (shown) setWindow(windowOfFrame(shown.frame))
  }
  return (
    <>
      {t('dicom.comparar.janela')}
      {withPresets && (
        <Select
          size="sm"
          title={t('dicom.ct.titulo')}
          label={t('dicom.ct.titulo')}
          value={preset}
          options={[
            ['', t('dicom.ct.escolher')],
            ...CT_PRESETS.map(({ id, label }) => [id, t(label)] as const),
          ]}
          onChange={choose}
        />
      )}
      <Group>
        <Button
          size="sm"
          variant="subtle"
          title={t('dicom.janela.automatica_titulo')}
          disabled={empty}
          onClick={fromFrame(autoWindow)}
        >
          {t('dicom.janela.automatica')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          title={t('dicom.janela.cabecalho_titulo')}
          disabled={empty}
          onClick={fromFrame(defaultWindow)}
        >
          {t('dicom.janela.cabecalho')}
        </Button>
      </Group>
    </>
  )
}

function ColourTools() {
  const { t } = useI18n()
  const { store } = useDicom()
  const colormap = useDicomState((state) => state.colormap)
  const inverted = useDicomState((state) => state.extraInvert)
  return (
    <>
      <ColormapSelect
        size="sm"
        title={t('dicom.mapa_cor')}
        label={t('dicom.mapa_cor')}
        value={colormap}
        onChange={(colormap) => store.setState({ colormap })}
      />
      <IconButton
        size="sm"
        title={t(inverted ? 'dicom.tons.desfazer' : 'dicom.tons.inverter')}
        className={inverted ? 'active' : undefined}
        onClick={() => store.setState({ extraInvert: !inverted })}
      >
        {inverted ? '◐' : '◑'}
      </IconButton>
    </>
  )
}

interface PanelSwitchProps {
  panel: 'showSeriesPanel' | 'showMedidas' | 'showMeta'
  name: 'series' | 'medidas' | 'meta'
  icon: string
}

function PanelSwitch({ panel, name, icon }: PanelSwitchProps) {
  const { t } = useI18n()
  const { store } = useDicom()
  const shown = useDicomState((state) => state[panel])
  return (
    <IconButton
      size="sm"
      title={t(shown ? `dicom.painel.ocultar_${name}` : `dicom.painel.mostrar_${name}`)}
      className={shown ? 'active' : undefined}
      onClick={() => store.setState({ [panel]: !shown })}
    >
      {icon}
    </IconButton>
  )
}

/** How the picture lies, what is measured on it, and what it is compared with. */
function ImageBar() {
  const { t } = useI18n()
  const dicom = useDicom()
  const active = useDicomState(activePane)
  const comparing = useDicomState((state) => state.comparando)
  const fitted = useDicomState((state) => state[viewportOwner(state, active)].isFitted)
  const act = (action: ViewportAction) => () => dicom.acaoViewport(active, action)
  return (
    <div className="wrap">
      {comparing && (
        <Tag title={t('dicom.barra.painel_ativo_titulo')}>
          {t('dicom.barra.painel_ativo', { painel: active.toUpperCase() })}
        </Tag>
      )}
      <Group>
        <IconButton size="sm" title={t('dicom.acao.girar_esquerda')} onClick={act('girarE')}>
          ↺
        </IconButton>
        <IconButton size="sm" title={t('dicom.acao.girar_direita')} onClick={act('girarD')}>
          ↻
        </IconButton>
        <IconButton size="sm" title={t('dicom.acao.espelhar_h')} onClick={act('espelharH')}>
          ⇋
        </IconButton>
        <IconButton size="sm" title={t('dicom.acao.espelhar_v')} onClick={act('espelharV')}>
          ⇅
        </IconButton>
      </Group>
      <Group>
        <IconButton size="sm" title={t('dicom.acao.reduzir')} onClick={act('menos')}>
          −
        </IconButton>
        <Readout
          className="zoom"
          text={(state) => {
            const { zoom } = dicom.viewportOf(activePane(state)).getState().viewport
            return t('dicom.zoom.porcento', { valor: Math.round(zoom * 100) })
          }}
        />
        <IconButton size="sm" title={t('dicom.acao.ampliar')} onClick={act('mais')}>
          +
        </IconButton>
      </Group>
      <Group>
        <Button
          size="sm"
          variant="subtle"
          pressed={fitted}
          title={t('dicom.acao.ajustar_titulo')}
          onClick={act('ajustar')}
        >
          {t('dicom.acao.ajustar')}
        </Button>
        <Button size="sm" variant="subtle" title={t('dicom.acao.cem_titulo')} onClick={act('cem')}>
          {t('dicom.zoom.cem')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          icon="⟲"
          title={t('dicom.acao.reiniciar_titulo')}
          onClick={act('reiniciar')}
        >
          {t('dicom.acao.reiniciar')}
        </Button>
      </Group>
      <span className="divider" />
      <Tools />
      <PixelSize />
      <Comparison />
    </div>
  )
}

function Tools() {
  const { t } = useI18n()
  const { store } = useDicom()
  const ferramenta = useDicomState((state) => state.ferramenta)
  return (
    <Group className="measuring" label={t('dicom.ferramenta.grupo')}>
      {FERRAMENTAS.map(({ id, icon, label }) => (
        <Button
          key={id}
          size="sm"
          variant="subtle"
          icon={icon}
          pressed={id === ferramenta}
          aria-label={t(label)}
          title={t('dicom.ferramenta.titulo', { rotulo: t(label), dica: t(`${label}.dica`) })}
          onClick={() => store.setState({ ferramenta: id })}
        >
          <span>{t(label)}</span>
        </Button>
      ))}
    </Group>
  )
}

function PixelSize() {
  const { t } = useI18n()
  const size = useDicomState(pixelSize)
  return size ? (
    <Tag title={t('dicom.espacamento.titulo')}>{size} mm/px</Tag>
  ) : (
    <Tag variant="warn" title={t('dicom.espacamento.ausente_titulo')}>
      {t('dicom.espacamento.ausente')}
    </Tag>
  )
}

/** "0,449 × 0,449"; null when it is not known. */
function pixelSize(state: DicomState): string | null {
  const { x, y, conhecido } = spacingOf(seriesOf(state, 'a'), instanceOf(state, 'a'))
  return conhecido ? `${length(x, 3)} × ${length(y, 3)}` : null
}

function Comparison() {
  const { t } = useI18n()
  const { store } = useDicom()
  const comparando = useDicomState((state) => state.comparando)
  const set = (change: Partial<DicomState>) =>
    store.setState((state) => ({ ...change, ...followA({ ...state, ...change }) }))
  return (
    <span className="compare">
      <Switch
        label={t('dicom.comparar.ligar')}
        checked={comparando}
        onChange={(on) => set({ comparando: on })}
      />
      {comparando && (
        <>
          <span className="divider" />
          {t('dicom.comparar.sincronizar')}
          <Synchronised what="sincNavegacao" set={set} title={t('dicom.comparar.navegacao_titulo')}>
            {t('dicom.comparar.navegacao')}
          </Synchronised>
          <Synchronised what="sincZoom" set={set}>
            {t('dicom.comparar.zoom')}
          </Synchronised>
          <Synchronised what="sincJanela" set={set}>
            {t('dicom.comparar.janela')}
          </Synchronised>
        </>
      )}
    </span>
  )
}

interface SynchronisedProps {
  what: 'sincNavegacao' | 'sincZoom' | 'sincJanela'
  set(change: Partial<DicomState>): void
  title?: string
  children: string
}

function Synchronised({ what, set, title, children }: SynchronisedProps) {
  const checked = useDicomState((state) => state[what])
  return <Switch label={children} title={title} checked={checked} onChange={(on) => set({ [what]: on })} />
}
