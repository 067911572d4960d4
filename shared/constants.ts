export const APP_NAME = 'Trevalion Lumacrest'
export const ORG = 'Solvane · Mivo/Vostra'
/** The page's own background, which the window shows before the page paints. */
export const COR_FUNDO = '#070b14'

/**
 * Reserved for examples: a lab's own portal address is a setting. Whoever starts the application can put
 * another in its place, as `npm start` does for the small portal that comes with it.
 */
export const DEFAULT_PORTAL_URL = portalOfThisStart() ?? 'https://portal.trevalion.example'
export const CRAN_SITE = 'https://cran.r-project.org'
export const PYTHON_SITE = 'https://www.python.org'
/** PyTorch without what only graphics cards use. */
export const PYTORCH_CPU_INDEX = 'https://download.pytorch.org/whl/cpu'
export const OPENNEURO_SITE = 'https://openneuro.org'
export const OPENNEURO_GRAPHQL = `${OPENNEURO_SITE}/crn/graphql`
export const OPENNEURO_BUCKET = 's3://openneuro.org'
export const OPENNEURO_MIRROR = 'https://github.com/OpenNeuroDatasets'
export const DOI_SITE = 'https://doi.org'

export const OFFLINE_GRACE_DAYS_DEFAULT = 7
export const NIFTI_MAX_BYTES = 1_500_000_000
/** Of a label mask, in voxels. */
export const MASK_MAX_VOXELS = 512 ** 3
/** Volumes are read in single precision, which tells whole numbers apart up to here. */
export const MASK_MAX_VALUE = 2 ** 24

export const MODALITIES = [
  { value: '', label: 'Todas as modalidades' },
  { value: 'mri', label: 'MRI / fMRI — Ressonância Magnética' },
  { value: 'eeg', label: 'EEG — Eletroencefalografia' },
  { value: 'ieeg', label: 'iEEG — EEG intracraniano' },
  { value: 'meg', label: 'MEG — Magnetoencefalografia' },
  { value: 'pet', label: 'PET — Tomografia por Emissão de Pósitrons' },
  { value: 'nirs', label: 'NIRS — Espectroscopia no Infravermelho Próximo' },
] as const

export const SCRIPT_CATEGORIES = [
  {
    value: 'preparacao',
    label: 'Preparação de dados',
    icon: '📥',
    description: 'Leitura, conversão e organização de imagens e tabelas.',
  },
  {
    value: 'qualidade',
    label: 'Controle de qualidade',
    icon: '🩺',
    description: 'Métricas de QC, artefatos e verificação de integridade.',
  },
  {
    value: 'imagem',
    label: 'Manipulação de imagem',
    icon: '🧩',
    description: 'Reorientação, reamostragem, suavização, máscaras, registro e operações entre volumes.',
  },
  {
    value: 'descritiva',
    label: 'Análise descritiva',
    icon: '📊',
    description: 'Distribuições, volumetria e sumários quantitativos.',
  },
  {
    value: 'estatistica',
    label: 'Testes estatísticos',
    icon: '🧮',
    description: 'Comparações entre grupos, regressão e modelos lineares.',
  },
  {
    value: 'bayesiana',
    label: 'Inferência bayesiana',
    icon: '🎲',
    description: 'Fatores de Bayes, posterioris e probabilidade diagnóstica.',
  },
  {
    value: 'machine-learning',
    label: 'Machine learning',
    icon: '🤖',
    description: 'Classificação, predição, validação cruzada e ROC.',
  },
  {
    value: 'aprendizado-profundo',
    label: 'Aprendizado profundo',
    icon: '🧠',
    description: 'Redes neurais convolucionais em torch: classificação, segmentação e explicabilidade.',
  },
  {
    value: 'sinais',
    label: 'Sinais e séries temporais',
    icon: '〰️',
    description: 'EEG/MEG: espectro, bandas, conectividade e eventos.',
  },
  {
    value: 'relatorio',
    label: 'Relatórios',
    icon: '📄',
    description: 'Consolidação de resultados em documento final.',
  },
] as const
export type ScriptCategory = (typeof SCRIPT_CATEGORIES)[number]['value']

export const COLORMAPS = [
  { value: 'grayscale', label: 'Escala de cinza' },
  { value: 'hot', label: 'Hot (calor)' },
  { value: 'viridis', label: 'Viridis' },
  { value: 'cool', label: 'Cool' },
  { value: 'spectral', label: 'Spectral' },
  { value: 'bone', label: 'Bone' },
  { value: 'jet', label: 'Jet' },
] as const
export type ColormapName = (typeof COLORMAPS)[number]['value']

/** Screens that the native menu and the command palette can open. */
export const ROUTES = {
  dashboard: '/painel',
  explore: '/explorar',
  workspace: '/meus-dados',
  viewer: '/visualizador',
  lab: '/laboratorio',
  playground: '/playground',
  library: '/biblioteca',
  models: '/modelos',
  cohorts: '/coortes',
  results: '/resultados',
  history: '/historico',
  settings: '/configuracoes',
} as const
export type RouteKey = keyof typeof ROUTES

/** The back end finds it in its environment, the page among its globals. */
function portalOfThisStart(): string | undefined {
  interface Start {
    process?: { env?: Record<string, string | undefined> }
    LUMACREST_PORTAL_URL?: string
  }
  const { process, LUMACREST_PORTAL_URL } = globalThis as Start
  return process?.env?.LUMACREST_PORTAL_URL || LUMACREST_PORTAL_URL
}
