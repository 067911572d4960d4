/*
 * Moves data between files, clipboard and surface state: it adds maps, reads them again, loads or
 * removes a reference, and copies the chosen vertex. Files are picked in a dialog and read through
 * the api, whose answers are unwrapped inside a try, so that a failure ends in a message and not
 * in a rejected promise. The state keeps maps twice, in a list by position and in a record by
 * path; the record is what lets a changed file find its place in the list again.
 */
import { ENDINGS } from '../../../shared/files'
import { api, baseName, copyText, t, tellFailure, tn, unwrap, useStore } from '../../shell'
import { prepararMalha } from './mesh'
import { chooseOverlay, type SurfaceView } from './state'
import { readingOf } from './words'

/** Lays maps from files over the surface, one after the other, and shows the last one. */
export async function adicionarSobreposicao(view: SurfaceView): Promise<void> {
  try {
    const paths = await pick(t('superficie.arquivo.sobreposicoes'), ENDINGS.surfaceMapDialog)
    if (paths.length === 0) return
    for (const overlayPath of paths) {
      const overlay = unwrap(await api.img.surfaceOverlay({ surfacePath: view.path, overlayPath }))
      // Stored as soon as it is read: if the third of four files fails, the first two stay in the
      // list, but neither the choice of the last one nor the success message follows.
      view.setState(({ overlays, added }) => ({
        overlays: [...overlays, overlay],
        added: { ...added, [overlayPath]: overlay },
      }))
    }
    chooseOverlay(view, view.getState().overlays.length - 1)
    useStore
      .getState()
      .toast({ kind: 'success', title: tn('superficie.sobreposicao.carregadas', paths.length) })
  } catch (error) {
    tellFailure('superficie.erro.ler_sobreposicao', error)
  }
}

/** Reads a map once more that was written anew. The chosen one keeps its limits, unless nobody had moved them. */
export async function rereadOverlay(view: SurfaceView, overlayPath: string): Promise<void> {
  try {
    const overlay = unwrap(await api.img.surfaceOverlay({ surfacePath: view.path, overlayPath }))
    // Taken after the await, so that changes made while the file was being read are respected. The
    // limits and the old overlay must also be read before chooseOverlay runs, as they are compared
    // with each other below.
    const { overlays, added, indiceSob, sobreposicao, limInf, limSup } = view.getState()
    const place = overlays.indexOf(added[overlayPath]!)
    // The map is no longer in the list, so the fresh reading is dropped.
    if (place < 0) return
    view.setState({
      overlays: overlays.with(place, overlay),
      added: { ...added, [overlayPath]: overlay },
    })
    if (place !== indiceSob) return
    chooseOverlay(view, place)
    // Limits that differ from the old map's range were moved by hand and are put back. With an old
    // range of 0 to 4, limits of 1 and 3 return, while 0 and 4 give way to those set for the new
    // map.
    if (limInf !== sobreposicao?.min || limSup !== sobreposicao.max) view.setState({ limInf, limSup })
  } catch (error) {
    tellFailure('superficie.erro.ler_sobreposicao', error)
  }
}

/** Above that, the surface beneath would not show through. */
const MAX_OPACITY_OVER_REFERENCE = 0.85
/**
 * Used when the surface is more opaque than the bound above: 1 drops to 0.55, while 0.85 or 0.7
 * stays as it is.
 */
const OPACITY_OVER_REFERENCE = 0.55

export async function carregarReferencia(view: SurfaceView): Promise<void> {
  try {
    const [path] = await pick(t('superficie.arquivo.superficies'), ENDINGS.surfaceDialog)
    // An empty choice leaves the present reference alone.
    if (!path) return
    const malha = prepararMalha(unwrap(await api.img.surface(path)))
    view.setState(({ opacidade }) => ({
      referencia: { path, malha },
      mostrarReferencia: true,
      opacidade: opacidade > MAX_OPACITY_OVER_REFERENCE ? OPACITY_OVER_REFERENCE : opacidade,
    }))
    const message = baseName(path)
    useStore.getState().toast({ kind: 'success', title: t('superficie.referencia.carregada'), message })
  } catch (error) {
    tellFailure('superficie.erro.abrir_referencia', error)
  }
}

export function removerReferencia(view: SurfaceView) {
  // Nothing lies beneath any more, so the surface becomes fully opaque, whatever opacity had been
  // set before.
  view.setState({ referencia: null, opacidade: 1 })
}

/** Written for programs: points, and all digits of the value. */
export async function copiarVertice(view: SurfaceView): Promise<void> {
  const vertex = readingOf(view.getState())
  if (!vertex) return
  const { indice, place, valor } = vertex
  const [x, y, z] = place.map((part) => part.toFixed(2)) as [string, string, string]
  // Zero is a value and is copied as such; just null leaves the part about the value out.
  const value = valor === null ? '' : t('superficie.vertice.copia_valor', { valor: String(valor) })
  const answer = await copyText(
    t('superficie.vertice.copia', { indice: String(indice), x, y, z, valor: value }),
  )
  const { toast } = useStore.getState()
  if (answer.ok) toast({ kind: 'success', title: t('superficie.vertice.copiado') })
  else toast({ kind: 'error', title: t('superficie.vertice.copia_falhou'), message: answer.error })
}

/**
 * Offers the expected endings first and all files second. The callers take an empty list to mean
 * that nothing was picked.
 */
function pick(name: string, extensions: string[]): Promise<string[]> {
  return api.fs.pickFiles([
    { name, extensions },
    // The names of many surfaces and maps end with what they are: "lh.pial", "rh.area".
    { name: t('superficie.arquivo.todos'), extensions: ['*'] },
  ])
}
