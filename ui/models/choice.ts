import { useStore } from '../shell'

/**
 * What a card must be given to run this model, where one of its parameters chooses among several: the choices begin the
 * models' names. The other parameters have their defaults.
 */
export function parametrosDoModelo(
  card: string | undefined,
  model: string,
): Record<string, unknown> | undefined {
  const { params = [], tags = [] } = useStore.getState().scripts.find(({ id }) => id === card) ?? {}
  const isModel = (value: string) => tags.some((tag) => tag.startsWith(`${value}-`))
  const choice = params.find(
    ({ options = [] }) => options.length > 1 && options.every(({ value }) => isModel(value)),
  )
  const chosen = choice?.options?.find(({ value }) => model.startsWith(`${value}-`))
  if (!chosen) return undefined
  return Object.fromEntries(
    params.map((param) => [param.name, param === choice ? chosen.value : param.default]),
  )
}
