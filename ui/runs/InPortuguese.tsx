import { useI18n } from '../shell'

/** In the other languages people wonder why results are not in theirs. */
export function InPortuguese() {
  const { t, idioma } = useI18n()
  return idioma !== 'pt' && <p className="small faint">{t('resultados.em_portugues')}</p>
}
