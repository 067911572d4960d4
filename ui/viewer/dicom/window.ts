import type { TextKey } from '../../../shared/i18n'
import type { DicomFrame } from '../../../shared/imaging'
import { rangeToWindow } from '../../shell'

export interface DisplayWindow {
  center: number
  width: number
}

export const CT_PRESETS = [
  { id: 'cerebro', label: 'dicom.ct.preset.cerebro', center: 40, width: 80 },
  { id: 'avc', label: 'dicom.ct.preset.avc', center: 35, width: 35 },
  { id: 'osso', label: 'dicom.ct.preset.osso', center: 500, width: 2000 },
  { id: 'pulmao', label: 'dicom.ct.preset.pulmao', center: -600, width: 1500 },
  { id: 'abdome', label: 'dicom.ct.preset.abdome', center: 50, width: 400 },
] as const satisfies ({ id: string; label: TextKey } & DisplayWindow)[]

const SAME = 0.51

/** The preset that a window is, but for the crumbs of a drag; null for any other. */
export function presetOf(win: DisplayWindow | null) {
  const near = (a: number, b: number) => Math.abs(a - b) <= SAME
  return (
    (win && CT_PRESETS.find(({ center, width }) => near(win.center, center) && near(win.width, width))) ??
    null
  )
}

type Values = Pick<DicomFrame, 'min' | 'max'>

/** From the least value of a frame to its greatest. */
export function autoWindow({ min, max }: Values): DisplayWindow {
  return max > min ? rangeToWindow(min, max) : { center: min, width: 1 }
}

/** The one that the file gives, when that is of any use. */
export function defaultWindow(
  frame: Values & Pick<DicomFrame, 'windowCenter' | 'windowWidth'>,
): DisplayWindow {
  const { windowCenter: center, windowWidth: width } = frame
  return center !== null && width !== null && width > 0 ? { center, width } : autoWindow(frame)
}

/** Down brightens, right flattens; 400 pixels go through all of a frame's values. */
export function dragWindow({ center, width }: DisplayWindow, { min, max }: Values, dx: number, dy: number) {
  const step = Math.max((max > min ? max - min : 1) / 400, 0.05)
  return { center: center - dy * step, width: Math.max(1e-6, width + dx * step) }
}
