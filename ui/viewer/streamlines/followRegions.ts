import { errorMessage } from '../../shell'
import { SelecionadorDeTratos, type TractRegion, type TractSelection } from './selection'
import type { StreamlineIndex } from './voxelIndex'

/** Streamlines, and the regions that choose among them. */
export interface RegionChoice {
  /** Names the streamlines and the regions' grid. Others are looked up anew. */
  key: readonly unknown[]
  /** Finds the streamlines in the grid, which takes long. */
  lookUp(): StreamlineIndex
  /** There is nothing to choose by, so that isn't worth it. */
  idle?: boolean
  /** Of the whole grid. */
  labels: Uint8Array | null
  /** Others after every change inside `labels`, or of the regions. */
  changes: readonly unknown[]
  regions(): TractRegion[]
}

export type LookUp =
  | { state: 'none' }
  | { state: 'running' }
  | { state: 'failed'; reason: string }
  | { state: 'done'; selector: SelecionadorDeTratos }

interface Listener {
  /** What was selected before holds no more. */
  onLookUp(lookUp: LookUp): void
  onSelection(selection: TractSelection): void
}

/**
 * Keeps a selection up to date with its regions, also while they are painted. `follow` is to be called whenever
 * something of the choice may have changed. What failed is tried again with another key, or after the choice was idle.
 */
export function followRegions(choice: () => RegionChoice | null, { onLookUp, onSelection }: Listener) {
  let frame = 0
  let found: LookUp = { state: 'none' }
  let key: readonly unknown[] = []
  let selected: readonly unknown[] = []
  const later = (action: () => void) => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(action)
  }
  const tell = (lookUp: LookUp) => {
    found = lookUp
    selected = []
    onLookUp(lookUp)
  }

  const lookUp = () => {
    try {
      tell({ state: 'done', selector: new SelecionadorDeTratos(choice()!.lookUp()) })
    } catch (error) {
      tell({ state: 'failed', reason: errorMessage(error) })
    }
    follow()
  }
  const select = () => {
    const latest = choice()
    if (!latest || found.state !== 'done') return
    found.selector.definirRegioes(latest.regions())
    onSelection(found.selector.atualizar(latest.labels))
  }

  const follow = () => {
    const now = choice()
    const isOther = !isSame(now?.key ?? [], key)
    key = now?.key ?? []
    if (found.state !== 'none' && (isOther || (now?.idle && found.state !== 'done'))) {
      cancelAnimationFrame(frame)
      tell({ state: 'none' })
    }
    if (!now) return
    if (found.state === 'none' && !now.idle) {
      // The page first shows that it is at work.
      later(() => later(lookUp))
      tell({ state: 'running' })
    }
    const wanted = now.idle ? [] : [now.labels, ...now.changes]
    if (found.state !== 'done' || isSame(wanted, selected)) return
    selected = wanted
    // A brush changes more often than the picture can follow.
    later(select)
  }
  return {
    follow,
    end: () => cancelAnimationFrame(frame),
  }
}

function isSame(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((part, i) => part === b[i])
}
