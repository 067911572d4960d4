import type { ImageKind } from './files'

export const APP_NAME = 'Trevalion Lumacrest'
export const ORG = 'Solvane · Mivo/Vostra'

/**
 * Reserved for examples: a lab's own portal address is a setting. Whoever starts the application can put
 * another in its place, as `npm start` does for the small portal that comes with it.
 */
export const DEFAULT_PORTAL_URL = portalOfThisStart() ?? 'https://portal.trevalion.example'
export const CRAN_SITE = 'https://cran.r-project.org'
export const OPENNEURO_SITE = 'https://openneuro.org'
export const OPENNEURO_GRAPHQL = `${OPENNEURO_SITE}/crn/graphql`
export const OPENNEURO_BUCKET = 's3://openneuro.org'
export const OPENNEURO_MIRROR = 'https://github.com/OpenNeuroDatasets'
export const DOI_SITE = 'https://doi.org'

export const OFFLINE_GRACE_DAYS_DEFAULT = 7
export const NIFTI_MAX_BYTES = 1_500_000_000
/** Of a label mask, in voxels. */
export const MASK_MAX_VOXELS = 512 ** 3
export const SIGNAL_MAX_POINTS = 4000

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

const EXTENSIONS_BY_KIND: Partial<Record<ImageKind, string>> = {
  nifti: 'nii nii.gz hdr img gz mgh mgz nrrd nhdr mnc',
  dicom: 'dcm dicom ima',
  eeg: 'edf bdf vhdr eeg vmrk set fdt cnt bdfz nwb mefd',
  meg: 'fif ds res4 meg4 sqd con',
  fnirs: 'snirf nirs wl1 wl2',
  surface: 'gii surf pial white inflated sphere curv annot',
  tract: 'trk tck',
  raster: 'png jpg jpeg gif bmp webp tif tiff svg',
  table: 'tsv csv',
  json: 'json',
  text: 'txt md log bval bvec r',
  archive: 'zip tar xz',
}

/** From a lower-case extension without its dot to the kind of file. */
export const EXT_KIND: ReadonlyMap<string, ImageKind> = new Map(
  Object.entries(EXTENSIONS_BY_KIND).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension): [string, ImageKind] => [extension, kind as ImageKind]),
  ),
)

/** Formats that only an R reader can open. */
export const EXT_NEEDS_R_CONVERSION: ReadonlySet<string> = new Set(
  (
    'set fdt cnt nwb fif ds res4 meg4 sqd con snirf nirs wl1 wl2 gii surf pial white inflated sphere ' +
    'curv annot mgh mgz nrrd nhdr mnc tif tiff'
  ).split(' '),
)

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
