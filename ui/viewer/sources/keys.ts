import { listenToKeys } from '../../shell'
import { irPara, type Sources } from './state'

/** Leads through the instants by the window's keys while the viewer is the one in use. Answers how to stop. */
export function followKeys(sources: Sources): () => void {
  const { serie, resumo } = sources.data
  return listenToKeys(({ key, shiftKey }) => {
    const { instante } = sources.getState()
    const step = shiftKey ? 10 : 1
    const actions: Record<string, () => void> = {
      ArrowRight: () => irPara(sources, instante + step),
      ArrowLeft: () => irPara(sources, instante - step),
      Home: () => irPara(sources, 0),
      End: () => irPara(sources, serie.nInstantes - 1),
      ' ': () => sources.setState(({ isPlaying }) => ({ isPlaying: !isPlaying })),
      p: () => irPara(sources, resumo.pico.instante),
    }
    return actions[key.length === 1 ? key.toLowerCase() : key]
  })
}
