/** What the page may load and run. The back end sends it as a header, and the build writes it into the page. */
export const CSP =
  "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; font-src 'self' data:; " +
  "img-src 'self' data: blob: file:; connect-src 'self'; worker-src 'self' blob:"
