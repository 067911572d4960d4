/*
 * Puts filters over the package table and decides what stands in its place when there is nothing
 * to show. An error comes first, then the wait for the first answer, then the filtered rows, or a
 * hint that the filter hides them all. The filter lives here, whereas the selection belongs to the
 * parent, so changing the filter leaves hidden packages selected.
 */
import { useState } from 'react'
import { Ago, Alert, Button, dateTime, Empty, Loading, Select, Switch, useI18n } from '../../shell'
import { filterPackages, NO_FILTER, type useInventory } from './inventory'
import { PackageTable } from './PackageTable'

export interface PackageListProps {
  inventory: ReturnType<typeof useInventory>
  selected: ReadonlySet<string>
  onSelect: (selected: ReadonlySet<string>) => void
}

/** The packages, all or some of them, to be chosen from. */
export function PackageList({ inventory, selected, onSelect }: PackageListProps) {
  const { t } = useI18n()
  const [filter, setFilter] = useState(NO_FILTER)
  const { packages, error, loading, reload, checkedAt } = inventory
  // Asked before `packages`, so an error replaces the list even if there are rows to show;
  // retrying reloads the inventory.
  if (error)
    return (
      <Alert kind="error" title={t('config.pacotes.lista_erro')} onRetry={reload}>
        {error}
      </Alert>
    )
  // With neither packages nor a load under way this yields false, which React renders as nothing.
  if (!packages) return loading && <Loading text={t('config.pacotes.consultando')} />
  // The table gets only these rows, so its tick for all reaches no package that the filter hides.
  const shown = filterPackages(packages, filter)
  return (
    <>
      <div className="filters">
        <Select
          size="sm"
          label={t('config.pacotes.filtro.aria')}
          value={filter.ecosystem}
          options={[
            ['todos', t('config.pacotes.filtro.todos')],
            ['r', 'R'],
            ['python', 'Python'],
          ]}
          onChange={(ecosystem) => setFilter({ ...filter, ecosystem })}
        />
        <Switch
          checked={filter.onlyMissing}
          label={t('config.pacotes.filtro.ausentes')}
          onChange={(onlyMissing) => setFilter({ ...filter, onlyMissing })}
        />
        <Switch
          checked={filter.onlyUpdatable}
          label={t('config.pacotes.filtro.atualizaveis')}
          onChange={(onlyUpdatable) => setFilter({ ...filter, onlyUpdatable })}
        />
        <span className="spacer" />
        <span className="faint">
          {checkedAt ? (
            <>
              {t('config.pacotes.ultima_verificacao', { quando: dateTime(checkedAt) })} (
              <Ago iso={checkedAt} />)
            </>
          ) : (
            t('config.pacotes.sem_verificacao')
          )}
        </span>
      </div>
      {shown.length > 0 ? (
        <PackageTable packages={shown} selected={selected} onSelect={onSelect} />
      ) : (
        <Empty
          icon="📦"
          title={t('config.pacotes.vazio.filtro_titulo')}
          action={<Button onClick={() => setFilter(NO_FILTER)}>{t('config.pacotes.vazio.ver_todos')}</Button>}
        >
          {t('config.pacotes.vazio.filtro_texto')}
        </Empty>
      )}
    </>
  )
}
