import type { TextKey } from '../../../shared/i18n'
import { api, baseName, saveFile, t, unwrap, useStore } from '../../shell'
import { comporVista, type FigureOptions, type FigureSource } from './figure'
import { caminhoDaProcedencia, itensDaLegenda, textoDeProcedencia } from './provenance'

export const BACKGROUNDS = ['branco', 'transparente', 'tela'] as const
export type Background = (typeof BACKGROUNDS)[number]

/** Of the figure around the picture. */
const PAPER: Record<Background, { fundo: string; tinta: string }> = {
  branco: { fundo: '#ffffff', tinta: '#111111' },
  transparente: { fundo: 'rgba(0,0,0,0)', tinta: '#111111' },
  tela: { fundo: '#070b14', tinta: '#ffffff' },
}

export interface Figure extends Omit<FigureOptions, 'legenda'> {
  panel: FigureSource
  capFundo: Background
  /** Says where the picture comes from. */
  legenda: string
  /** Whether that is written into the figure, rather than beside it. */
  capProcedencia: boolean
}

/** Saves a picture as a figure, drawn once the person has chosen a place for it. */
export async function saveFigure(
  name: string,
  draw: () => Figure | Promise<Figure>,
  { provenance, saved, failed }: Record<'provenance' | 'saved' | 'failed', TextKey>,
): Promise<void> {
  let beside: string | null = null
  const content = async () => {
    const { panel, capFundo, legenda, capProcedencia, ...options } = await draw()
    if (!capProcedencia) beside = legenda
    const caption = capProcedencia ? { legenda } : {}
    return comporVista([panel], { colunas: 1, ...PAPER[capFundo], ...options, ...caption })
  }
  await saveFile(name, content, {
    failed,
    async saved(path) {
      if (beside !== null) await saveProvenance(path, provenance, beside)
      return { title: t(saved, { arquivo: baseName(path) }) }
    },
  })
}

/** Writes where a saved picture comes from beside it, for one that doesn't say so itself. */
async function saveProvenance(image: string, titulo: TextKey, legenda: string): Promise<void> {
  const path = caminhoDaProcedencia(image)
  const note = textoDeProcedencia(t(titulo), itensDaLegenda(legenda), baseName(image))
  unwrap(await api.fs.writeFile(path, note))
  const title = t('figura.procedencia.ao_lado', { arquivo: baseName(path) })
  useStore.getState().toast({ kind: 'info', title })
}

/** Says so when a figure becomes smaller than the person asked for. */
export function tellReduced(text: TextKey, pedida: number, usada: number) {
  if (usada < pedida) useStore.getState().toast({ kind: 'warning', title: t(text, { pedida, usada }) })
}
