import { usePlayground } from './state'

const MAX_GRAFICOS = 80

/** Also those that have left the gallery: a plot is told of when it is drawn and again with the command's answer. */
const seen = new Set<string>()
let count = 0

export function addPlots(paths: string[], comando: string) {
  const fresh = [...new Set(paths)].filter((path) => path && !seen.has(path))
  if (fresh.length === 0) return
  const quando = new Date().toISOString()
  const added = fresh.map((caminho) => {
    seen.add(caminho)
    return { id: ++count, caminho, comando, quando }
  })
  usePlayground.setState(({ plots, tab }) => ({
    plots: plots.concat(added).slice(-MAX_GRAFICOS),
    tab: tab === 'assistente' ? tab : 'graficos',
  }))
}

export function clearPlots() {
  seen.clear()
  usePlayground.setState({ plots: [] })
}
