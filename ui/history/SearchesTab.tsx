import { useEffect, useState } from 'react'
import { readSearchLog, type SearchLogEntry } from '../openneuro'
import {
  Ago,
  Alert,
  Button,
  dateTime,
  Empty,
  navigate,
  number,
  ROUTES,
  Tag,
  useI18n,
  useStore,
} from '../shell'
import { modalityLabel } from './labels'

interface SearchesTabProps {
  /** The address of the portal's history. */
  portalUrl: string
  onOpenPortal: () => void
}

/** The searches of this window's session. */
export function SearchesTab({ portalUrl, onOpenPortal }: SearchesTabProps) {
  const { t, tn } = useI18n()
  const mirrored = useStore(({ settings }) => settings?.syncHistoryWithPortal === true)
  const [entries, setEntries] = useState(readSearchLog)
  const refresh = () => setEntries(readSearchLog())
  useEffect(() => {
    const refresh = () => setEntries(readSearchLog())
    addEventListener('focus', refresh)
    return () => removeEventListener('focus', refresh)
  }, [])
  return (
    <>
      <Alert quiet title={t('historico.buscas.alerta.titulo')}>
        {t('historico.buscas.alerta.texto')}{' '}
        {t(
          mirrored
            ? 'historico.buscas.alerta.espelhamento_ligado'
            : 'historico.buscas.alerta.espelhamento_desligado',
        )}
        <div className="faint small">{t('historico.buscas.alerta.nota')}</div>
      </Alert>
      <div className="bar">
        <div className="totals">
          {entries.length > 0
            ? tn('historico.buscas.contagem', entries.length)
            : t('historico.buscas.nenhuma')}
        </div>
        <span className="spacer" />
        <Button size="sm" variant="subtle" title={t('historico.buscas.atualizar_dica')} onClick={refresh}>
          {t('acao.atualizar')}
        </Button>
        <Button size="sm" variant="subtle" title={portalUrl} onClick={onOpenPortal}>
          {t('historico.acao.portal')}
        </Button>
      </div>
      {entries.length === 0 ? (
        <Empty
          icon="🔎"
          title={t('historico.buscas.vazio.titulo')}
          action={
            <>
              <Button variant="primary" title={portalUrl} onClick={onOpenPortal}>
                {t('historico.buscas.vazio.portal')}
              </Button>
              <Button variant="ghost" onClick={() => navigate(ROUTES.explore)}>
                {t('historico.buscas.vazio.explorar')}
              </Button>
            </>
          }
        >
          {t('historico.buscas.vazio.texto')}
        </Empty>
      ) : (
        <div className="table log-table searches">
          <table>
            <thead>
              <tr>
                <th>{t('historico.buscas.col.termo')}</th>
                <th>{t('historico.buscas.col.modalidade')}</th>
                <th className="right">{t('historico.buscas.col.resultados')}</th>
                <th>{t('historico.buscas.col.quando')}</th>
                <th>{t('historico.buscas.col.acoes')}</th>
              </tr>
            </thead>
            <tbody>
              {entries.map((entry, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the same search may stand there twice
                <SearchRow key={i} entry={entry} />
              ))}
            </tbody>
          </table>
        </div>
      )}
    </>
  )
}

function SearchRow({ entry: { q, modality, count, at } }: { entry: SearchLogEntry }) {
  const { t } = useI18n()
  const again = q || modality ? { q: q || null, modality: modality || null } : { all: 1 }
  return (
    <tr>
      <td title={q || t('historico.buscas.sem_palavras_dica')}>
        {q ? <b>{q}</b> : <span className="faint">{t('historico.buscas.sem_palavras')}</span>}
      </td>
      <td title={modalityLabel(modality)}>
        {modality ? (
          <Tag variant="mod">{modality}</Tag>
        ) : (
          <span className="faint">{t('historico.buscas.todas')}</span>
        )}
      </td>
      <td className="right">{count === null ? '—' : number(count)}</td>
      <td title={at ? dateTime(at) : undefined}>{at ? <Ago iso={at} /> : '—'}</td>
      <td>
        <Button
          size="sm"
          variant="subtle"
          title={t('historico.buscas.repetir_dica')}
          onClick={() => navigate(ROUTES.explore, again)}
        >
          {t('historico.buscas.repetir')}
        </Button>
      </td>
    </tr>
  )
}
