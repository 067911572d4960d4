import { Placeholder } from '../shell'

export * from './decision'
export * from './marks'
export * from './progress'
export * from './useModelos'
export * from './usePesos'

export function ModelsView() {
  return <Placeholder />
}
