import type { ColormapName } from '../../../shared/constants'
import { COLORMAP_NAMES, Select, useI18n } from '../../shell'

interface ColormapSelectProps {
  label: string
  title?: string
  size?: 'sm'
  value: ColormapName
  onChange(name: ColormapName): void
}

export function ColormapSelect(select: ColormapSelectProps) {
  const { t } = useI18n()
  const options = COLORMAP_NAMES.map((name) => [name, t(`colormap.${name}`)] as const)
  return <Select {...select} options={options} />
}
