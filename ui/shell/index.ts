/** What every screen may use of the shell. */
export * from './api'
export * from './cardTexts'
export * from './colormaps'
export * from './files'
export * from './format'
export { MenuBar } from './frame/MenuBar'
export { type I18n, type Preferencia, useI18n } from './i18n'
export type { ConsoleLine } from './jobEvents'
export * from './kit'
export * from './labels'
export {
  decimalDaTela,
  idiomaDaTela,
  localDaTela,
  type Traduzir,
  type TraduzirPlural,
  t,
  tn,
} from './language'
export { renderMarkdown } from './markdown'
export * from './oneAtATime'
export { Placeholder } from './Placeholder'
export * from './pictures'
export * from './portal'
export * from './reviewer'
export { navigate, ROUTES, type Route, type RouteKey, type RouteParams, useRoute } from './router'
export { type OpenDocument, type Toast, type ToastRequest, useStore } from './store'
