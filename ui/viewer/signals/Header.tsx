import type { ReactNode } from 'react'
import type { RecordingFormat, SignalChannel } from '../../../shared/signals'
import {
  Button,
  baseName,
  dateTime,
  duration,
  Icon,
  IconButton,
  number,
  Spinner,
  sci,
  Tag,
  type Translate,
  useI18n,
} from '../../shell'
import { rotuloModalidade } from './kinds'
import { removerMarcacoes } from './readings'
import { clock } from './scale'
import { useSignal, useSignalState } from './view'

const FORMAT_LABELS: Record<RecordingFormat, string> = {
  edf: 'EDF / EDF+',
  bdf: 'BDF / BDF+',
  brainvision: 'BrainVision',
  snirf: 'SNIRF (fNIRS)',
}

interface HeaderProps {
  onExport(): void
  onAnalyse(): void
}

/** What the recording is. */
export function Header({ onExport, onAnalyse }: HeaderProps) {
  const { recording, contexto, tipos } = useSignal()
  const { t, tn } = useI18n()
  const traces = useSignalState((_, view) => view.tracos().tracos.length)
  const markers = useSignalState((_, view) => view.annotations().length)
  const { format, patient, startDateTime, durationSeconds, channels } = recording
  const rate = samplingLabel(
    channels.filter((_, index) => tipos.get(index) !== 'ANNOT'),
    t,
  )
  const formato = format === 'canonico' ? t('sinal.formato.convertido') : FORMAT_LABELS[format]
  return (
    <div className="tools">
      <div className="wrap">
        <Tag variant="mod" title={t('sinal.cabecalho.formato_titulo')}>
          {formato}
        </Tag>
        <Tag variant="violet" title={t('sinal.cabecalho.modalidade_titulo')}>
          {rotuloModalidade(t, contexto)}
        </Tag>
        <Converted />
        <div className="known">
          <Fact icon="👤" title={`${t('sinal.cabecalho.paciente_titulo')}: ${patient}`}>
            <span className="cut">{patient.trim() || t('sinal.cabecalho.paciente_ausente')}</span>
          </Fact>
          {startDateTime && (
            <Fact icon="📅" title={t('sinal.cabecalho.inicio_titulo')}>
              {dateTime(startDateTime)}
            </Fact>
          )}
          <Fact icon="⏱" title={t('sinal.cabecalho.duracao_titulo')}>
            {duration(durationSeconds * 1000)} ({clock(durationSeconds)})
          </Fact>
          <Fact icon="📶" title={t('sinal.cabecalho.taxa_titulo')}>
            {rate}
          </Fact>
          <Fact icon="🎚" title={t('sinal.cabecalho.canais_titulo')}>
            {tn('sinal.cabecalho.canais', channels.length, { n: number(channels.length) })}
            {' · '}
            {tn('sinal.cabecalho.tracos', traces, { n: number(traces) })}
          </Fact>
          {markers > 0 && (
            <Fact icon="🚩" title={t('sinal.cabecalho.marcadores_titulo')}>
              {tn('sinal.cabecalho.marcadores', markers, { n: number(markers) })}
            </Fact>
          )}
        </div>
        <MarkerTable />
        <span className="spacer" />
        <ReadingSign />
        <Button
          size="sm"
          variant="subtle"
          icon="💾"
          title={t('sinal.acao.exportar_csv_titulo')}
          onClick={onExport}
        >
          <span>{t('sinal.acao.exportar_csv')}</span>
        </Button>
        <Button
          size="sm"
          variant="subtle"
          icon="📈"
          title={t('sinal.acao.analisar_r_titulo')}
          onClick={onAnalyse}
        >
          <span>{t('sinal.acao.analisar_r')}</span>
        </Button>
      </div>
    </div>
  )
}

interface FactProps {
  icon: string
  title: string
  children: ReactNode
}

function Fact({ icon, title, children }: FactProps) {
  return (
    <span title={title}>
      <Icon>{icon}</Icon>
      {children}
    </span>
  )
}

/** The rate of the channels, or from which to which they go. */
function samplingLabel(channels: SignalChannel[], t: Translate): string {
  const rates = channels.map(({ samplingRate }) => samplingRate).filter((rate) => rate > 0)
  if (rates.length === 0) return '—'
  const min = Math.min(...rates)
  const max = Math.max(...rates)
  return max - min < 1e-6
    ? `${sci(max, 5)} Hz`
    : t('sinal.taxa.variada', { min: sci(min, 5), max: sci(max, 5) })
}

/** Which reader brought the recording, when it isn't one of ours. */
function Converted() {
  const { conversao } = useSignal()
  const { t } = useI18n()
  if (!conversao) return null
  const { reader, sourceFormat, cached, notes } = conversao
  const title = t('sinal.cabecalho.convertido_titulo', { origem: sourceFormat, leitor: reader })
  const origin = cached ? `${title} ${t('sinal.cabecalho.convertido_cache')}` : title
  return (
    <Tag variant="ok" title={[origin, ...notes].join('\n')}>
      {t('sinal.cabecalho.convertido', { leitor: reader })}
    </Tag>
  )
}

function MarkerTable() {
  const view = useSignal()
  const { t } = useI18n()
  const marcacoes = useSignalState((state) => state.marcacoes)
  if (marcacoes.state === 'lendo')
    return (
      <span className="marker-table">
        <Spinner /> {t('sinal.marcacoes.lendo')}
      </span>
    )
  if (marcacoes.state !== 'lida') return null
  const { path, itens } = marcacoes
  return (
    <span className="marker-table">
      <Tag
        variant="violet"
        title={t('sinal.marcacoes.carregadas_titulo', { arquivo: path, n: number(itens.length) })}
      >
        <Icon>🏷</Icon>
        {baseName(path)}
      </Tag>
      <IconButton size="sm" title={t('sinal.marcacoes.remover')} onClick={() => removerMarcacoes(view)}>
        ✕
      </IconButton>
    </span>
  )
}

/** Keeps its place, so that nothing moves at every page. */
function ReadingSign() {
  const { t } = useI18n()
  const loading = useSignalState(({ traces }) => traces.loading)
  return (
    <span className={loading ? 'reading' : 'reading done'} title={t('sinal.estado.lendo_trecho')}>
      <Spinner />
    </span>
  )
}
