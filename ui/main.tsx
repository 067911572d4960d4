import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import './shell/fonts.css'
import './shell/tokens.css'
import './shell/kit/kit.css'
import './frame/frame.css'
import { IDIOMA_PADRAO, normalizarIdioma } from '../shared/i18n'
import { App } from './frame/App'
import { LeaveQuestion } from './frame/LeaveQuestion'
import { Toasts } from './shell/frame/Toasts'
import { I18nProvider } from './shell/i18n'
import { loadTexts } from './shell/loadLanguage'

// Most likely the language in use. Its texts come while the back end answers the first questions.
const texts = loadTexts(normalizarIdioma(navigator.language) ?? IDIOMA_PADRAO)

const root = document.getElementById('root')
if (!root) throw new Error('Elemento #root não encontrado.')

// In a plain browser, without a host, the page for development and tests makes do with a made-up back end.
if (import.meta.env.MODE !== 'production' && !globalThis.lumacrest) {
  const { connectFakeBackEnd } = await import('./shell/dev/fakeBridge')
  Object.assign(globalThis, { fake: connectFakeBackEnd(new URLSearchParams(location.search)) })
}

let view = <App />
if (import.meta.env.MODE !== 'production' && location.hash === '#/pecas') {
  const { KitPage } = await import('./frame/dev/KitPage')
  await texts // the application itself waits for them when it starts
  view = (
    <>
      <KitPage />
      <Toasts />
    </>
  )
}

createRoot(root).render(
  <StrictMode>
    <I18nProvider>
      {view}
      <LeaveQuestion />
    </I18nProvider>
  </StrictMode>,
)
