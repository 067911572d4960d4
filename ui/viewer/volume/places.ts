import type { ComponentType } from 'react'
import type { Chave } from '../../../shared/i18n'
import { pick } from './crosshair'
import { ImageTab } from './ImageTab'
import type { SliceLayer } from './layer'
import type { PressAction } from './press'

// Where tools and layers are put into the viewer: each has a folder of its own and a line here. What belongs to one
// volume only is kept with `perView`. Sections of the image tab stand in `ImageTab`, buttons in `Toolbar`.

/** Of the side panel. All stay built while hidden; `useView` tells them their volume. */
export const TABS: { id: string; label: Chave; body: ComponentType }[] = [
  { id: 'imagem', label: 'nifti.controles.titulo', body: ImageTab },
]

/** Drawn over the slice in this order, under the cross-hair. */
export const LAYERS: SliceLayer[] = []

/** Who gets a press on a plane: the first that takes it. Whatever no tool takes moves the cross-hair. */
export const PRESS_ACTIONS: PressAction[] = [pick]
