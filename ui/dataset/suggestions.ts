import { SCRIPT_CATEGORIES, type ScriptCategory } from '../../shared/constants'
import type { TextKey } from '../../shared/i18n'
import type { RScriptMeta } from '../../shared/scripts'
import type { Translate } from '../shell'

const MAX_SUGGESTIONS = 6
const FROM_EACH_CATEGORY = 2

const SIGNAL_MODALITIES = ['eeg', 'ieeg', 'meg', 'nirs', 'fnirs']
const VOLUME_MODALITIES = ['mri', 'fmri', 'dwi', 'dti', 'pet', 'ct', 'asl']
/** Of cards that suit signals, whatever their category. */
const SIGNAL_TAGS = ['eeg', 'meg', 'ieeg', 'sinais', 'espectro', 'conectividade', 'nirs']

/** The analyses that suit a dataset's modalities, the most fitting first. */
export function suggestScripts(scripts: RScriptMeta[], modalities: string[]): RScriptMeta[] {
  const present = modalities.map((modality) => modality.toLowerCase())
  const hasSignals = present.some((modality) => SIGNAL_MODALITIES.includes(modality))
  const hasVolumes = present.some((modality) => VOLUME_MODALITIES.includes(modality))
  const forSignals = scripts.filter(({ tags }) => tags.some((tag) => SIGNAL_TAGS.includes(tag.toLowerCase())))
  const byCategory = categoriesFor(hasSignals, hasVolumes).flatMap((category) =>
    scripts.filter((card) => card.category === category).slice(0, FROM_EACH_CATEGORY),
  )
  const fitting = new Set([...(hasSignals ? forSignals : []), ...byCategory])
  return [...(fitting.size > 0 ? fitting : scripts)].slice(0, MAX_SUGGESTIONS)
}

function categoriesFor(hasSignals: boolean, hasVolumes: boolean): ScriptCategory[] {
  return [
    ...(hasSignals ? (['sinais'] as const) : []),
    ...(hasVolumes ? (['qualidade', 'preparacao', 'descritiva'] as const) : []),
    'estatistica',
    'bayesiana',
    'machine-learning',
    ...(hasSignals || hasVolumes ? [] : (['preparacao', 'qualidade', 'descritiva'] as const)),
    'relatorio',
  ]
}

export function categoryLabel(category: string, t: Translate): string {
  const isKnown = SCRIPT_CATEGORIES.some(({ value }) => value === category)
  return isKnown ? t(`dataset.categoria.${category.replaceAll('-', '_')}` as TextKey) : category
}

export function categoryIcon(category: string): string {
  return SCRIPT_CATEGORIES.find(({ value }) => value === category)?.icon ?? '⚗️'
}
