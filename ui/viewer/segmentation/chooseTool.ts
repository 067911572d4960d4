import { useEffect } from 'react'
import { type Route, useRoute } from '../../shell'
import { useView, useViewState, type VolumeView } from '../planes/view'
import { descartarContorno } from './contour'
import { editorOf, isBusy, SEGMENTATION_TAB } from './state'
import { FERRAMENTAS, type Tool } from './tools'

export function chooseTool(view: VolumeView, ferramenta: Tool) {
  // What was drawn for a contour belongs to that tool alone.
  if (ferramenta !== 'contorno') descartarContorno(view)
  editorOf(view).setState({ ferramenta, aviso: null, resultado: null })
}

let handled: Route | null = null

/** Takes up the tool that the palette puts into the address, in the viewer in use. */
export function useToolOfAddress() {
  const view = useView()
  const route = useRoute()
  const inUse = useViewState((state) => state.inUse)
  useEffect(() => {
    const tool = FERRAMENTAS.find((id) => id === route.params.ferramenta)
    if (!inUse || !tool || route.revisited || route === handled) return
    handled = route
    view.setState({ tab: SEGMENTATION_TAB })
    if (!isBusy(editorOf(view).getState())) chooseTool(view, tool)
  }, [view, route, inUse])
}
