export { abrirPaleta } from './open'

export function Paleta() {
  return null
}
