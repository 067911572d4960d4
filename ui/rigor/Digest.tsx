/*
 * Shows a digest cut to its first digits, hands the whole one to the tooltip, and offers a button
 * that copies it and confirms with a brief tick.
 */
import { useEffect, useState } from 'react'
import { copyText, Icon, IconButton, useI18n } from '../shell'

const PREFIXO_RESUMO = 12
const SHOWN_MS = 1600

export function resumoCurto(sha256: string): string {
  return `${sha256.slice(0, PREFIXO_RESUMO)}…`
}

/** The beginning of a digest; the button copies the whole. */
export function Digest({ sha256 }: { sha256: string }) {
  const { t } = useI18n()
  const [copied, setCopied] = useState(false)
  // A second click while the tick shows doesn't prolong it, since `copied` doesn't change. The
  // cleanup stops the timer on unmount.
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [copied])
  return (
    <>
      <span className="mono" title={t('congelados.resumo_dica', { sha: sha256 })}>
        {resumoCurto(sha256)}
      </span>
      <IconButton
        size="sm"
        title={t(copied ? 'congelados.copiado' : 'congelados.copiar_dica')}
        onClick={async () => {
          // No tick when copying fails.
          if ((await copyText(sha256)).ok) setCopied(true)
        }}
      >
        <Icon>{copied ? '✓' : '⧉'}</Icon>
      </IconButton>
    </>
  )
}
