import { createStore } from 'zustand'
import type { NiftiHeaderInfo, Triple } from '../../../shared/imaging'
import { api, errorMessage, unwrap } from '../../shell'
import { resumirSerie, type SeriesSummary } from '../kit'
import { perView } from './view'

export interface Series {
  voxel: Triple
  values: number[]
  resumo: SeriesSummary | null
}

export interface SeriesState {
  /** Switched on by the person. */
  shown: boolean
  loading: boolean
  series: Series | null
  error: string | null
}

/** So that a cross-hair that is being moved asks once, where it rests. */
const REST_MS = 170

const SECONDS: Record<string, number> = { '': 1, s: 1, ms: 1e-3, µs: 1e-6 }

/** The course of the voxel under the cross-hair, through the frames of a series. It rests while out of sight. */
export const seriesOf = perView((view) => {
  const store = createStore<SeriesState>(() => ({ shown: true, loading: false, series: null, error: null }))
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The voxel whose course is shown or on its way. */
  let asked: Triple | null = null

  const ask = async (voxel: Triple) => {
    const [x, y, z] = voxel
    const answer = await api.img
      .voxelSeries({ path: view.volume.filePath, x, y, z })
      .then(unwrap)
      .then(
        ({ values }) => ({ series: { voxel, values, resumo: resumirSerie(values) }, error: null }),
        (error) => ({ series: null, error: errorMessage(error) }),
      )
    if (asked === voxel) store.setState({ ...answer, loading: false })
  }
  const follow = () => {
    const { position, displayed } = view.getState()
    const wanted = store.getState().shown && displayed ? position : null
    if (wanted === asked) return
    clearTimeout(timer)
    asked = wanted
    store.setState({ loading: wanted !== null })
    if (wanted) timer = setTimeout(ask, REST_MS, wanted)
  }
  follow()
  view.subscribe(follow)
  store.subscribe(follow)
  view.ended.addEventListener('abort', () => clearTimeout(timer))
  return store
})

/** Between two frames; null when the file doesn't say, or doesn't count in time. */
export function frameSeconds({ tr, units }: NiftiHeaderInfo): number | null {
  const factor = SECONDS[units.split(' / ')[1] ?? '']
  return tr && factor ? tr * factor : null
}
