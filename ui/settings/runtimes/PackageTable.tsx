/*
 * Draws one row per package and turns ticks into a new selection. The selection is a set of
 * package keys owned by the parent; the table never changes it in place but passes a complete
 * replacement to `onSelect`. Both the tick in the header and those in the rows go through
 * `choose`, which leaves the keys of packages out of sight untouched. Each row gets translated
 * titles of the cards that need its package and a tag that sums up its state.
 */
import type { PackageStatus } from '../../../shared/runtimes'
import { classes, IconButton, number, Scroll, Tag, tituloDoScript, useI18n, useStore } from '../../shell'
import { openExternal } from '../open'
import { ecosystemLabel, packageKey } from './inventory'

export interface PackageTableProps {
  packages: PackageStatus[]
  /** By their keys; some may be out of sight. */
  selected: ReadonlySet<string>
  onSelect: (selected: ReadonlySet<string>) => void
}

export function PackageTable({ packages, selected, onSelect }: PackageTableProps) {
  const { t } = useI18n()
  const cards = useStore(({ scripts }) => scripts)
  // The back end knows the titles that the cards were written with.
  const titles = new Map(cards.map((card) => [card.title, tituloDoScript(t, card)]))
  const keys = packages.map(packageKey)
  // True for an empty list as well; PackageList renders the table only when it has rows.
  const all = keys.every((key) => selected.has(key))
  // Takes the given keys out of the selection and, when switching on, adds them all again, so none
  // occurs twice and the others survive. With A and X selected and A and B in sight, ticking all
  // gives X, A, B; unticking all then leaves X.
  const choose = (chosen: string[], on: boolean) =>
    onSelect(new Set([...selected].filter((key) => !chosen.includes(key)).concat(on ? chosen : [])))
  return (
    <Scroll className="table inventory">
      <table>
        <thead>
          <tr>
            <th>
              <Tick
                label={t('config.pacotes.coluna.marcar_todos')}
                checked={all}
                onChange={() => choose(keys, !all)}
              />
            </th>
            <th>{t('config.coluna.pacote')}</th>
            <th>{t('config.coluna.onde')}</th>
            <th>{t('config.coluna.para_que_serve')}</th>
            <th>{t('config.coluna.instalada')}</th>
            <th>{t('config.coluna.mais_recente')}</th>
            <th>{t('config.coluna.situacao')}</th>
            <th>{t('config.coluna.exigencia')}</th>
            <th>{t('config.coluna.usado_por')}</th>
          </tr>
        </thead>
        <tbody>
          {packages.map((row) => {
            // The key has to tell packages of the same name in R and Python apart, as it
            // identifies the row both to React and in the selection.
            const key = packageKey(row)
            const chosen = selected.has(key)
            return (
              <Row
                key={key}
                row={row}
                usedBy={row.requiredBy.map((title) => titles.get(title) ?? title)}
                selected={chosen}
                onToggle={() => choose([key], !chosen)}
              />
            )
          })}
        </tbody>
      </table>
    </Scroll>
  )
}

interface TickProps {
  label: string
  checked: boolean
  /**
   * Passes no new value: the caller works out the next state from the one it handed in as
   * `checked`.
   */
  onChange: () => void
}

function Tick({ label, checked, onChange }: TickProps) {
  return (
    <label className="choice quiet" title={label}>
      <input type="checkbox" aria-label={label} checked={checked} onChange={onChange} />
    </label>
  )
}

interface RowProps {
  row: PackageStatus
  /** Titles of cards. */
  usedBy: string[]
  selected: boolean
  onToggle: () => void
}

/**
 * Holds no state of its own. A title that matches no card arrives in `usedBy` as the back end
 * wrote it. With three cards the last cell names the first and counts the 2 others, while its
 * tooltip lists all three.
 */
function Row({ row, usedBy, selected, onToggle }: RowProps) {
  const { t } = useI18n()
  const { ecosystem, name, installedVersion, latestVersion, purpose, optional, url } = row
  return (
    <tr className={classes(selected && 'selected')}>
      <td>
        <Tick
          label={t('config.pacotes.selecionar', { pacote: name })}
          checked={selected}
          onChange={onToggle}
        />
      </td>
      <td>
        <span className="mono">{name}</span>
        {url && (
          <IconButton
            size="sm"
            title={t('config.pacotes.abrir_pagina', { pacote: name })}
            onClick={() => openExternal(url)}
          >
            ↗
          </IconButton>
        )}
      </td>
      <td>
        <Tag variant={ecosystem === 'r' ? 'mod exact' : 'violet'}>{ecosystemLabel(ecosystem)}</Tag>
      </td>
      <td className="rest" title={purpose}>
        {purpose || '—'}
      </td>
      <td className="mono">{installedVersion || '—'}</td>
      <td className="mono">{latestVersion || '—'}</td>
      <td>
        <SituacaoTag row={row} />
      </td>
      <td className={classes(optional && 'faint')}>
        {t(optional ? 'config.pacotes.exigencia.opcional' : 'config.pacotes.exigencia.obrigatorio')}
      </td>
      <td className="used" title={usedBy.join('\n') || t('config.pacotes.sem_script')}>
        {usedBy.length > 1
          ? t('config.pacotes.usado_por_mais', {
              script: usedBy[0]!,
              restantes: number(usedBy.length - 1),
            })
          : (usedBy[0] ?? '—')}
      </td>
    </tr>
  )
}

/**
 * The first state that applies wins: unreadable, missing, outdated, installed. Changing the order
 * would let a package whose versions couldn't be read pass for a missing one.
 */
function SituacaoTag({ row }: { row: PackageStatus }) {
  const { t } = useI18n()
  const { installed, installedVersion, latestVersion, updateAvailable, optional, error } = row
  // Nobody knows what is installed where the versions could not be read.
  if (error)
    return (
      <Tag variant="warn" title={error}>
        {t('config.pacotes.situacao.desconhecida')}
      </Tag>
    )
  // A missing package is an error only if it is required; an optional one merely gets a warning.
  if (!installed)
    return (
      <Tag
        variant={optional ? 'warn' : 'err'}
        title={t(optional ? 'config.pacotes.dica.opcional' : 'config.pacotes.dica.obrigatorio')}
      >
        {t('config.pacotes.situacao.ausente')}
      </Tag>
    )
  if (updateAvailable)
    return (
      <Tag
        variant="warn"
        title={t('config.pacotes.dica.versoes', {
          instalada: installedVersion ?? '—',
          publicada: latestVersion ?? '—',
        })}
      >
        {t('config.pacotes.situacao.atualizacao')}
      </Tag>
    )
  // Without a published version to compare with, the tag says only that the package is installed
  // and not that it is up to date.
  return latestVersion ? (
    <Tag variant="ok" title={t('config.pacotes.dica.mais_recente')}>
      {t('config.pacotes.situacao.atualizado')}
    </Tag>
  ) : (
    <Tag variant="ok" title={t('config.pacotes.dica.nao_consultada')}>
      {t('config.pacotes.situacao.instalado')}
    </Tag>
  )
}
