import type { RScriptMeta } from '../../shared/scripts'
import { useStore } from '../shell'

/** The parameter with which a card chooses one of several models, and its value for this one: it begins the model's name. */
export function choiceOf(
  { params, tags }: Pick<RScriptMeta, 'params' | 'tags'>,
  model: string,
): { name: string; value: string } | undefined {
  const isModel = (value: string) => tags.some((tag) => tag.startsWith(`${value}-`))
  for (const { name, options = [] } of params) {
    const chosen = options.find(({ value }) => model.startsWith(`${value}-`))
    if (chosen && options.every(({ value }) => isModel(value))) return { name, value: chosen.value }
  }
  return undefined
}

/** What a card must be given to run this model, where it has such a choice. The other parameters have their defaults. */
export function modelParameters(
  card: string | undefined,
  model: string,
): Record<string, unknown> | undefined {
  const meta = useStore.getState().scripts.find(({ id }) => id === card)
  const choice = meta && choiceOf(meta, model)
  if (!choice) return undefined
  const defaults = meta.params.map((param) => [param.name, param.default])
  return { ...Object.fromEntries(defaults), [choice.name]: choice.value }
}
