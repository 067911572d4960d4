import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import { fileSize, Icon, number, Tag, useI18n } from '../shell'
import type { ModelFitVerdict } from './demands'
import { porcentagem } from './progress'

/** How a model's weights stand on this machine. */
export function EstadoDoModelo({ entry, status }: { entry: ModelCatalogEntry; status: ModelStatus }) {
  const { t } = useI18n()
  const { state, bytesTotal, bytesProntos, path, error } = status
  const made = produzidoLocalmente(entry)
  if (state === 'baixando')
    return (
      <Tag
        variant="mod exact"
        title={t('modelos.estado.baixando_dica', {
          feito: fileSize(bytesProntos),
          total: fileSize(bytesTotal > 0 ? bytesTotal : entry.bytes),
        })}
      >
        <Icon>⬇</Icon>
        {t('modelos.estado.baixando', { pct: number(porcentagem(status)) })}
      </Tag>
    )
  if (state === 'pronto')
    return (
      <Tag variant="ok" title={path && t('modelos.estado.pronto_dica', { caminho: path })}>
        <Icon>✓</Icon>
        {t('modelos.estado.pronto', { tamanho: fileSize(entry.bytes) })}
      </Tag>
    )
  if (state === 'erro')
    return (
      <Tag variant="err" title={error || t('modelos.estado.erro_dica')}>
        {t('modelos.estado.erro')}
      </Tag>
    )
  if (made)
    return (
      <Tag title={t('modelos.estado.local_dica', { ...made })}>
        <Icon>📁</Icon>
        {t('modelos.estado.local')}
      </Tag>
    )
  const tamanho = downloadSize(entry)
  return (
    <Tag title={t('modelos.estado.ausente_dica', { tamanho })}>
      <Icon>⬇</Icon>
      {t('modelos.estado.ausente', { tamanho })}
    </Tag>
  )
}

/** Warns where the open document isn't for a model. */
export function SeloDeCompatibilidade({ compat: { estado, motivo } }: { compat: ModelFitVerdict }) {
  const { t } = useI18n()
  if (estado === 'incompativel')
    return (
      <Tag variant="err" title={motivo}>
        <Icon>✗</Icon>
        {t('modelos.compat.selo_incompativel')}
      </Tag>
    )
  if (estado === 'converter')
    return (
      <Tag variant="warn" title={motivo}>
        {t('modelos.compat.selo_converter')}
      </Tag>
    )
  return null
}

const EVIDENCE_COLOUR = { externa: 'ok', interna: 'warn', ausente: 'err' } as const

/** The best that is known of a model's validation. */
export function SeloDeEvidencia({ entry: { evidencia = [] } }: { entry: ModelCatalogEntry }) {
  const { t } = useI18n()
  const known = (['externa', 'interna'] as const).find((level) =>
    evidencia.some(({ tipo }) => tipo === level),
  )
  const level = known ?? 'ausente'
  return (
    <Tag variant={EVIDENCE_COLOUR[level]} title={t(`galeria.selo.${level}.dica`)}>
      {t(`galeria.selo.${level}`)}
    </Tag>
  )
}

/** Whether the person has measured the model on cases of their own. */
export function SeloDaAmostra({ validacoes }: { validacoes: LocalValidationRecord[] }) {
  const { t, tn } = useI18n()
  if (validacoes.length === 0) return null
  const exploratory = validacoes.some(({ exploratorio }) => exploratorio)
  const cases = validacoes.reduce((sum, { n }) => sum + n, 0)
  return (
    <Tag
      variant={exploratory ? 'warn' : 'mod exact'}
      title={exploratory ? t('galeria.selo.amostra.exploratorio') : tn('galeria.evidencia.n', cases)}
    >
      {t('galeria.selo.amostra')}
    </Tag>
  )
}

/** Warns of terms that forbid commercial use. */
export function SeloDeLicenca({ entry: { usoComercial, licenca } }: { entry: ModelCatalogEntry }) {
  const { t } = useI18n()
  if (usoComercial) return null
  return (
    <Tag variant="warn" title={t('modelos.selo.licenca_dica', { licenca })}>
      <Icon>⚖</Icon>
      {t('modelos.selo.nao_comercial')}
    </Tag>
  )
}

/** Where weights that nobody serves come from, and how they are made. */
export function produzidoLocalmente({ arquivos }: ModelCatalogEntry) {
  return arquivos.find((file) => file.produzidoLocalmente)?.produzidoLocalmente
}

export function downloadSize({ bytes, bytesTransferencia }: ModelCatalogEntry): string {
  return fileSize(bytesTransferencia ?? bytes)
}
