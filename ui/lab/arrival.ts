import { useEffect } from 'react'
import { useJobs } from '../runs'
import { forgetParams, isCovered, takeLabRequest, useRoute } from '../shell'
import { useAssistente } from './assistant/state'
import { selecionarScript } from './cards'
import { cancelar, executar } from './run'
import { useLab } from './state'

/** Takes what the address and other screens hand over. */
export function useArrival() {
  const route = useRoute()

  useEffect(() => {
    // The desk was left alone for a while: files may have come or gone, and so may the run.
    const { jobId } = useLab.getState()
    const known = useJobs.getState().jobs.some(({ id }) => id === jobId)
    useLab.setState({ infoArquivos: {}, jobLocal: null, ...(!known && { jobId: null }) })
    useAssistente.setState({ status: null, erroStatus: null })
  }, [])

  useEffect(() => {
    if (useLab.getState().handledRoute === route) return
    useLab.setState({ handledRoute: route })
    const { card, files, added, ...run } = takeLabRequest(route)
    if (files) useLab.setState({ entradas: files })
    // The card that they are for may be chosen next: none makes room for them yet.
    if (added) useLab.setState(({ entradas }) => ({ entradas: [...new Set([...entradas, ...added])] }))
    // Who merely comes back finds the desk as it was, the run included.
    const isBack = route.revisited && card === useLab.getState().requestedCard
    if (card && (run.params || !isBack)) selecionarScript(card, run.params && run)
    if (route.params.acao) act(route.params.acao)
  }, [route])
}

/** The application menu's analysis items. */
function act(action: string) {
  forgetParams()
  if (action === 'executar' && !isCovered()) executar()
  else if (action === 'cancelar') cancelar()
  else if (action === 'console')
    useLab.setState({ abaDireita: 'console', isTabChosen: true, seguirConsole: true })
}
