/** What every screen may use of the shell. */

export { holdsWords, normalizeText } from '../../shared/search'
export * from './Ago'
export * from './api'
export { Boundary } from './Boundary'
export * from './cardTexts'
export * from './colormaps'
export { useColumns } from './columns'
export * from './copyText'
export * from './external'
export * from './files'
export * from './format'
export { MenuBar } from './frame/MenuBar'
export * from './handover'
export { type I18n, type Preference, useI18n, useLoadedLanguages } from './i18n'
export { createKeeper, type Keeper, type KeptContent } from './keeper'
export * from './kit'
export * from './labels'
export {
  decimalDaTela,
  idiomaDaTela,
  localDaTela,
  type Translate,
  type TranslatePlural,
  t,
  tn,
} from './language'
export { atStake, type Ending, EVERY_ENDING, mayLeave, type Stake, setStake } from './leaving'
export { MarkdownBlock, MarkdownText } from './MarkdownText'
export { renderMarkdown } from './markdown'
export * from './oneAtATime'
export { type Part, part, ShowPart } from './Part'
export { perFrame } from './perFrame'
export * from './pictures'
export * from './portal'
export * from './reviewer'
export { forgetParams, navigate, ROUTES, type Route, type RouteParams, useRoute } from './router'
export * from './saveFile'
export { whenOthersSignIn, whileSignedIn } from './session'
export { type OpenDocument, type ToastRequest, tellFailure, useStore } from './store'
export { type Reading, useReading } from './useReading'
export { isCovered, listenToKeys } from './windowKeys'
