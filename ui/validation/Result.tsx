import { useRef, useState } from 'react'
import type { ModelCatalogEntry } from '../../shared/models'
import { type LocalValidationRecord, N_MINIMO_CONFIRMATORIO } from '../../shared/rigor'
import { metricName } from '../models'
import {
  Alert,
  api,
  Button,
  DataTable,
  navigate,
  number,
  ROUTES,
  Tag,
  tellFailure,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import { bringIntoSight, useKeptFocus } from './attention'
import { hashCurto, linhaDeEvidenciaLocal } from './harness'
import type { ValidationRunSettings } from './run'
import type { ValidationSummary } from './summary'

interface ResultProps {
  entry: ModelCatalogEntry
  tipo: LocalValidationRecord['tipo']
  settings: ValidationRunSettings
  jobId: string
  summary: ValidationSummary | null
  aoGravar: (records: LocalValidationRecord[]) => void
}

/** What a validation measured, and the way onto the model's sheet. */
export function Result({ entry, tipo, settings, jobId, summary, aoGravar }: ResultProps) {
  const { t, tn } = useI18n()
  const [saved, setSaved] = useState(false)
  const [saving, run] = useOneAtATime()
  const foot = useRef<HTMLDivElement>(null)
  useKeptFocus(foot)
  const metrics = Object.entries(summary?.metricas ?? {})
  const record = summary && recordOf(entry, tipo, settings, summary)
  const preview = record && linhaDeEvidenciaLocal(record, { t, tn })
  const hash = hashCurto(summary?.pesoSha256)

  async function save(record: LocalValidationRecord) {
    const answer = await api.validation.save(record)
    if (!answer.ok) return tellFailure('validar.toast.erro', answer.error)
    setSaved(true)
    aoGravar(answer.data)
    useStore.getState().toast({
      kind: 'success',
      title: t('validar.toast.gravado.titulo'),
      message: t('validar.toast.gravado.mensagem', { modelo: entry.titulo }),
    })
  }

  const details = (
    <Button size="sm" variant="ghost" onClick={() => navigate(ROUTES.results, { job: jobId })}>
      {t('validar.resultado.ver')}
    </Button>
  )
  if (metrics.length === 0)
    return (
      <section ref={bringIntoSight}>
        <h3>{t('validar.secao.resultado')}</h3>
        <Alert kind="warning" action={details}>
          {t('validar.resultado.sem_metrica')}
        </Alert>
      </section>
    )
  return (
    <section ref={bringIntoSight}>
      <div className="section-head">
        <h3>{t('validar.secao.resultado')}</h3>
        <span className="spacer" />
        {details}
      </div>
      {settings.pelaOrdem > 0 && (
        <Alert kind="warning" title={tn('validar.exames.ordem', settings.pelaOrdem)}>
          {t('validar.resultado.ordem_texto')}
        </Alert>
      )}
      <DataTable
        maxHeight={260}
        writers={Array(5).fill(decimals)}
        columns={(['metrica', 'mediana', 'iqr', 'media', 'ic95'] as const).map((name) =>
          t(`validar.tabela.${name}`),
        )}
        rows={metrics.map(([name, { mediana, iqr, media, ic95 }]) => [
          metricName(name, t),
          mediana ?? '',
          range(iqr),
          media ?? '',
          range(ic95),
        ])}
      />
      <div className="marks">
        {record && <Tag>{t('validar.resultado.n', { n: number(record.n) })}</Tag>}
        {record?.exploratorio && <Tag variant="warn">{t('galeria.validacao.exploratorio')}</Tag>}
        <Tag>{t(`galeria.validacao.referencia.${settings.origem}`)}</Tag>
        <Tag title={hash ? summary?.pesoSha256 : t('validar.resultado.sem_peso_dica')}>
          {hash ? t('validar.resultado.peso', { hash }) : t('validar.resultado.sem_peso')}
        </Tag>
      </div>
      {preview && (
        <p className="small">
          <span className="faint">{t('validar.gravar.previa')}</span> {preview}.{' '}
          <span className="faint">{t('validar.gravar.ajuda')}</span>
        </p>
      )}
      {!record && <Alert kind="warning">{t('validar.resultado.sem_n')}</Alert>}
      <div ref={foot}>
        <Button
          size="sm"
          variant="primary"
          loading={saving}
          disabled={saved || !record}
          onClick={() => record && run(() => save(record))}
        >
          {t(saved ? 'validar.acao.gravado' : 'validar.acao.gravar')}
        </Button>
      </div>
    </section>
  )
}

function recordOf(
  { id: modelId }: ModelCatalogEntry,
  tipo: LocalValidationRecord['tipo'],
  { origem, n: expected, pelaOrdem, criterio }: ValidationRunSettings,
  { metricas, n = expected, pesoSha256 }: ValidationSummary,
): LocalValidationRecord | null {
  if (n === undefined) return null
  return {
    modelId,
    tipo,
    n,
    exploratorio: n < N_MINIMO_CONFIRMATORIO,
    metricas,
    referencia: origem,
    quando: new Date().toISOString(),
    ...(pelaOrdem > 0 && { pelaOrdem }),
    ...(pesoSha256 && { pesoSha256 }),
    ...(criterio && { criterio }),
  }
}

function decimals(value: number): string {
  return number(value, 3)
}

function range(ends: [number, number] | undefined): string {
  return ends ? ends.map(decimals).join(' – ') : ''
}
