import { Group, IconButton, Select, useI18n } from '../../shell'
import { MAX_FPS, MIN_FPS } from './film'
import { LiveSlider, Readout, useDicom, useDicomState } from './live'
import { aplicarInstancia, aplicarQuadro, passoQuadro, selectSeries, stepInstance, toggleCine } from './moves'
import { type Film, imageCount, quadroPedido, quadroTotal, seriesOf } from './state'

/** What moves through the images, and the frames, on display. */
export function FilmBars() {
  const comparing = useDicomState((state) => state.comparando)
  const hasFrames = useDicomState((state) => quadroTotal(state, 'a') > 1)
  return (
    <div className={comparing ? 'films comparing' : 'films'}>
      {hasFrames && <FrameBar />}
      <ImageFilmBar comparing={comparing} hasFrames={hasFrames} />
      {comparing && <PaneBBar />}
    </div>
  )
}

function FrameBar() {
  const { t } = useI18n()
  const { change } = useDicom()
  const total = useDicomState((state) => quadroTotal(state, 'a'))
  const isFirst = useDicomState((state) => quadroPedido(state, 'a') === 0)
  const isLast = useDicomState((state) => quadroPedido(state, 'a') === total - 1)
  return (
    <div className="film" title={t('dicom.quadro.explicacao', { total })}>
      <span className="what cut">{t('dicom.quadro.rotulo')}</span>
      <Group>
        <IconButton
          size="sm"
          title={t('dicom.quadro.anterior')}
          disabled={isFirst}
          onClick={() => change(passoQuadro, -1)}
        >
          ◀
        </IconButton>
        <PlayButton film="quadros" />
        <IconButton
          size="sm"
          title={t('dicom.quadro.proximo')}
          disabled={isLast}
          onClick={() => change(passoQuadro, 1)}
        >
          ▶
        </IconButton>
      </Group>
      <LiveSlider
        max={total - 1}
        title={t('dicom.quadro.percorrer')}
        aria-label={t('dicom.quadro.aria')}
        at={(state) => quadroPedido(state, 'a')}
        onMove={(index) => change(aplicarQuadro, index)}
      />
      <Readout
        className="now"
        text={(state) => t('dicom.quadro.indicador', { indice: quadroPedido(state, 'a') + 1, total })}
      />
      <Speed film="quadros" />
    </div>
  )
}

function ImageFilmBar({ comparing, hasFrames }: { comparing: boolean; hasFrames: boolean }) {
  const { t } = useI18n()
  const { change } = useDicom()
  const series = useDicomState((state) => seriesOf(state, 'a'))
  const total = useDicomState((state) => imageCount(state, 'a'))
  const isFirst = useDicomState((state) => state.a.instanceIndex === 0)
  const isLast = useDicomState((state) => state.a.instanceIndex >= total - 1)
  const name = comparing && series ? ` ${series.modality} · ${series.seriesDescription} (${total})` : ''
  return (
    <div className="film">
      {(comparing || hasFrames) && (
        <span className="what cut" title={name || undefined}>
          {comparing && <b>A</b>}
          {hasFrames && !comparing ? t('dicom.quadro.rotulo_instancia') : name}
        </span>
      )}
      <Group>
        <IconButton
          size="sm"
          title={t('dicom.cine.anterior')}
          disabled={isFirst}
          onClick={() => change(stepInstance, 'a', -1)}
        >
          ◀
        </IconButton>
        <PlayButton film="imagens" disabled={total < 2} />
        <IconButton
          size="sm"
          title={t('dicom.cine.proxima')}
          disabled={isLast}
          onClick={() => change(stepInstance, 'a', 1)}
        >
          ▶
        </IconButton>
      </Group>
      <LiveSlider
        max={Math.max(0, total - 1)}
        disabled={total < 2}
        title={t('dicom.cine.percorrer')}
        aria-label={t('dicom.cine.imagem_aria')}
        at={(state) => state.a.instanceIndex}
        onMove={(index) => change(aplicarInstancia, 'a', index)}
      />
      <Readout className="now" text={(state) => `${state.a.instanceIndex + 1} / ${total}`} />
      <Speed film="imagens" />
    </div>
  )
}

function PaneBBar() {
  const { t } = useI18n()
  const { change } = useDicom()
  const list = useDicomState((state) => state.seriesList)
  const index = useDicomState((state) => state.b.seriesIndex)
  const total = useDicomState((state) => imageCount(state, 'b'))
  const isFirst = useDicomState((state) => state.b.instanceIndex === 0)
  const isLast = useDicomState((state) => state.b.instanceIndex >= total - 1)
  const synchronised = useDicomState((state) => state.sincNavegacao)
  return (
    <div className="film">
      <span className="what">
        <b>B</b>
        <Select
          size="sm"
          title={t('dicom.comparar.serie_b_titulo')}
          label={t('dicom.comparar.serie_b_aria')}
          value={index}
          options={list.map(({ modality, seriesDescription, instances }, i) => [
            i,
            `${modality} · ${seriesDescription} (${instances.length})`,
          ])}
          onChange={(index) => change(selectSeries, 'b', index)}
        />
      </span>
      <Group>
        <IconButton
          size="sm"
          title={t('dicom.comparar.anterior_b')}
          disabled={isFirst}
          onClick={() => change(stepInstance, 'b', -1)}
        >
          ◀
        </IconButton>
        <IconButton
          size="sm"
          title={t('dicom.comparar.proxima_b')}
          disabled={isLast}
          onClick={() => change(stepInstance, 'b', 1)}
        >
          ▶
        </IconButton>
      </Group>
      <LiveSlider
        max={Math.max(0, total - 1)}
        disabled={total < 2}
        title={t('dicom.comparar.percorrer_b')}
        aria-label={t('dicom.comparar.imagem_b_aria')}
        at={(state) => state.b.instanceIndex}
        onMove={(at) => change(aplicarInstancia, 'b', at)}
      />
      <Readout className="now" text={(state) => `${state.b.instanceIndex + 1} / ${total}`} />
      <span className="cut">
        {t(synchronised ? 'dicom.comparar.sincronizada' : 'dicom.comparar.independente')}
      </span>
    </div>
  )
}

const KEYS = { imagens: 'cine', quadros: 'quadro' } as const

function PlayButton({ film, disabled }: { film: Film; disabled?: boolean }) {
  const { t } = useI18n()
  const { change } = useDicom()
  const playing = useDicomState((state) => state.film === film)
  return (
    <IconButton
      size="sm"
      className={playing ? 'active' : undefined}
      title={t(`dicom.${KEYS[film]}.${playing ? 'pausar' : 'reproduzir'}`)}
      disabled={disabled}
      onClick={() => change(toggleCine, film)}
    >
      {playing ? '❚❚' : '▶'}
    </IconButton>
  )
}

const SPEEDS = { imagens: 'fps', quadros: 'quadrosFps' } as const

function Speed({ film }: { film: Film }) {
  const { t } = useI18n()
  const { store } = useDicom()
  const speed = useDicomState((state) => state[SPEEDS[film]])
  return (
    <span className="rate">
      <span>{t(`dicom.${KEYS[film]}.velocidade`)}</span>
      <input
        type="range"
        className="slider"
        min={MIN_FPS}
        max={MAX_FPS}
        value={speed}
        title={t(`dicom.${KEYS[film]}.fps_titulo`)}
        aria-label={t(`dicom.${KEYS[film]}.fps_titulo`)}
        onChange={(event) => store.setState({ [SPEEDS[film]]: event.target.valueAsNumber })}
      />
      <span>{t(`dicom.${KEYS[film]}.fps`, { n: speed })}</span>
    </span>
  )
}
