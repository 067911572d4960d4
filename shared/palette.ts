export type PaletteKind = 'tela' | 'card' | 'modelo' | 'ferramenta' | 'acao'

/** One entry of the command palette's index; the back end builds it, the interface scores it. */
export interface ItemDaPaleta {
  /** Prefix, colon and identity, unique in the index ("card:comparacao-grupos"). */
  id: string
  kind: PaletteKind
  titulo: string
  detalhe?: string
  icone: string
  rota: string
  params?: Record<string, string>
  exigeArquivo?: true
  termos: string[]
}
