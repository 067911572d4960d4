import type { ComponentType } from 'react'
import type { Stake } from '../shell'

/** Files that belong over the opened one. */
export interface DocAttachment {
  /** A volume over a volume. */
  overlay?: string
  /** A table of annotations over a recording. */
  annotations?: string
  /** The overlay is a proposal that a person is to review. */
  revisar?: true
}

/**
 * What discarding a viewer would lose: nothing; "keep" for what no file could hold, such as measurements, so that
 * the viewer stays alive but closing doesn't ask; or unsaved work, with the sentence for the question, and what is to
 * be done when the person leaves it all the same.
 */
export type PanelMark = null | 'keep' | ({ unsaved: () => string } & Pick<Stake, 'leave'>)

/**
 * What the Viewer gives each viewer. Up to ten stay mounted: timers, animations and memory follow `displayed`, and
 * keys of the whole window follow `inUse`.
 */
export interface ViewerProps {
  /** Another path gives a new viewer: nothing of one file ever meets another. */
  path: string
  /** The file that was opened: `path` may be what it was converted into. */
  original: string
  attachment: DocAttachment | undefined
  displayed: boolean
  /** Behind another tab, and for a while behind another screen: what can be read again is worth no memory. */
  resting: boolean
  /** Displayed, and in the split view the half last pressed or focused. */
  inUse: boolean
  onMark(mark: PanelMark): void
}

export type Viewer = ComponentType<ViewerProps>
