import { useEffect, useMemo, useRef } from 'react'
import { Button, DataTable, Field, number, Select, useI18n } from '../../../shell'
import {
  AXES,
  escalaSegura,
  length,
  lengthScale,
  type PlaneRegion,
  PROJ_LABEL,
  Slider,
  sample,
} from '../../kit'
import { planeLabel, slabOf, useView, useViewState } from '../../planes/view'
import { ProfilePanel } from './ProfilePanel'
import {
  copiarRegiao,
  FERRAMENTAS,
  MEASURES,
  measuringOf,
  statisticsOf,
  thicknessMm,
  useMeasuring,
} from './region'

/** Measures what a person draws on a plane. */
export function RegionSection() {
  const view = useView()
  const { t } = useI18n()
  const tool = useMeasuring((state) => state.ferramenta)
  const region = useMeasuring((state) => state.regiao)
  const statistics = useStatistics(region)
  const finished = useMeasuring((state) => state.doneCount)
  const section = useRef<HTMLElement>(null)
  useEffect(() => {
    if (finished > 0) section.current!.scrollIntoView({ block: 'nearest' })
  }, [finished])
  return (
    <section ref={section}>
      <div className="section-head">
        <h3>{t('nifti.regiao.titulo')}</h3>
        <span className="spacer" />
        {statistics && (
          <Button
            size="sm"
            variant="subtle"
            icon="⧉"
            title={t('nifti.regiao.copiar_dica')}
            onClick={() => copiarRegiao(view)}
          >
            {t('acao.copiar')}
          </Button>
        )}
      </div>
      <Field label={t('nifti.regiao.ferramenta')}>
        <Select
          label={t('nifti.regiao.ferramenta_aria')}
          value={tool}
          options={FERRAMENTAS.map((tool) => [tool, t(`nifti.ferramenta.${tool}`)])}
          onChange={(ferramenta) => measuringOf(view).setState({ ferramenta })}
        />
      </Field>
      {tool === 'linha' && <ProfilePanel />}
      {tool === 'circulo' && <Radius />}
      {!region && (
        <p className="small dim">
          {t(tool === 'nenhuma' ? 'nifti.regiao.dica_escolher' : 'nifti.regiao.dica_arrastar')}
        </p>
      )}
      {region && statistics && <Statistics region={region} statistics={statistics} />}
      {/* A line has no area; its profile says what it has. */}
      {region && region.tipo !== 'linha' && !statistics && <TooSmall />}
    </section>
  )
}

/** Anew whenever the region's plane shows something else. */
function useStatistics(region: PlaneRegion | null) {
  const view = useView()
  const plane = region?.plane
  const frame = useViewState((state) => state.frame)
  const projection = useViewState((state) => state.projection)
  const slices = useViewState((state) => {
    if (!plane) return ''
    const { from, to } = slabOf(view, plane, state)
    return `${from}-${to}`
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last three say what the plane shows
  return useMemo(() => region && statisticsOf(view, region), [view, region, frame, projection, slices])
}

function Radius() {
  const view = useView()
  const store = measuringOf(view)
  const scale = lengthScale(view.volume.header.pixDims)
  const { t } = useI18n()
  const raioMm = useMeasuring(({ regiao, raioMm }) => (regiao?.tipo === 'circulo' ? regiao.raioMm : raioMm))
  return (
    <Slider
      label={t('nifti.regiao.raio')}
      name={t('nifti.regiao.raio_aria')}
      min={scale}
      max={100 * scale}
      step={scale}
      value={raioMm}
      text={`${length(raioMm, 1)} mm`}
      onMove={(raioMm) =>
        store.setState(({ regiao }) => ({
          raioMm,
          regiao: regiao?.tipo === 'circulo' ? { ...regiao, raioMm } : regiao,
        }))
      }
    />
  )
}

interface StatisticsProps {
  region: PlaneRegion
  statistics: NonNullable<ReturnType<typeof statisticsOf>>
}

function Statistics({ region, statistics }: StatisticsProps) {
  const view = useView()
  const { t } = useI18n()
  const projection = useViewState((state) => state.projection)
  const index = useViewState((state) => state.position[AXES[region.plane].slice])
  const isSlice = projection === 'fatia'
  const modo = t(PROJ_LABEL[projection]).toLowerCase()
  const shape =
    region.tipo === 'circulo'
      ? t('nifti.regiao.resumo_circulo', { raio: length(region.raioMm, 1) })
      : t('nifti.regiao.resumo_retangulo')
  const where = isSlice
    ? t('nifti.regiao.resumo_corte', { corte: index + 1 })
    : t('nifti.regiao.resumo_projecao', { modo, espessura: length(thicknessMm(view, region), 1) })
  const sizes = escalaSegura(view.volume.header.pixDims).map((size) => length(size, 2))
  const rows = [
    [t('nifti.regiao.voxels'), number(statistics.n)],
    [t('nifti.regiao.area'), `${length(statistics.areaMm2, 1)} mm²`],
    [t('nifti.regiao.volume'), `${length(statistics.volumeMl, 4)} mL`],
    ...MEASURES.map((measure) => [t(`nifti.regiao.${measure}`), sample(statistics[measure])]),
  ]
  return (
    <>
      <p className="small">{[t(planeLabel(view, region.plane)), shape, where].join(' · ')}</p>
      <DataTable columns={[t('nifti.tabela.medida'), t('nifti.tabela.valor')]} rows={rows} />
      <p className="small dim">
        {t('nifti.regiao.nota_antes')}{' '}
        {isSlice ? t('nifti.regiao.nota_fatia') : t('nifti.regiao.nota_bloco', { modo })}{' '}
        {t('nifti.regiao.nota_voxel', { voxel: sizes.join(' × ') })}
      </p>
    </>
  )
}

function TooSmall() {
  const { pixDims } = useView().volume.header
  const { t } = useI18n()
  const menor = length(Math.min(...escalaSegura(pixDims)), 2)
  return <p className="small warn">{t('nifti.regiao.vazia', { menor })}</p>
}
