import type { JobRecord } from '../../shared/jobs'
import { MODEL_CARD_FILE } from '../../shared/rigor'
import { caminhoNaPasta, openOutput } from '../runs'
import { Button, dateTime, fileSize, Icon, Tag, useI18n } from '../shell'
import type { ModelCardSummary } from './ficha'

/** The AI model as it was when the run used it. */
export function ModelCard({ job, card }: { job: JobRecord; card: ModelCardSummary }) {
  const { t } = useI18n()
  return (
    <section className="model">
      <div className="section-head">
        <Icon>🧠</Icon>
        <h2>{t('resultados.ia.ficha.titulo')}</h2>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          title={t('resultados.ia.ficha.abrir_dica')}
          onClick={() => openOutput(caminhoNaPasta(job.jobDir, MODEL_CARD_FILE))}
        >
          {t('resultados.ia.ficha.abrir')}
        </Button>
      </div>
      <p>
        <b>{card.titulo}</b> <span className="mono faint">{card.modelId}</span>{' '}
        {card.proposito && <span className="dim">{card.proposito}</span>}
      </p>
      <div className="tags">
        {card.registradoEm && (
          <Tag>
            {t('resultados.ia.ficha.registrado', {
              data: dateTime(card.registradoEm),
              versao: card.appVersao || '—',
            })}
          </Tag>
        )}
        {card.licenca && (
          <Tag variant="warn" title={card.licencaUrl}>
            {t('resultados.ia.ficha.licenca', { licenca: card.licenca })}
          </Tag>
        )}
      </div>
      {card.pesos.map((peso) => (
        <Weight key={peso.arquivo} peso={peso} />
      ))}
    </section>
  )
}

function Weight({ peso }: { peso: ModelCardSummary['pesos'][number] }) {
  const { t } = useI18n()
  const { arquivo, bytes, presente, sha256Local } = peso
  const parts = [
    t('resultados.ia.ficha.peso', { arquivo, tamanho: fileSize(bytes) }),
    !presente && t('resultados.ia.ficha.sem_peso'),
    sha256Local
      ? t('resultados.ia.ficha.sha_local', { resumo: resumoCurto(sha256Local) })
      : t('resultados.ia.ficha.sha_ausente'),
  ]
  return (
    <p className="faint" title={sha256Local || undefined}>
      {parts.filter(Boolean).join(' · ')}
    </p>
  )
}

function resumoCurto(sha256: string): string {
  return sha256.length > 16 ? `${sha256.slice(0, 16)}…` : sha256
}
