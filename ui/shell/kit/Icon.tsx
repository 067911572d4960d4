/** Arrows, marks and other signs are drawn smaller than pictures. */
const SIGN = /^[+?\u2190-\u22ff\u2308-\u23f0\u23f8-\u23fa\u25a0-\u25ff\u2713-\u2718\u271b\u27c0-\u2bff\uff0b]/

/** An emoji or a sign, drawn in the colour of the text. Decoration: the words beside it say the same. */
export function Icon({ children }: { children: string }) {
  const sign = SIGN.test(children) ? ' sign' : ''
  return (
    <span className={`icon${sign}`} aria-hidden="true">
      {plainSign(children)}
    </span>
  )
}

/**
 * Without the selector that turns an emoji coloured where the machine has a font of coloured ones, and with
 * the plus that our fonts have.
 */
export function plainSign(text: string): string {
  return text.replaceAll('\uFE0F', '').replaceAll('＋', '+')
}
