const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i

/**
 * The one form in which a portal's address is kept and called: scheme, host, port and path, without the
 * API's own prefix. The empty text for what is no web address; https when no scheme was typed.
 */
export function normalizePortalUrl(valor: unknown): string {
  const texto = typeof valor === 'string' ? valor.trim() : ''
  const completo = hasScheme(texto) ? texto : `https://${texto}`
  if (!texto || !URL.canParse(completo)) return ''
  const { protocol, host, pathname } = new URL(completo)
  if ((protocol !== 'https:' && protocol !== 'http:') || !host) return ''
  const caminho = pathname
    .replace(/\/+$/, '')
    .replace(/\/api\/v1$/i, '')
    .replace(/\/+$/, '')
  return `${protocol}//${host}${caminho}`
}

export function hasScheme(texto: string): boolean {
  return SCHEME.test(texto)
}
