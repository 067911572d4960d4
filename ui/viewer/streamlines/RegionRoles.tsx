/*
 * Shows a list with one row for each region: its colour, its name, a select for its role and a
 * note where there is one. It keeps no choice of its own: the role comes in with `regions`, and a
 * new one goes out through `onRole` with the region's id.
 */
import { classes, Select, useI18n } from '../../shell'
import { PAPEIS, type SelectionRole } from './selection'
import './regionRoles.css'

export interface RegionRole {
  id: number
  nome: string
  cor: string
  papel: SelectionRole | undefined
  /** What the role does here. */
  note?: string
}

/** What each region asks of the streamlines. */
export function RegionRoles({
  regions,
  onRole,
}: {
  regions: readonly RegionRole[]
  onRole(id: number, papel: SelectionRole | null): void
}) {
  const { t } = useI18n()
  // A select needs a value for having no role: 'nenhum' replaces `undefined` on the way in and
  // becomes `null` on the way out.
  const options = (['nenhum', ...PAPEIS] as const).map(
    (each) => [each, t(`tratos.regioes.papel.${each}`)] as const,
  )
  return (
    <ul className="region-roles">
      {regions.map(({ id, nome, cor, papel, note }) => (
        <li key={id}>
          <i style={{ background: cor }} />
          <span className="cut" title={nome}>
            {nome}
          </span>
          <Select
            size="sm"
            className={classes(!papel && 'unused')}
            label={t('tratos.regioes.papel_de', { regiao: nome })}
            value={papel ?? 'nenhum'}
            options={options}
            onChange={(each) => onRole(id, each === 'nenhum' ? null : each)}
          />
          {note && <small>{note}</small>}
        </li>
      ))}
    </ul>
  )
}
