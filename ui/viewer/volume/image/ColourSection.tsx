import type { ColormapName } from '../../../../shared/constants'
import { COLORMAP_NAMES, getColormap, sci, useI18n } from '../../../shell'
import { Colorbar } from '../../kit'
import { useView, useViewState } from '../../planes/view'

export function ColourSection() {
  const view = useView()
  const { t } = useI18n()
  const colormap = useViewState((state) => state.colormap)
  return (
    <section>
      <h3>{t('nifti.cor.titulo')}</h3>
      <ColormapSelect
        label={t('nifti.cor.titulo')}
        value={colormap}
        onChange={(colormap) => view.setState({ colormap })}
      />
      <Colorbar colormap={getColormap(colormap)} />
      <Ends />
    </section>
  )
}

/** The values of the first colour and the last. */
function Ends() {
  const { low, high } = useViewState((state) => state.window)
  return (
    <div className="ends">
      <span>{sci(low)}</span>
      <span>{sci(high)}</span>
    </div>
  )
}

interface ColormapSelectProps {
  label: string
  value: ColormapName
  onChange(name: ColormapName): void
}

export function ColormapSelect({ label, value, onChange }: ColormapSelectProps) {
  const { t } = useI18n()
  return (
    <select
      className="input"
      aria-label={label}
      value={value}
      onChange={({ target }) => onChange(target.value as ColormapName)}
    >
      {COLORMAP_NAMES.map((name) => (
        <option key={name} value={name}>
          {t(`colormap.${name}`)}
        </option>
      ))}
    </select>
  )
}
