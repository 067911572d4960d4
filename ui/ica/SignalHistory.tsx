/*
 * Tells from the header of a run what was done to the signal and how many independent components
 * it can hold. The way leads from the job to its header, to the parsed history, to a rank and
 * perhaps to a warning. A header that is absent or cannot be read gives the same text about a
 * missing record, and no warning.
 */
import type { JobRecord } from '../../shared/jobs'
import { Alert, api, number, type Translate, unwrap, useI18n, useReading } from '../shell'
import {
  avisoDePosto,
  type IcaRank,
  type IcaSignalHistory,
  lerAntecedentes,
  postoDisponivel,
} from './history'
import { MAX_BYTES } from './review'
import { componentesPedidos, registroCanonicoDaExecucao } from './run'

/** What happened to the recording before it was taken apart, and how many components it can have. */
export function SignalHistory({ job, rows }: { job: JobRecord; rows: number }) {
  const { t } = useI18n()
  const header = registroCanonicoDaExecucao(job)
  const [reading] = useReading(header, async (path) =>
    lerAntecedentes(JSON.parse(unwrap(await api.fs.readText(path, MAX_BYTES)))),
  )
  // Without a header there is nothing to wait for. With one, nothing is drawn until it is read, so
  // the text about a missing record does not flash up first.
  if (header && reading.state === 'reading') return null
  const history = reading.state === 'read' ? reading.data : null
  const rank = history && postoDisponivel(history)
  // The number asked for in the run's parameters comes first; the rows of the table count when
  // there is none.
  const warning = rank && avisoDePosto(rank, componentesPedidos(job) ?? rows)
  return (
    <>
      <p className="small dim">
        <b>{t('ica.antes.titulo')}</b>{' '}
        {history && rank ? `${eyesText(t, history)} ${rankText(t, rank)}` : t('ica.antes.sem_registro')}
      </p>
      {warning && (
        <Alert kind="warning" title={t('ica.posto.excedeu_titulo')}>
          {t('ica.posto.excedeu_texto', { excedente: warning.excedente, posto: warning.posto })}
        </Alert>
      )}
    </>
  )
}

function eyesText(t: Translate, { correcaoOcular }: IcaSignalHistory): string {
  const { rodou, piscadasDetectadas, reducaoMedianaPct } = correcaoOcular
  if (!rodou) return t('ica.antes.eog_ausente')
  if (reducaoMedianaPct === null) return t('ica.antes.eog_sem_medida')
  return t('ica.antes.eog_medida', {
    reducao: number(reducaoMedianaPct, 1),
    piscadas: piscadasDetectadas ?? 0,
  })
}

/**
 * A measured rank is told alone, a counted one with the two discounts that were taken from the
 * channel count.
 */
function rankText(
  t: Translate,
  { posto, origem, descontoReferencia, descontoInterpolacao }: IcaRank,
): string {
  if (posto === null) return t('ica.posto.desconhecido')
  if (origem === 'medido') return t('ica.posto.medido', { posto })
  return t('ica.posto.contado', {
    posto,
    referencia: descontoReferencia,
    interpolados: descontoInterpolacao,
  })
}
