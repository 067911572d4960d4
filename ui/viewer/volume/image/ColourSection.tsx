import { getColormap, useI18n } from '../../../shell'
import { Colorbar, ColormapSelect, limitText } from '../../kit'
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
  const { volume } = useView()
  const { low, high } = useViewState((state) => state.window)
  return (
    <div className="ends">
      <span>{limitText(low, volume)}</span>
      <span>{limitText(high, volume)}</span>
    </div>
  )
}
