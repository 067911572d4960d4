import { useI18n } from '../../shell'
import { lettersAround } from './letters'

/** Which side of the body lies where, at the edges of a scene that turns. Nothing is claimed of `unknown` ones. */
export function Sides({ camera, unknown }: { camera: Float32Array; unknown?: boolean }) {
  const { t } = useI18n()
  const letters = lettersAround(camera, t)
  return ['right', 'left', 'top', 'bottom'].map((side, i) => (
    <span key={side} className={`edge ${side}`}>
      {unknown ? '?' : letters[i]}
    </span>
  ))
}
