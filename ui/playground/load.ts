/*
 * Takes files through a queue into R, one at a time, each under an object name that can be changed
 * first. enfileirar fills the queue and proposes a name; carregar checks the name, has R load the
 * first path and moves on to the next. The loading flag guards the shared store: while it is set,
 * new files are only appended and cancelling does nothing.
 */
import { create } from 'zustand'
import type { ImageKind } from '../../shared/files'
import { MAX_OBJECT_NAME } from '../../shared/session'
import { api, baseName, fileFilters, t, tellFailure, useStore, whileSignedIn } from '../shell'
import { say } from './lines'
import { askR } from './session'
import { usePlayground } from './state'

interface Loading {
  /** The files that still wait to become objects, by their paths. */
  queue: string[]
  /** The name for the first one's object. */
  name: string
  nameError: string | null
  loading: boolean
}

const NONE: Loading = { queue: [], name: '', nameError: null, loading: false }

export const useLoading = create<Loading>()(() => NONE)

whileSignedIn(() => () => useLoading.setState(NONE))

const REGEX_NOME_OBJETO = /^[A-Za-z][A-Za-z0-9._]*$/
/** R's own words; those that begin with "NA_" too. */
const RESERVED =
  /^(if|else|repeat|while|function|for|next|break|in|TRUE|FALSE|NULL|Inf|NaN|NA|NA_(integer|real|complex|character)_)$/

const KINDS: ImageKind[] = ['nifti', 'dicom', 'eeg', 'meg', 'fnirs', 'surface', 'raster', 'table']

export async function escolherArquivos() {
  try {
    const names = [t('playground.filtro.aceitos'), t('playground.filtro.todos')] as const
    enfileirar(await api.fs.pickFiles(fileFilters(KINDS, ...names)))
  } catch (error) {
    tellFailure('playground.toast.seletor_erro', error)
  }
}

export function enfileirar(paths: string[]) {
  const { loading, queue } = useLoading.getState()
  // The name stays untouched here, as it belongs to the file being loaded; carregar proposes the
  // next one when it ends. Without a load under way, the new files replace those that waited.
  if (loading) useLoading.setState({ queue: [...queue, ...paths] })
  else if (paths.length > 0)
    useLoading.setState({
      queue: paths,
      name: nomeSugerido(originalOf(paths[0]!), usedNames()),
      nameError: null,
    })
}

export function cancelLoading() {
  if (!useLoading.getState().loading) useLoading.setState(NONE)
}

/** Loads the first file of the queue and offers the next one. */
export async function carregar() {
  const { queue, loading, name: typed } = useLoading.getState()
  const [path] = queue
  const name = typed.trim()
  if (path === undefined || loading) return
  const nameError = !REGEX_NOME_OBJETO.test(name)
    ? t('playground.carga.nome.erro')
    : RESERVED.test(name)
      ? t('playground.carga.nome.reservado')
      : null
  // A refused name leaves loading false and the queue whole, so the same file can be tried again.
  useLoading.setState({ nameError, loading: !nameError })
  if (nameError) return

  const arquivo = baseName(originalOf(path))
  say('sys', t('playground.msg.carregando', { arquivo, objeto: name }))
  await askR(t('playground.carga.comando', { nome: name }), () =>
    api.r.session.load({ path, objectName: name }),
  )
  // Read afresh, because enfileirar may have appended files during the wait; the queue from the
  // start would lose them.
  const others = useLoading.getState().queue.slice(1)
  const next = others[0]
  // The name just used counts as taken even if the session's objects don't list it.
  useLoading.setState({
    ...NONE,
    queue: others,
    name: next === undefined ? '' : nomeSugerido(originalOf(next), [...usedNames(), name]),
  })
}

/** What the viewer has converted lies in the cache, under a name that says nothing. */
export function originalOf(path: string): string {
  const document = useStore.getState().openDocs.find((open) => open.path === path)
  return document?.original ?? path
}

export function nomeSugerido(path: string, used: readonly string[]): string {
  const base = path
    .replace(/^.*[\\/]/, '')
    .replace(/\.(nii|tar)\.gz$/i, '')
    .replace(/\.[^.]+$/, '')
    .replace(/[^A-Za-z0-9._]/g, '_')
    .replace(/^[^A-Za-z]+/, '')
  const isFree = (name: string) => !used.includes(name) && !RESERVED.test(name)
  let name = base.slice(0, MAX_OBJECT_NAME) || 'img'
  // The suffix takes its room from the base: with a limit of 64, a taken name of 64 letters
  // becomes its first 62 and "_2".
  for (let n = 2; !isFree(name); n++)
    name = `${(base || 'img').slice(0, MAX_OBJECT_NAME - `_${n}`.length)}_${n}`
  return name
}

function usedNames(): string[] {
  return usePlayground.getState().session.objects.map(({ name }) => name)
}
