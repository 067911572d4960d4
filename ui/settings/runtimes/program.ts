import type { AppInfo } from '../../../shared/app'
import { api, showInFolder, t, tellFailure, useStore } from '../../shell'

// R and Python are looked for and named in the same way.

export type Runtime = 'r' | 'python'

export interface Program {
  available: boolean
  version: string | null
  path: string | null
  error?: string
  /** The application's own environment goes on being used instead. */
  isSecond?: boolean
}

const TEXTS = {
  r: {
    windowsName: 'Rscript.exe',
    chosen: 'config.r.toast.caminho_definido',
    refused: 'config.r.toast.rscript_invalido',
    failed: 'config.r.toast.caminho_erro',
  },
  python: {
    windowsName: 'python.exe',
    chosen: 'config.python.toast.interpretador_definido',
    refused: 'config.python.toast.interpretador_invalido',
    failed: 'config.python.toast.interpretador_erro',
  },
} as const

/** Says what a search has found. */
export function tellFound(runtime: Runtime, { available, version, path }: Program) {
  const title = `config.${runtime}.toast.${available ? 'encontrado' : 'nao_encontrado'}` as const
  useStore.getState().toast({
    kind: available ? 'success' : 'warning',
    title: t(title),
    message: t(`${title}_msg`, { versao: version ?? '', caminho: path ?? '' }),
  })
}

/**
 * Lets the person name the program's file, and says whether it can be used.
 * @param adopt Takes it into use, when it can be.
 */
export async function chooseProgram(
  runtime: Runtime,
  app: AppInfo | null,
  adopt: (path: string) => Promise<Program>,
) {
  const { windowsName, chosen, refused, failed } = TEXTS[runtime]
  const every = { name: t('config.arquivo.todos'), extensions: ['*'] }
  // On Windows programs are known by their ending.
  const filters = app?.platform === 'win32' ? [{ name: windowsName, extensions: ['exe'] }, every] : [every]
  try {
    const caminho = await api.settings.chooseFile(filters)
    if (!caminho) return
    const { available, version, error, isSecond } = await adopt(caminho)
    if (!available) return tellFailure(refused, error || t(`${refused}_msg`))
    const title = isSecond ? 'config.python.toast.interpretador_segundo' : chosen
    useStore.getState().toast({
      kind: isSecond ? 'info' : 'success',
      title: t(title),
      message: t(`${title}_msg`, { versao: version ?? '', caminho }),
    })
  } catch (error) {
    tellFailure(failed, error)
  }
}

export function showProgram(path: string) {
  return showInFolder(path, 'config.erro.pasta')
}
