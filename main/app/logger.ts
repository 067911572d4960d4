type Write = (...values: unknown[]) => void

export const log: { debug: Write; info: Write; warn: Write; error: Write } = {
  debug: () => {},
  info: (...values) => console.info(...values),
  warn: (...values) => console.warn(...values),
  error: (...values) => console.error(...values),
}
