import { createStore, useStore } from 'zustand'
import type { Triple } from '../../../../shared/imaging'
import { saveFile, t } from '../../../shell'
import {
  arredondar,
  decimalsInMm,
  escalaSegura,
  estatisticasRegiao,
  length,
  lengthScale,
  type PlaneRegion,
  type ProfilePoint,
  perfilParaCsv,
  type RegionStatistics,
  sample,
  stemOf,
  voxelOfPixel,
} from '../../kit'
import type { PressAction } from '../../planes/press'
import { copiarTexto } from '../../planes/probe'
import { sliceOf } from '../../planes/slices'
import { geometryOf, perView, planeLabel, slabOf, useView, type VolumeView } from '../../planes/view'
import { amostrarLinha } from './profile'

export const FERRAMENTAS = ['nenhuma', 'retangulo', 'circulo', 'linha'] as const
export type Tool = (typeof FERRAMENTAS)[number]

interface Measuring {
  ferramenta: Tool
  /** The one that there is, on whichever plane it was drawn. */
  regiao: PlaneRegion | null
  /** Of the next circle. */
  raioMm: number
  /** How many drawings were finished: each brings its values into view. */
  doneCount: number
}

export const measuringOf = perView((view) => {
  const store = createStore<Measuring>(() => ({
    ferramenta: 'nenhuma',
    regiao: null,
    raioMm: 10 * lengthScale(view.volume.header.pixDims),
    doneCount: 0,
  }))
  store.subscribe(({ regiao }, before) => {
    if (!regiao === !before.regiao) return
    view.setState(({ marks }) => ({ marks: { ...marks, region: regiao && 'keep' } }))
  })
  return store
})

export function useMeasuring<T>(select: (state: Measuring) => T): T {
  return useStore(measuringOf(useView()), select)
}

export const drawRegion: PressAction = {
  takes: (view) => measuringOf(view).getState().ferramenta !== 'nenhuma',
  cursor: 'cell',
  press(view, { plane, colF, rowF }) {
    const store = measuringOf(view)
    const { ferramenta, raioMm } = store.getState()
    const end = () => {
      view.setState({ tab: 'imagem' })
      store.setState(({ doneCount }) => ({ doneCount: doneCount + 1 }))
    }
    if (ferramenta === 'circulo') {
      const { dCol, dRow, dRef } = geometryOf(view, plane, view.getState().position)
      const decimals = decimalsInMm(view.volume.header.pixDims)
      const circle = (raioMm: number): PlaneRegion => ({
        ...{ plane, tipo: 'circulo', col: colF, row: rowF, raioMm },
      })
      store.setState({ regiao: circle(raioMm) })
      return {
        end,
        move(at) {
          const toPointer = Math.hypot((at.colF - colF) * dCol, (at.rowF - rowF) * dRow)
          const raioMm = Math.max(dRef / 2, toPointer)
          store.setState({ raioMm: arredondar(raioMm, decimals), regiao: circle(raioMm) })
        },
      }
    }
    const tipo = ferramenta === 'linha' ? 'linha' : 'retangulo'
    const draw = (col1: number, row1: number) =>
      store.setState({ regiao: { plane, tipo, col0: colF, row0: rowF, col1, row1 } })
    // A rectangle that isn't dragged holds one pixel.
    const first = tipo === 'linha' ? 0 : 1
    draw(colF + first, rowF + first)
    return { move: (at) => draw(at.colF, at.rowF), end }
  },
}

/** How thick the slices are that a region's plane shows. */
export function thicknessMm(view: VolumeView, { plane }: PlaneRegion): number {
  const state = view.getState()
  const { from, to } = slabOf(view, plane, state)
  return (to - from + 1) * geometryOf(view, plane, state.position).dSlice
}

/** Of what the region's plane shows, be it a slice or a projection. */
export function statisticsOf(view: VolumeView, region: PlaneRegion): RegionStatistics | null {
  const geom = geometryOf(view, region.plane, view.getState().position)
  return estatisticasRegiao(sliceOf(view)(region.plane).data, geom, region, thicknessMm(view, region))
}

/** The values along a line, in the frame on display. */
export function profileOf(view: VolumeView, region: PlaneRegion | null): ProfilePoint[] {
  if (region?.tipo !== 'linha') return []
  const { dims, header } = view.volume
  const { frame, position } = view.getState()
  const voxelAt = (column: number, row: number): Triple =>
    voxelOfPixel(region.plane, dims, position, Math.floor(column), Math.floor(row))
  const start = voxelAt(region.col0, region.row0)
  const end = voxelAt(region.col1, region.row1)
  return amostrarLinha(frame.data, dims, escalaSegura(header.pixDims), start, end)
}

export async function exportarPerfil(view: VolumeView) {
  const samples = profileOf(view, measuringOf(view).getState().regiao)
  if (samples.length === 0) return
  const name = `${stemOf(view.volume.filePath)}_perfil.csv`
  await saveFile(name, () => perfilParaCsv(samples), {
    failed: 'nifti.captura.erro',
    saved: 'nifti.perfil.exportado',
  })
}

/** Those that are told as measurements, in the order in which they are read. */
export const MEASURES = [
  'media',
  'desvio',
  'mediana',
  'minimo',
  'maximo',
  'p5',
  'p25',
  'p75',
  'p95',
] as const satisfies (keyof RegionStatistics)[]

export async function copiarRegiao(view: VolumeView) {
  const { regiao } = measuringOf(view).getState()
  const statistics = regiao && statisticsOf(view, regiao)
  if (!statistics || regiao.tipo === 'linha') return
  const { n, areaMm2, volumeMl } = statistics
  const shape =
    regiao.tipo === 'circulo'
      ? t('nifti.regiao.circulo_raio', { raio: length(regiao.raioMm, 2) })
      : t('nifti.ferramenta.retangulo')
  const lines = [
    [t('nifti.regiao.plano'), t(planeLabel(view, regiao.plane))],
    [t('nifti.regiao.forma'), shape],
    [t('nifti.regiao.voxels'), n],
    [t('nifti.regiao.area_mm2'), length(areaMm2, 2)],
    [t('nifti.regiao.volume_ml'), length(volumeMl, 4)],
    ...MEASURES.map((measure) => [t(`nifti.regiao.${measure}`), sample(statistics[measure])]),
  ]
  await copiarTexto(lines.map((line) => line.join('\t')).join('\n'), t('nifti.regiao.copiada'))
}
