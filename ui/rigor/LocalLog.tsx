/*
 * Lists past freezes and unfreezes in a table that stays folded until asked for, and draws nothing
 * at all without events. Rows appear in the order the caller gives.
 */
import { useState } from 'react'
import { Button, dateTime, relativeTime, Tag, useI18n } from '../shell'
import { resumoCurto } from './Digest'
import type { FreezeLogEvent } from './log'

interface LocalLogProps {
  /**
   * Rows are keyed by time and model together, so a model may recur as long as the moments differ.
   * `acao` picks both the text and the colour: 'congelou' gets the 'ok' tag, anything else 'warn'.
   * An event without files shows a phrase in place of digests.
   */
  events: FreezeLogEvent[]
  /**
   * Events carry only ids, so the caller supplies the name to show for each.
   */
  titleOf: (modelId: string) => string
}

/** What was frozen and unfrozen here, also where the project's own record no longer tells. */
export function LocalLog({ events, titleOf }: LocalLogProps) {
  const { t } = useI18n()
  const [open, setOpen] = useState(false)
  // Has to come after the hooks: React needs the same hooks on each render, and the list may go
  // from empty to filled.
  if (events.length === 0) return null
  return (
    <div className="freeze-log">
      <div className="section-head">
        <h3>{t('congelados.registro.titulo')}</h3>
        <span className="spacer" />
        <Button size="sm" variant="subtle" aria-expanded={open} onClick={() => setOpen(!open)}>
          {t(open ? 'congelados.registro.ocultar' : 'congelados.registro.mostrar')}
        </Button>
      </div>
      <p className="dim small">{t('congelados.registro.texto')}</p>
      {open && (
        <div className="table">
          <table>
            <thead>
              <tr>
                <th>{t('congelados.registro.col.quando')}</th>
                <th>{t('congelados.registro.col.acao')}</th>
                <th>{t('congelados.registro.col.modelo')}</th>
                <th>{t('congelados.registro.col.resumos')}</th>
              </tr>
            </thead>
            <tbody>
              {events.map(({ quando, acao, modelId, arquivos }) => (
                <tr key={`${quando} ${modelId}`}>
                  <td title={dateTime(quando)}>{relativeTime(quando)}</td>
                  <td>
                    <Tag variant={acao === 'congelou' ? 'ok' : 'warn'}>
                      {t(`congelados.registro.${acao}`)}
                    </Tag>
                  </td>
                  <td title={titleOf(modelId)}>{titleOf(modelId)}</td>
                  <td>
                    {arquivos.length === 0 && t('congelados.registro.sem_resumos')}
                    {arquivos.map(({ arquivo, sha256 }) => (
                      <div key={arquivo} title={`${arquivo} — ${sha256}`}>
                        {arquivo}: <span className="mono">{resumoCurto(sha256)}</span>
                      </div>
                    ))}
                  </td>
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
    </div>
  )
}
