import { Field, number, Select, Switch, useI18n } from '../../../shell'
import { length, lengthScale, PROJ_LABEL, type Projection, Slider, voxelSize } from '../../kit'
import { useView, useViewState } from '../../planes/view'

const PROJECTIONS: Projection[] = ['fatia', 'maxima', 'minima', 'media']

/** One slice, or many seen as one. */
export function CompositionSection() {
  const view = useView()
  const { t } = useI18n()
  const projection = useViewState((state) => state.projection)
  const wholeVolume = useViewState((state) => state.wholeVolume)
  return (
    <section>
      <h3>{t('nifti.projecao.titulo')}</h3>
      <Field label={t('nifti.projecao.composicao')}>
        <Select
          label={t('nifti.projecao.modo_aria')}
          value={projection}
          options={PROJECTIONS.map((mode) => [mode, t(`nifti.projecao.opcao_${mode}` as const)])}
          onChange={(projection) => view.setState({ projection })}
        />
      </Field>
      {projection === 'fatia' ? (
        <p className="small dim">{t('nifti.projecao.sem_projecao')}</p>
      ) : (
        <>
          <Switch
            label={t('nifti.projecao.volume_inteiro')}
            checked={wholeVolume}
            onChange={(wholeVolume) => view.setState({ wholeVolume })}
          />
          {!wholeVolume && <Thickness />}
          <p className="small dim">{t('nifti.projecao.explicacao', { modo: t(PROJ_LABEL[projection]) })}</p>
        </>
      )}
    </section>
  )
}

function Thickness() {
  const view = useView()
  const { t } = useI18n()
  const slabMm = useViewState((state) => state.slabMm)
  const { dims, header } = view.volume
  const step = lengthScale(header.pixDims)
  const extents = dims.map(
    (count, axis) => step * Math.round((count * voxelSize(header.pixDims, axis)) / step),
  )
  return (
    <Slider
      label={t('nifti.projecao.espessura')}
      name={t('nifti.projecao.espessura_bloco_aria')}
      min={step}
      max={Math.max(2 * step, ...extents)}
      step={step}
      value={slabMm}
      text={`${Number.isInteger(slabMm) ? number(slabMm) : length(slabMm, 1)} mm`}
      onMove={(slabMm) => view.setState({ slabMm })}
    />
  )
}
