import type { ComponentType } from 'react'
import type { TextKey } from '../../../shared/i18n'
import { crosshair, pick } from '../planes/crosshair'
import type { SliceLayer } from '../planes/layer'
import type { PressAction } from '../planes/press'
import { brushOutline } from '../segmentation/brush'
import { labels } from '../segmentation/layer'
import { drawSegment } from '../segmentation/press'
import { SegmentationTab } from '../segmentation/SegmentationTab'
import { SEGMENTATION_TAB } from '../segmentation/state'
import { SolidTab } from '../solid/SolidTab'
import { SolidTools } from '../solid/SolidTools'
import { SOLID_TAB } from '../solid/state'
import { VolumeRender } from '../solid/VolumeRender'
import { AnnotationsTab } from './annotations/AnnotationsTab'
import { annotations } from './annotations/layer'
import { ANNOTATIONS_TAB, placePoint } from './annotations/state'
import { glyphs } from './glyphs/layer'
import { ImageTab } from './ImageTab'
import { regionOutline } from './measure/layer'
import { drawRegion } from './measure/region'
import { overlay } from './overlay/layer'
import { tracts } from './tracts/layer'

// Where tools and layers are put into the viewer: each has a folder of its own and a line here. What a tool knows of
// one volume is kept with `perView`. Sections of the image tab stand in `ImageTab`, buttons in `Toolbar`.

/** Of the side panel. All stay built while hidden; `useView` tells them their volume. */
export const TABS: { id: string; label: TextKey; body: ComponentType; solidOnly?: true }[] = [
  { id: SOLID_TAB, label: 'volume3d.painel.titulo', body: SolidTab, solidOnly: true },
  { id: 'imagem', label: 'nifti.controles.titulo', body: ImageTab },
  { id: SEGMENTATION_TAB, label: 'nifti.segmentacao.titulo', body: SegmentationTab },
  { id: ANNOTATIONS_TAB, label: 'nifti.marcacoes.titulo', body: AnnotationsTab },
]

/** The volume as a solid body, in place of its planes; its tools, in place of theirs; and its tab. */
export const SOLID = { View: VolumeRender, Tools: SolidTools, tab: SOLID_TAB }

/** Drawn over each slice, in this order. */
export const LAYERS: SliceLayer[] = [
  overlay,
  labels,
  glyphs,
  tracts,
  crosshair,
  regionOutline,
  annotations,
  brushOutline,
]

/** A press on a plane goes to the first that takes it: what no tool takes moves the cross-hair. */
export const PRESS_ACTIONS: PressAction[] = [placePoint, drawSegment, drawRegion, pick]
