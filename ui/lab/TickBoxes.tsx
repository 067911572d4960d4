import { useState } from 'react'
import { classes, normalizeText, SearchInput, useI18n } from '../shell'

/** More than these stand in a box of their own, with a filter: a table may have hundreds of columns. */
const FEW = 12

interface TickBoxesProps {
  options: { value: string; label: string }[]
  /** In the order of the ticks; may hold values that are no options. */
  chosen: string[]
  onChange: (chosen: string[]) => void
}

export function TickBoxes({ options, chosen, onChange }: TickBoxesProps) {
  const { t } = useI18n()
  const [filter, setFilter] = useState('')
  const many = options.length > FEW
  const term = normalizeText(filter.trim())
  const shown = options.filter(({ label }) => normalizeText(label).includes(term))
  return (
    <fieldset className={classes('choices', many && 'many')}>
      {many && (
        <SearchInput value={filter} onChange={setFilter} placeholder={t('laboratorio.param.filtrar')} />
      )}
      <div>
        {shown.map(({ value, label }) => (
          <label key={value} className="choice" title={label}>
            <input
              type="checkbox"
              checked={chosen.includes(value)}
              onChange={({ target }) =>
                onChange(target.checked ? [...chosen, value] : chosen.filter((other) => other !== value))
              }
            />
            <span className="cut">{label}</span>
          </label>
        ))}
        {shown.length === 0 && <p className="faint">{t('laboratorio.param.filtrar_vazio')}</p>}
      </div>
    </fieldset>
  )
}
