import { ROUTES } from '../../shared/constants'
import type { PaletteKind } from '../../shared/palette'

/** Something the palette leads to by itself. Titles and hints are keys of texts. */
export interface Lugar {
  id: string
  kind: PaletteKind
  titulo: string
  dica: string
  /** Keys of other texts by which people may look for it. */
  outrosNomes?: string[]
  /** Its names in the code, which some people know. */
  identificadores: string[]
  rota: string
  params?: Record<string, string>
  icone: string
  exigeArquivo?: true
}

export const TELAS: Lugar[] = [
  tela('painel', ROUTES.dashboard, '🏠'),
  tela('explorar', ROUTES.explore, '🔎'),
  tela('dados', ROUTES.workspace, '🗂️'),
  tela('visualizador', ROUTES.viewer, '🧠'),
  tela('laboratorio', ROUTES.lab, '⚗️'),
  tela('playground', ROUTES.playground, '🧪'),
  tela('biblioteca', ROUTES.library, '📚'),
  {
    ...tela('modelos', ROUTES.models, '🤖'),
    outrosNomes: ['paleta.tela.modelos', 'paleta.tela.modelos.dica'],
  },
  {
    ...tela('coortes', ROUTES.cohorts, '👥'),
    outrosNomes: ['paleta.tela.coortes', 'paleta.tela.coortes.dica'],
  },
  tela('resultados', ROUTES.results, '📈'),
  tela('historico', ROUTES.history, '🕘'),
  tela('configuracoes', ROUTES.settings, '⚙️'),
]

interface Dona {
  chave: string
  tela: string
  rota: string
}
const configuracoes: Dona = { chave: 'config.aba', tela: 'trilho.configuracoes', rota: ROUTES.settings }
const historico: Dona = { chave: 'historico.aba', tela: 'trilho.historico', rota: ROUTES.history }

export const ABAS: Lugar[] = [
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

export const FERRAMENTAS: Lugar[] = [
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

export const ACOES: Lugar[] = [
  {
    id: 'acao:aplicar-ia',
    kind: 'acao',
    titulo: 'aplicar_ia.acao.abrir',
    dica: 'aplicar_ia.acao.abrir_dica',
    outrosNomes: ['paleta.acao.aplicar_ia'],
    identificadores: ['aplicar-ia'],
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
    identificadores: ['analisar-r'],
    rota: ROUTES.lab,
    icone: '⚗️',
    exigeArquivo: true,
  },
  {
    id: 'acao:abrir-arquivos',
    kind: 'acao',
    titulo: 'visualizador.acao.abrir_arquivos',
    dica: 'paleta.acao.abrir_arquivos.dica',
    identificadores: ['abrir-arquivos'],
    rota: ROUTES.viewer,
    params: { acao: 'abrir' },
    icone: '📂',
  },
]

function tela(nome: string, rota: string, icone: string): Lugar {
  return {
    id: `tela:${nome}`,
    kind: 'tela',
    titulo: `trilho.${nome}`,
    dica: `trilho.${nome}.dica`,
    identificadores: [rota, nome],
    rota,
    icone,
  }
}

/** The second line of a tab names its screen. */
function aba(dona: Dona, nome: string, icone: string): Lugar {
  return {
    id: `aba:${nome}@${dona.rota}`,
    kind: 'tela',
    titulo: `${dona.chave}.${nome}`,
    dica: dona.tela,
    identificadores: [nome, dona.rota],
    rota: dona.rota,
    params: { aba: nome },
    icone,
  }
}

/** Every tool paints a mask over an open volume. */
function ferramenta(nome: string, icone: string): Lugar {
  const chave = `segmentacao.ferramenta.${nome}`
  return {
    id: `ferramenta:${nome}`,
    kind: 'ferramenta',
    titulo: chave,
    dica: `${chave}.ajuda`,
    outrosNomes: ['segmentacao.painel.titulo'],
    identificadores: [nome],
    rota: ROUTES.viewer,
    params: { ferramenta: nome },
    icone,
    exigeArquivo: true,
  }
}
