import { useStore } from 'zustand'
import {
  Button,
  baseName,
  Group,
  IconButton,
  type IconButtonProps,
  Spinner,
  Switch,
  Tag,
  useI18n,
} from '../../shell'
import { Choice, descreverViewport, NumberField, type Plane, type Projection } from '../kit'
import { isReading } from '../planes/frames'
import { focusPlane, planeLabel, shownPlanes, useView, useViewState, type VolumeView } from '../planes/view'
import { CaptureButton } from './figure/CaptureButton'
import { ajustarPlano, ajustarTodos, reiniciarPlano, tamanhoReal, zoomByHand } from './fit'
import { MeasureTools } from './measure/MeasureTools'
import { AddOverlay } from './overlay/AddOverlay'
import { SOLID } from './places'

/** Above the planes: what is shown and how. The second line acts on the plane in focus. */
export function Toolbar() {
  const isSolid = useViewState((state) => state.mode === '3d')
  return (
    <div className="tools">
      <div className="wrap">
        <Modes />
        <span className="divider" />
        <Options />
        <AddOverlay />
        <CaptureButton />
        <span className="spacer" />
        <File />
      </div>
      {isSolid ? <SOLID.Tools /> : <PlaneTools />}
    </div>
  )
}

function PlaneTools() {
  return (
    <div className="wrap">
      <Transformations />
      <span className="divider" />
      <Composition />
      <span className="divider" />
      <MeasureTools />
      <span className="spacer" />
      <FitAll />
    </div>
  )
}

function Modes() {
  const view = useView()
  const { t } = useI18n()
  const mode = useViewState((state) => state.mode)
  const shown = shownPlanes(view, mode)
  return (
    <Group>
      <Choice
        chosen={shown.length > 1}
        disabled={view.planes.length < 3}
        title={t('nifti.vista.ortogonal_dica')}
        onClick={() => view.setState({ mode: 'ortho' })}
      >
        ⊞ 2×2
      </Choice>
      {view.planes.map((plane) => (
        <Choice
          key={plane}
          chosen={shown.length === 1 && shown[0] === plane}
          title={t('nifti.vista.unica_dica', { plano: t(planeLabel(view, plane)) })}
          onClick={() => view.setState({ mode: plane })}
        >
          {t(planeLabel(view, plane))}
        </Choice>
      ))}
      {view.planes.length === 3 && (
        <Choice
          chosen={mode === '3d'}
          title={t('nifti.vista.tridimensional_dica')}
          onClick={() => view.setState({ mode: '3d', tab: SOLID.tab })}
        >
          {t('nifti.vista.tridimensional')}
        </Choice>
      )}
    </Group>
  )
}

function Options() {
  const view = useView()
  const { t } = useI18n()
  return (
    <>
      <Switch
        label={t('nifti.opcao.interpolar')}
        title={t('nifti.opcao.interpolar_dica')}
        checked={useViewState((state) => state.interpolate)}
        onChange={(interpolate) => view.setState({ interpolate })}
      />
      <Switch
        label={t('nifti.opcao.cruz')}
        title={t('nifti.opcao.cruz_dica')}
        checked={useViewState((state) => state.showCrosshair)}
        onChange={(showCrosshair) => view.setState({ showCrosshair })}
      />
    </>
  )
}

function File() {
  const { volume, original } = useView()
  const { header, timePoints } = volume
  const { tn } = useI18n()
  return (
    <>
      {useViewState(isReading) && <Spinner />}
      <span className="cut faint roomy" title={original}>
        {baseName(original)}
      </span>
      <span className="roomy">
        <Tag>{header.datatypeName}</Tag>
      </span>
      {timePoints > 1 && <Tag>4D · {tn('nifti.barra.volumes', timePoints)}</Tag>}
    </>
  )
}

function Transformations() {
  const view = useView()
  const { t } = useI18n()
  const plane = useViewState((state) => focusPlane(view, state))
  const controls = view.viewports[plane]
  const flipH = useStore(controls, ({ viewport }) => viewport.flipH)
  const flipV = useStore(controls, ({ viewport }) => viewport.flipV)
  const { girarEsquerda, girarDireita, espelharH, espelharV } = controls.getState()
  return (
    <>
      <span className="focus-plane roomy" title={t('nifti.transformacao.plano_dica')}>
        {t('nifti.transformacao.plano')} <b>{t(planeLabel(view, plane))}</b>
      </span>
      <Group>
        <Sign sign="⟲" title={t('nifti.transformacao.girar_esquerda')} onClick={girarEsquerda} />
        <Sign sign="⟳" title={t('nifti.transformacao.girar_direita')} onClick={girarDireita} />
        <Sign sign="↔" title={t('nifti.transformacao.espelhar_h')} pressed={flipH} onClick={espelharH} />
        <Sign sign="↕" title={t('nifti.transformacao.espelhar_v')} pressed={flipV} onClick={espelharV} />
      </Group>
      <Group>
        <Sign
          sign="−"
          title={t('nifti.transformacao.reduzir')}
          onClick={() => zoomByHand(view, plane, 'afastar')}
        />
        <Sign
          sign="+"
          title={t('nifti.transformacao.ampliar')}
          onClick={() => zoomByHand(view, plane, 'aproximar')}
        />
        <Sign sign="⤢" title={t('nifti.transformacao.ajustar')} onClick={() => ajustarPlano(view, plane)} />
        <Button
          size="sm"
          variant="subtle"
          className="roomy"
          title={t('nifti.transformacao.tamanho_real')}
          onClick={() => tamanhoReal(view, plane)}
        >
          100%
        </Button>
        <Button
          size="sm"
          variant="subtle"
          title={t('nifti.transformacao.reiniciar_dica')}
          onClick={() => reiniciarPlano(view, plane)}
        >
          {t('nifti.transformacao.reiniciar')}
        </Button>
      </Group>
      <ViewportCaption plane={plane} />
      <Mirrored />
    </>
  )
}

function Sign({ sign, ...button }: Omit<IconButtonProps, 'children'> & { sign: string }) {
  return (
    <IconButton size="sm" {...button}>
      {sign}
    </IconButton>
  )
}

function ViewportCaption({ plane }: { plane: Plane }) {
  const { t } = useI18n()
  const caption = useStore(useView().viewports[plane], ({ viewport }) => descreverViewport(viewport))
  return (
    <span className="faint roomy" title={t('nifti.transformacao.estado_dica')}>
      {caption}
    </span>
  )
}

/** Whoever takes left for right operates on the wrong side. */
function Mirrored() {
  const view = useView()
  const { t } = useI18n()
  const isMirrored = {
    axial: useMirrored(view, 'axial'),
    coronal: useMirrored(view, 'coronal'),
    sagittal: useMirrored(view, 'sagittal'),
  }
  const planes = view.planes.filter((plane) => isMirrored[plane])
  if (planes.length === 0) return null
  const planos = planes.map((plane) => t(planeLabel(view, plane))).join(', ')
  return (
    <Tag variant="err" title={t('nifti.transformacao.espelhada_dica')}>
      ⚠ {t('nifti.transformacao.espelhada', { planos })}
    </Tag>
  )
}

function useMirrored(view: VolumeView, plane: Plane): boolean {
  return useStore(view.viewports[plane], ({ viewport }) => viewport.flipH || viewport.flipV)
}

const PROJECTIONS = [
  ['fatia', 'nifti.projecao.botao_fatia', null],
  ['maxima', 'nifti.projecao.botao_maxima', 'nifti.projecao.valor_maximo'],
  ['minima', 'nifti.projecao.botao_minima', 'nifti.projecao.valor_minimo'],
  ['media', 'nifti.projecao.botao_media', 'nifti.projecao.valor_medio'],
] as const satisfies [Projection, ...unknown[]][]

function Composition() {
  const view = useView()
  const { t } = useI18n()
  const current = useViewState((state) => state.projection)
  const wholeVolume = useViewState((state) => state.wholeVolume)
  return (
    <>
      <span className="roomy">{t('nifti.projecao.titulo')}</span>
      <Group>
        {PROJECTIONS.map(([projection, label, value]) => (
          <Choice
            key={projection}
            chosen={projection === current}
            title={
              value ? t('nifti.projecao.projetar_dica', { valor: t(value) }) : t('nifti.projecao.fatia_dica')
            }
            onClick={() => view.setState({ projection })}
          >
            {t(label)}
          </Choice>
        ))}
      </Group>
      {current !== 'fatia' && (
        <Switch
          label={t('nifti.info.volume_inteiro')}
          title={t('nifti.projecao.volume_inteiro_dica')}
          checked={wholeVolume}
          onChange={(wholeVolume) => view.setState({ wholeVolume })}
        />
      )}
      {current !== 'fatia' && !wholeVolume && <SlabThickness />}
    </>
  )
}

function SlabThickness() {
  const view = useView()
  const { t } = useI18n()
  const slabMm = useViewState((state) => state.slabMm)
  return (
    <span className="slab">
      <NumberField
        small
        label={t('nifti.projecao.espessura_aria')}
        title={t('nifti.projecao.espessura_dica')}
        value={slabMm}
        onCommit={(slabMm) => slabMm > 0 && view.setState({ slabMm })}
      />{' '}
      mm
    </span>
  )
}

function FitAll() {
  const view = useView()
  const { t } = useI18n()
  return (
    <Button
      size="sm"
      variant="subtle"
      className="roomy"
      title={t('nifti.transformacao.ajustar_todos_dica')}
      onClick={() => ajustarTodos(view)}
    >
      {t('nifti.transformacao.ajustar_todos')}
    </Button>
  )
}
