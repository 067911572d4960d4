import { useState } from 'react'
import { copyText } from '../copyText'
import { useI18n } from '../i18n'
import { classes } from './Button'

const SHOWN_MS = 1600

export interface CodeBlockProps {
  code: string
  label?: string
}

export function CodeBlock({ code, label }: CodeBlockProps) {
  const { t } = useI18n()
  const [copied, setCopied] = useState(false)

  async function copy() {
    if (!(await copyText(code)).ok) return
    setCopied(true)
    setTimeout(() => setCopied(false), SHOWN_MS)
  }

  return (
    <div className="code">
      {label && <div className="label">{label}</div>}
      <div className="box">
        <pre>{code}</pre>
        <button type="button" className={classes('button small', copied ? 'ok' : 'subtle')} onClick={copy}>
          {copied ? `${t('acao.copiado')} ✓` : t('acao.copiar')}
        </button>
      </div>
    </div>
  )
}
