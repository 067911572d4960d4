import type { RScriptMeta } from '../../shared/scripts'
import { installPackages, type Packages } from '../packages'
import { t, tellFailure, useStore } from '../shell'
import { followJob } from './run'
import { useLab } from './state'

/** The needed packages that R is known not to have. */
export function missingPackages(meta: RScriptMeta | null, pacotes: Packages['all']): string[] {
  const missing = new Set(pacotes?.filter(({ installed }) => !installed).map(({ name }) => name))
  return meta?.packages.filter((name) => missing.has(name)) ?? []
}

/** Installs packages in a run that the Lab follows. */
export async function installMissing(names: string[]) {
  if (names.length === 0 || useLab.getState().instalando) return
  useLab.setState({ instalando: true })
  try {
    followJob(await installPackages(names))
    useStore.getState().toast({
      kind: 'info',
      title: t('laboratorio.toast.instalacao_iniciada.titulo'),
      message: t('laboratorio.toast.instalacao_iniciada.texto'),
    })
  } catch (error) {
    tellFailure('laboratorio.toast.instalar_erro', error)
  } finally {
    useLab.setState({ instalando: false })
  }
}
