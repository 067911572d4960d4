import type { CSSProperties } from 'react'
import { Button, type ButtonVariant, classes, shortPath, useI18n } from '../shell'
import { openFolder } from './open'

export interface InfoRowProps {
  label: string
  value: string
  mono?: boolean
}

/** One labelled value; stands in a list of class "facts". */
export function InfoRow({ label, value, mono = false }: InfoRowProps) {
  return (
    <>
      <dt>{label}</dt>
      <dd className={mono ? 'mono' : undefined} title={value}>
        {value}
      </dd>
    </>
  )
}

export interface CodeBoxProps {
  code: string
  /** Long lines run on out of sight instead of going on below. */
  wrap?: boolean
  style?: CSSProperties
}

/** Code or a path to be read, not copied. */
export function CodeBox({ code, wrap = true, style }: CodeBoxProps) {
  return (
    <div className="code code-box">
      <div className="box">
        {/* What scrolls must be within reach of the keys. */}
        <pre className={classes(wrap && 'wrap')} style={style} tabIndex={wrap ? undefined : 0}>
          {code}
        </pre>
      </div>
    </div>
  )
}

export interface ExternalButtonProps {
  label: string
  address: string
  variant?: ButtonVariant
  onOpenExternal: (address: string) => void
}

/** Leads to a page in the system's browser. */
export function ExternalButton({ label, address, variant = 'ghost', onOpenExternal }: ExternalButtonProps) {
  return (
    <Button variant={variant} title={address} onClick={() => onOpenExternal(address)}>
      {label} <span aria-hidden="true">↗</span>
    </Button>
  )
}

export function OpenButton({ path }: { path: string }) {
  const { t } = useI18n()
  return (
    <Button
      size="sm"
      variant="ghost"
      title={t('config.acao.abrir_caminho', { caminho: path })}
      onClick={() => openFolder(path)}
    >
      {t('acao.abrir')}
    </Button>
  )
}

export interface FolderTableProps {
  /** What the first column names. */
  heading: string
  folders: { name: string; hint: string; path: string }[]
}

/** Folders of the application, each to be looked into. */
export function FolderTable({ heading, folders }: FolderTableProps) {
  const { t } = useI18n()
  return (
    <div className="table with-actions">
      <table>
        <thead>
          <tr>
            <th>{heading}</th>
            <th>{t('config.coluna.caminho')}</th>
            <th>{t('config.coluna.acao')}</th>
          </tr>
        </thead>
        <tbody>
          {folders.map(({ name, hint, path }) => (
            <tr key={name}>
              <td title={hint}>{name}</td>
              <td className="rest mono" title={path}>
                {shortPath(path, 80)}
              </td>
              <td>
                <OpenButton path={path} />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
