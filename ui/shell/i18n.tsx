import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { I18nProvider as AriaLocale } from 'react-aria-components/I18nProvider'
import {
  etiquetaLocal,
  IDIOMA_PADRAO,
  IDIOMAS,
  idiomaEfetivo,
  type Language,
  traduzir,
  traduzirPlural,
} from '../../shared/i18n'
import { api } from './api'
import { definirIdiomaDaTela, idiomaDaTela, type Translate, type TranslatePlural, t } from './language'
import { isLoaded, loadLanguage } from './loadLanguage'
import { useStore } from './store'

export type Preference = 'auto' | Language

export interface I18n {
  idioma: Language
  /** The setting as it stands: "auto" or a language. */
  preferencia: Preference
  /** Locale tag for numbers and dates. */
  local: string
  t: Translate
  tn: TranslatePlural
  /** Saves another preference; the screen follows when the settings have it. */
  trocar(preferencia: Preference): Promise<void>
}

const I18nContext = createContext<I18n>(textsOf(IDIOMA_PADRAO, 'auto', async () => {}))

/** The texts of the screen's language. A view that reads them is drawn again when the language changes. */
export function useI18n(): I18n {
  return useContext(I18nContext)
}

export function I18nProvider({ children }: { children: ReactNode }) {
  const [own, setOwn] = useState<Preference>('auto')
  const [system, setSystem] = useState<Language>(IDIOMA_PADRAO)
  const preferencia = useStore((state) => state.settings?.language) ?? own
  const systemLanguage = useStore((state) => state.appInfo?.systemLanguage) ?? system
  const idioma = useLoaded(idiomaEfetivo(preferencia, systemLanguage))

  useEffect(() => {
    let mounted = true
    Promise.all([api.app.info(), api.settings.get()]).then(
      ([info, settings]) => {
        if (!mounted) return
        setSystem(info.systemLanguage ?? IDIOMA_PADRAO)
        setOwn(settings.language ?? 'auto')
      },
      () => {},
    )
    return () => {
      mounted = false
    }
  }, [])

  // While drawing, not after it: the formatters that the views below call must already know.
  if (idiomaDaTela() !== idioma) definirIdiomaDaTela(idioma)
  useLayoutEffect(() => {
    document.documentElement.lang = etiquetaLocal(idioma)
  }, [idioma])

  const value = useMemo(
    () =>
      textsOf(idioma, preferencia, async (choice) => {
        setOwn(choice)
        await useStore.getState().saveSettings({ language: choice })
      }),
    [idioma, preferencia],
  )
  return (
    <AriaLocale locale={value.local}>
      <I18nContext value={value}>{children}</I18nContext>
    </AriaLocale>
  )
}

/** The wanted language as soon as its texts are here, and until then the one shown so far. */
function useLoaded(wanted: Language): Language {
  const [shown, setShown] = useState(IDIOMA_PADRAO)
  useEffect(() => {
    let mounted = true
    loadLanguage(wanted).then(
      () => mounted && setShown(wanted),
      () => useStore.getState().toast({ kind: 'error', title: t('aviso.idioma_nao_carregou') }),
    )
    return () => {
      mounted = false
    }
  }, [wanted])
  return isLoaded(wanted) ? wanted : shown
}

/** For a search that finds things by their names in any language: those whose texts are here, soon all. */
export function useLoadedLanguages(): readonly Language[] {
  const [loaded, setLoaded] = useState<readonly Language[]>(() => IDIOMAS.filter(isLoaded))
  useEffect(() => {
    Promise.allSettled(IDIOMAS.map(loadLanguage)).then(() => setLoaded(IDIOMAS.filter(isLoaded)))
  }, [])
  return loaded
}

function textsOf(idioma: Language, preferencia: Preference, trocar: I18n['trocar']): I18n {
  return {
    idioma,
    preferencia,
    local: etiquetaLocal(idioma),
    t: (chave, valores) => traduzir(idioma, chave, valores),
    tn: (chave, n, valores) => traduzirPlural(idioma, chave, n, valores),
    trocar,
  }
}
