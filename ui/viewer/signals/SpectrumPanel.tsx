import { type ReactNode, useMemo } from 'react'
import {
  Alert,
  Empty,
  Icon,
  IconButton,
  Loading,
  number,
  Select,
  Spinner,
  sci,
  Tag,
  useI18n,
} from '../../shell'
import { useCanvas } from '../kit'
import { descreverFiltros } from './filters'
import { curtoTipo, rotuloTipo, TIPOS } from './kinds'
import { paintSpectrogram, paintSpectrum, spectrogramPicture } from './paintSpectrum'
import {
  BANDAS,
  espectrograma,
  potenciaNaBanda,
  type Spectrogram,
  type WelchSpectrum,
  welch,
} from './spectrum'
import { type DisplayTrace, rotuloMontagem } from './traces'
import { useSignal, useSignalState } from './view'

const OPCOES_FMAX = [15, 30, 45, 60, 90, 128, 250]
/** Long enough to tell rhythms apart that lie half a hertz from each other; slow recordings are of slower things. */
const segmentOf = (rate: number) => Math.max(64, 2 * rate)
const COLUMNS = 260

/** The spectrum of the trace in focus, and how it changes over the window. */
export function PainelEspectro() {
  const view = useSignal()
  const { t } = useI18n()
  const traco = useSignalState(() => view.tracoFoco())
  const serie = useSignalState(() => view.serieEspectro())
  const fMax = useSignalState((state) => state.fMaxEspectro)
  const { loading, error } = useSignalState((state) => state.spectrum)
  const espectro = useMemo(() => serie && welch(serie.dados, serie.taxa, segmentOf(serie.taxa)), [serie])
  const temporal = useMemo(
    () => serie && espectrograma(serie.dados, serie.taxa, COLUMNS, fMax),
    [serie, fMax],
  )

  let body: ReactNode
  if (error)
    body = (
      <Alert kind="error" title={t('sinal.espectro.erro_titulo')}>
        {error}
      </Alert>
    )
  else if (!traco)
    body = (
      <Empty icon="📉" title={t('sinal.espectro.sem_foco_titulo')}>
        {t('sinal.espectro.sem_foco_mensagem')}
      </Empty>
    )
  else if (!TIPOS[traco.tipo].espectral)
    body = (
      <Empty icon="🚦" title={t('sinal.espectro.sem_conteudo_titulo')}>
        {t('sinal.espectro.sem_conteudo_mensagem', {
          canal: traco.rotulo,
          tipo: rotuloTipo(t, traco.tipo).toLowerCase(),
        })}
      </Empty>
    )
  else if (loading && !espectro) body = <Loading text={t('sinal.espectro.carregando')} />
  else if (!espectro || !temporal)
    body = (
      <Empty icon="📉" title={t('sinal.espectro.curto_titulo')}>
        {t('sinal.espectro.curto_mensagem')}
      </Empty>
    )
  else
    body = (
      <>
        <SpectrumCanvas espectro={espectro} fMax={fMax} traco={traco} />
        <SpectrogramCanvas espectrograma={temporal} />
      </>
    )
  return (
    <section className="spectrum">
      <div className="tools">
        <div className="wrap">
          <Icon>📉</Icon>
          <span>{t('sinal.espectro.foco_rotulo')}</span>
          <Focus traco={traco} />
          <span>{t('sinal.espectro.ate')}</span>
          <Select
            size="sm"
            label={t('sinal.espectro.fmax_aria')}
            value={fMax}
            options={OPCOES_FMAX.map((hz) => [hz, `${hz} Hz`])}
            onChange={(fMaxEspectro) => view.setState({ fMaxEspectro })}
          />
          <div className="known">{espectro && <Summary espectro={espectro} fMax={fMax} />}</div>
          <span className="spacer" />
          {loading && (
            <span>
              <Spinner /> {t('sinal.espectro.calculando')}
            </span>
          )}
          <Reservations />
          <IconButton
            size="sm"
            title={t('sinal.espectro.fechar')}
            onClick={() => view.setState({ mostrarEspectro: false })}
          >
            ✕
          </IconButton>
        </div>
      </div>
      <div className="body">{body}</div>
    </section>
  )
}

function Focus({ traco }: { traco: DisplayTrace | null }) {
  const view = useSignal()
  const { t } = useI18n()
  const { tracos } = useSignalState(() => view.tracos())
  return (
    <Select
      size="sm"
      label={t('sinal.espectro.foco_aria')}
      value={traco?.chave ?? ''}
      options={tracos.map(({ chave, rotulo, tipo }) => [chave, `${rotulo} · ${curtoTipo(t, tipo)}`])}
      disabled={tracos.length === 0}
      onChange={(focoChave) => view.setState({ focoChave })}
    />
  )
}

function Summary({ espectro, fMax }: { espectro: WelchSpectrum; fMax: number }) {
  const { t } = useI18n()
  const { picoFreq, segmento, segmentos, taxa } = espectro
  return (
    <>
      <span className="now" title={t('sinal.espectro.pico_titulo')}>
        {t('sinal.espectro.pico', { valor: sci(picoFreq, 3) })}
      </span>
      {bandShares(espectro, fMax).map(({ nome, share }) => (
        <Tag key={nome} title={t('sinal.espectro.banda_titulo', { banda: nome })}>
          {nome} {(100 * share).toFixed(0)}%
        </Tag>
      ))}
      <span className="faint" title={t('sinal.espectro.welch_titulo')}>
        {t('sinal.espectro.welch', {
          amostras: segmento,
          segmentos: number(segmentos),
          taxa: sci(taxa, 4),
        })}
      </span>
    </>
  )
}

/** Of the power between 0.5 Hz and the highest frequency shown, how much lies in each band. */
function bandShares(espectro: WelchSpectrum, fMax: number): { nome: string; share: number }[] {
  const limit = Math.min(fMax, espectro.taxa / 2)
  const total = potenciaNaBanda(espectro, 0.5, limit)
  if (!(total > 0)) return []
  return BANDAS.filter(({ de }) => de < limit).map(({ nome, de, ate }) => ({
    nome,
    share: potenciaNaBanda(espectro, de, Math.min(ate, limit)) / total,
  }))
}

/** What to bear in mind before believing the spectrum. */
function Reservations() {
  const view = useSignal()
  const { t } = useI18n()
  const montagem = useSignalState((state) => state.montagem)
  const filtros = useSignalState((state) => state.filtros)
  const isFiltered = useSignalState(() => view.spectrumRequest()?.montage?.lines[0]?.isFiltered)
  return (
    <>
      {montagem !== 'original' && (
        <Tag variant="violet" title={t('sinal.espectro.montagem_titulo')}>
          {rotuloMontagem(t, montagem)}
        </Tag>
      )}
      {isFiltered && (
        <Tag variant="warn" title={t('sinal.espectro.filtros_titulo')}>
          {descreverFiltros(t, filtros)}
        </Tag>
      )}
    </>
  )
}

interface SpectrumCanvasProps {
  espectro: WelchSpectrum
  fMax: number
  traco: DisplayTrace
}

function SpectrumCanvas({ espectro, fMax, traco }: SpectrumCanvasProps) {
  const { t, idioma } = useI18n()
  const canvas = useCanvas(
    (context, width, height) => paintSpectrum(context, width, height, espectro, fMax, traco),
    [espectro, fMax, traco.cor, traco.unidade, idioma],
  )
  return <canvas ref={canvas} role="img" aria-label={t('sinal.espectro.canvas_aria')} />
}

function SpectrogramCanvas({ espectrograma }: { espectrograma: Spectrogram }) {
  const { t, idioma } = useI18n()
  const picture = useMemo(() => spectrogramPicture(espectrograma), [espectrograma])
  const { startSeconds, durationSeconds } = useSignalState((state) => state.spectrum.window)!
  const canvas = useCanvas(
    (context, width, height) =>
      paintSpectrogram(context, width, height, espectrograma, startSeconds, durationSeconds, picture),
    [espectrograma, startSeconds, durationSeconds, idioma],
  )
  return <canvas ref={canvas} role="img" aria-label={t('sinal.espectrograma.canvas_aria')} />
}
