import type { RScriptMeta } from '../../shared/scripts'
import { api, errorMessage, t, unwrap, useStore } from '../shell'
import { seguirJob } from './run'
import { type EstadoDoLab, useLab } from './state'

export async function carregarPacotes() {
  if (useLab.getState().pacotesCarregando) return
  useLab.setState({ pacotesCarregando: true, pacotesErro: null })
  const answer = await api.r.packages()
  useLab.setState({
    pacotesCarregando: false,
    ...(answer.ok ? { pacotes: answer.data } : { pacotesErro: answer.error }),
    pacotesSemResposta: !answer.ok && answer.code === 'unavailable',
  })
}

/** The needed packages that R is known not to have. */
export function pacotesAusentes(meta: RScriptMeta | null, pacotes: EstadoDoLab['pacotes']): string[] {
  const missing = new Set(pacotes?.filter(({ installed }) => !installed).map(({ name }) => name))
  return meta?.packages.filter((name) => missing.has(name)) ?? []
}

export async function instalarAusentes() {
  const { meta, pacotes, instalando } = useLab.getState()
  const missing = pacotesAusentes(meta, pacotes)
  if (missing.length === 0 || instalando) return
  useLab.setState({ instalando: true })
  const { toast } = useStore.getState()
  try {
    const { jobId } = unwrap(await api.r.installPackages(missing))
    seguirJob(jobId)
    toast({
      kind: 'info',
      title: t('laboratorio.toast.instalacao_iniciada.titulo'),
      message: t('laboratorio.toast.instalacao_iniciada.texto'),
    })
  } catch (error) {
    toast({ kind: 'error', title: t('laboratorio.toast.instalar_erro'), message: errorMessage(error) })
  } finally {
    useLab.setState({ instalando: false })
  }
}
