export const EVENTO_ABRIR = 'lumacrest:paleta-abrir'

/** Any view may open the command palette. */
export function abrirPaleta() {
  window.dispatchEvent(new Event(EVENTO_ABRIR))
}
