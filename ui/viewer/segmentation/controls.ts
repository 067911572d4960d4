import type { Triple } from '../../../shared/imaging'
import type { Plane } from '../kit'

/** What the segment editor gives the viewer on whose planes people draw. */
export interface SegmentEditorControls {
  /** One for each press, followed by `traco` at the pressed voxel, then with each movement, and by `concluirGesto`. */
  iniciarGesto(): void
  /** From the gesture's last voxel to the current one. */
  traco(de: Triple, ate: Triple, plano: Plane): void
  concluirGesto(): void
  desfazer(): void
  refazer(): void
  /** Whether a press on a plane is the chosen tool's. */
  desenhaSobreAImagem(): boolean
}
