import { ROUTES } from '../../shared/constants'
import type { PaletteKind } from '../../shared/palette'

/** Something the palette leads to by itself. Titles and hints are keys of texts. */
export interface Place {
  id: string
  kind: PaletteKind
  titulo: string
  dica: string
  /** Keys of other texts by which people may look for it. */
  otherNames?: string[]
  /** Its names in the code, which some people know. */
  identifiers: string[]
  rota: string
  params?: Record<string, string>
  icone: string
  exigeArquivo?: true
}

export const TELAS: Place[] = [
  tela('painel', ROUTES.dashboard, '🏠'),
  tela('explorar', ROUTES.explore, '🔎'),
  tela('dados', ROUTES.workspace, '🗂️'),
  tela('visualizador', ROUTES.viewer, '🧠'),
  tela('laboratorio', ROUTES.lab, '⚗️'),
  tela('playground', ROUTES.playground, '🧪'),
  tela('biblioteca', ROUTES.library, '📚'),
  {
    ...tela('modelos', ROUTES.models, '🤖'),
    otherNames: ['paleta.tela.modelos', 'paleta.tela.modelos.dica'],
  },
  {
    ...tela('coortes', ROUTES.cohorts, '👥'),
    otherNames: ['paleta.tela.coortes', 'paleta.tela.coortes.dica'],
  },
  tela('resultados', ROUTES.results, '📈'),
  tela('historico', ROUTES.history, '🕘'),
  tela('configuracoes', ROUTES.settings, '⚙️'),
]

interface Owner {
  chave: string
  tela: string
  rota: string
}
const configuracoes: Owner = { chave: 'config.aba', tela: 'trilho.configuracoes', rota: ROUTES.settings }
const historico: Owner = { chave: 'historico.aba', tela: 'trilho.historico', rota: ROUTES.history }

export const ABAS: Place[] = [
  aba(configuracoes, 'conta', '👤'),
  aba(configuracoes, 'r', '📐'),
  aba(configuracoes, 'python', '🐍'),
  aba(configuracoes, 'pacotes', '📦'),
  aba(configuracoes, 'cache', '🧹'),
  aba(configuracoes, 'pastas', '📁'),
  aba(configuracoes, 'aparencia', '🎨'),
  aba(configuracoes, 'sobre', 'ℹ️'),
  aba(historico, 'buscas', '🔎'),
  aba(historico, 'downloads', '⬇️'),
  aba(historico, 'execucoes', '⚗️'),
]

export const FERRAMENTAS: Place[] = [
  ferramenta('pincel', '🖌️'),
  ferramenta('borracha', '🧽'),
  ferramenta('limiar', '🎚️'),
  ferramenta('ilhas', '🏝️'),
  ferramenta('preencher_fatias', '🥪'),
  ferramenta('sementes', '🌱'),
  ferramenta('margem', '📏'),
  ferramenta('suavizar', '〰️'),
  ferramenta('logica', '⚖️'),
]

export const ACOES: Place[] = [
  {
    id: 'acao:aplicar-ia',
    kind: 'acao',
    titulo: 'aplicar_ia.acao.abrir',
    dica: 'aplicar_ia.acao.abrir_dica',
    otherNames: ['paleta.acao.aplicar_ia'],
    identifiers: ['aplicar-ia'],
    rota: ROUTES.viewer,
    params: { acao: 'aplicar-ia' },
    icone: '🤖',
    exigeArquivo: true,
  },
  {
    id: 'acao:analisar-r',
    kind: 'acao',
    titulo: 'visualizador.acao.analisar_r',
    dica: 'visualizador.acao.analisar_r_dica',
    identifiers: ['analisar-r'],
    rota: ROUTES.lab,
    icone: '⚗️',
    exigeArquivo: true,
  },
  {
    id: 'acao:abrir-arquivos',
    kind: 'acao',
    titulo: 'visualizador.acao.abrir_arquivos',
    dica: 'paleta.acao.abrir_arquivos.dica',
    identifiers: ['abrir-arquivos'],
    rota: ROUTES.viewer,
    params: { acao: 'abrir' },
    icone: '📂',
  },
]

function tela(nome: string, rota: string, icone: string): Place {
  return {
    id: `tela:${nome}`,
    kind: 'tela',
    titulo: `trilho.${nome}`,
    dica: `trilho.${nome}.dica`,
    identifiers: [rota, nome],
    rota,
    icone,
  }
}

/** The second line of a tab names its screen. */
function aba(owner: Owner, nome: string, icone: string): Place {
  return {
    id: `aba:${nome}@${owner.rota}`,
    kind: 'tela',
    titulo: `${owner.chave}.${nome}`,
    dica: owner.tela,
    identifiers: [nome, owner.rota],
    rota: owner.rota,
    params: { aba: nome },
    icone,
  }
}

/** Every tool paints a mask over an open volume. */
function ferramenta(nome: string, icone: string): Place {
  const chave = `segmentacao.ferramenta.${nome}`
  return {
    id: `ferramenta:${nome}`,
    kind: 'ferramenta',
    titulo: chave,
    dica: `${chave}.ajuda`,
    otherNames: ['segmentacao.painel.titulo'],
    identifiers: [nome],
    rota: ROUTES.viewer,
    params: { ferramenta: nome },
    icone,
    exigeArquivo: true,
  }
}
