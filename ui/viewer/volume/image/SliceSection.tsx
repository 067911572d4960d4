import { useI18n } from '../../../shell'
import { AXES, type Plane, Slider } from '../../kit'
import { setSlice } from '../../planes/crosshair'
import { planeLabel, useView, useViewState } from '../../planes/view'

/** Moves through the slices of each plane that has several. */
export function SliceSection() {
  const { planes, volume } = useView()
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('nifti.cortes.titulo')}</h3>
      {planes
        .filter((plane) => volume.dims[AXES[plane].slice] > 1)
        .map((plane) => (
          <SliceControl key={plane} plane={plane} />
        ))}
    </section>
  )
}

function SliceControl({ plane }: { plane: Plane }) {
  const view = useView()
  const { t } = useI18n()
  const axis = AXES[plane].slice
  const index = useViewState((state) => state.position[axis])
  const count = view.volume.dims[axis]
  const plano = t(planeLabel(view, plane))
  return (
    <Slider
      label={plano}
      name={t('nifti.cortes.eixo_aria', { plano: plano.toLowerCase() })}
      max={count - 1}
      value={index}
      text={`${index + 1}/${count}`}
      onMove={(index) => setSlice(view, plane, index)}
    />
  )
}
