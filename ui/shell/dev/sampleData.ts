import type { Events, Requests } from '../../../bridge/contract'
import type { AuthStatus } from '../../../shared/account'
import type { AppInfo, AppSettings } from '../../../shared/app'
import type { ScriptCategory } from '../../../shared/constants'
import { EXT_KIND, EXT_NEEDS_R_CONVERSION } from '../../../shared/files'
import type { Language } from '../../../shared/i18n'
import type { JobRecord } from '../../../shared/jobs'
import type { ModelCatalogEntry, ModelStatus } from '../../../shared/models'
import type { DownloadTask } from '../../../shared/openneuro'
import type { ItemDaPaleta } from '../../../shared/palette'
import type { RInfo } from '../../../shared/r'
import { failure, success } from '../../../shared/result'
import type { PackageStatus, PyInfo } from '../../../shared/runtimes'
import type { RScriptMeta, ScriptParam } from '../../../shared/scripts'
import type { FileEntry, Project } from '../../../shared/workspace'

export type Emit = <K extends keyof Events>(event: K, payload: Events[K]) => void
export type Answers = {
  [K in keyof Requests]?: (
    ...args: Requests[K]['args']
  ) => Requests[K]['answer'] | Promise<Requests[K]['answer']>
}

const PORTAL = 'https://portal.exemplo.br'
const MINUTE = 60_000
const ago = (minutes: number) => new Date(Date.now() - minutes * MINUTE).toISOString()

/** Believable answers. The page's address may ask for `signedOut`, `offline` or another `idioma`. */
export function sampleAnswers(options: URLSearchParams, emit: Emit): Answers {
  let auth: AuthStatus = options.has('signedOut')
    ? { state: 'signed-out', reason: options.get('signedOut') || undefined }
    : signedIn(options.has('offline'))
  let settings: AppSettings = {
    portalUrl: PORTAL,
    workspacePath: '/home/helena/Documentos/Trevalion Lumacrest',
    rscriptPath: null,
    offlineGraceDays: 7,
    language: (options.get('idioma') as Language | null) ?? 'pt',
    assistantContextLevel: 'estrutura',
    telemetry: false,
    viewer: { defaultColormap: 'grayscale', interpolate: true, showCrosshair: true, syncSlices: true },
    editor: { fontSize: 13, tabSize: 2, wordWrap: false, minimap: false },
    syncHistoryWithPortal: true,
  }
  let weights = WEIGHTS
  const setWeight = (id: string) => {
    const absent: ModelStatus = { id, state: 'ausente', bytesTotal: 0, bytesProntos: 0 }
    weights = weights.map((status) => (status.id === id ? absent : status))
    emit('modelProgress', absent)
    return absent
  }

  return {
    appInfo: () => INFO,
    appOpenExternal: () => success(null),
    appOpenPath: () => success(null),
    settingsGet: () => settings,
    settingsUpdate: (patch) => {
      settings = {
        ...settings,
        ...patch,
        viewer: { ...settings.viewer, ...patch.viewer },
        editor: { ...settings.editor, ...patch.editor },
      }
      return settings
    },
    settingsChooseFolder: () => '/dados/estudo-memoria',
    authStatus: () => auth,
    authRefresh: () => auth,
    authLogout: () => {
      auth = { state: 'signed-out' }
      return null
    },
    authLogin: ({ email, password }) => {
      if (password === 'errada') return failure('http-401', 'E-mail ou senha não conferem.')
      if (email.startsWith('lento')) return failure('timeout', 'O portal demorou demais para responder.')
      auth = signedIn(false)
      return success(auth)
    },
    authCheckPortal: (address) =>
      address.includes('fora')
        ? failure('network', 'Não foi possível alcançar o portal.')
        : success({ reachable: true, version: '3.2' }),
    rDetect: () => R,
    pyDetect: () => PYTHON,
    pkgList: () => success(PACKAGES),
    pkgCheckUpdates: () =>
      success({ packages: PACKAGES, checkedAt: new Date().toISOString(), unavailable: [] }),
    scriptsList: () => SCRIPTS,
    scriptRead: (id) => {
      const meta = SCRIPTS.find((card) => card.id === id)
      return meta ? success({ meta, code: CODE }) : failure('not-found', 'Esta análise não existe mais.')
    },
    fsPickFiles: () => ['/dados/estudo-memoria/clinica.tsv'],
    fsStat: (path) => success(entryOf(path)),
    fsReadTable: () =>
      success({ columns: ['participant_id', 'diagnostico', 'idade'], rows: [], totalRows: 0 }),
    jobList: () => JOBS,
    jobGet: (id) => {
      const job = JOBS.find((candidate) => candidate.id === id)
      return job ? success(job) : failure('not-found', 'Esta execução não existe mais.')
    },
    downloadList: () => DOWNLOADS,
    downloadClear: () => success(null),
    jobCancel: (id) => {
      const job = JOBS.find((candidate) => candidate.id === id)
      if (job)
        emit('jobEvent', {
          jobId: id,
          type: 'state',
          state: 'canceled',
          record: { ...job, state: 'canceled' },
        })
      return null
    },
    draftList: () => success([]),
    draftKeep: () => success(null),
    draftDrop: () => success(null),
    projectsList: () => PROJECTS,
    modelsList: () => MODELS,
    modelsStatus: (id) => success(id ? weights.filter((status) => status.id === id) : weights),
    modelsCancel: (id) => success(setWeight(id)),
    modelsRemove: (id) => {
      setWeight(id)
      return success(null)
    },
    paletteIndex: () => success(PALETTE),
  }
}

/** Files don't change between two questions. */
const MODIFIED_AT = ago(90)

function entryOf(path: string): FileEntry {
  const name = path.split('/').at(-1)!
  const ext = name.split('.').at(-1)!
  const needsConversion = EXT_NEEDS_R_CONVERSION.has(ext)
  const kind = EXT_KIND.get(ext) ?? 'unknown'
  return { path, name, ext, size: 5160, modifiedAt: MODIFIED_AT, kind, bids: null, needsConversion }
}

function signedIn(offline: boolean): AuthStatus {
  return {
    state: 'signed-in',
    session: {
      user: {
        id: 7,
        name: 'Helena Prado',
        email: 'helena.prado@hc.exemplo.br',
        institution: 'Hospital das Clínicas',
        researchArea: 'Neuroimagem',
        createdAt: ago(400 * 24 * 60),
      },
      lastVerifiedAt: ago(offline ? 3 * 24 * 60 : 2),
      expiresAt: ago(-24 * 60),
      offline,
      offlineDaysLeft: offline ? 4 : 7,
      portalUrl: PORTAL,
    },
  }
}

const INFO: AppInfo = {
  version: '1.0.0',
  systemLanguage: 'pt',
  hostVersion: '1.0.0',
  runtimeVersion: '20.19.0',
  webEngineVersion: '156.0.0.0',
  platform: 'linux',
  arch: 'x64',
  userDataPath: '/home/helena/.config/lumacrest',
  resourcesPath: '/opt/lumacrest',
  isPackaged: false,
}

const R: RInfo = {
  available: true,
  rscriptPath: '/usr/bin/Rscript',
  rHome: '/usr/lib/R',
  version: '4.4.1',
  versionMajorMinor: '4.4',
  platform: 'x86_64-pc-linux-gnu',
  libPaths: ['/usr/lib/R/library'],
  source: 'path',
}

const PYTHON: PyInfo = {
  available: true,
  pythonPath: '/usr/local/bin/python3.12',
  version: '3.12.4',
  managedEnvPath: '/home/helena/.config/lumacrest/python-env',
  managedEnvReady: false,
  source: 'path',
  reticulateReady: false,
}

function packageOf(
  ecosystem: PackageStatus['ecosystem'],
  name: string,
  purpose: string,
  installedVersion: string | null,
  latestVersion: string,
  rest: Partial<PackageStatus> = {},
): PackageStatus {
  return {
    ecosystem,
    name,
    installed: installedVersion !== null,
    installedVersion,
    latestVersion,
    updateAvailable: installedVersion !== null && installedVersion !== latestVersion,
    purpose,
    optional: false,
    requiredBy: [],
    url: `https://exemplo.br/${name}`,
    checkedAt: MODIFIED_AT,
    ...rest,
  }
}

const PACKAGES = [
  packageOf('r', 'RNifti', 'Ler e gravar volumes NIfTI', '1.7.0', '1.8.0', {
    requiredBy: ['Máscara do encéfalo e recorte', 'Lesões de substância branca'],
  }),
  packageOf('r', 'oro.dicom', 'Abrir exames DICOM', null, '0.5.3', { requiredBy: ['Inventário DICOM'] }),
  packageOf('r', 'MASS', 'Regressões que resistem a valores extremos', '7.3-61', '7.3-61'),
  packageOf('r', 'torch', 'Redes neurais no R', null, '0.14.2', { optional: true }),
  packageOf('python', 'nibabel', 'Ler e gravar volumes', null, '5.3.2'),
  packageOf('python', 'torch', 'Rodar os modelos de IA', '2.5.1', '2.6.0', { optional: true }),
]

function script(
  id: string,
  title: string,
  category: ScriptCategory,
  summary: string,
  packages: string[],
): RScriptMeta {
  return {
    id,
    title,
    category,
    summary,
    description: summary,
    packages,
    inputs: { kinds: ['nifti'], min: 1, max: 1, label: 'Volume' },
    params: [],
    tags: [],
    builtin: true,
    filePath: `/opt/lumacrest/r-library/scripts/${id}.R`,
  }
}

/** One of each type. */
const PARAMS: ScriptParam[] = [
  { name: 'medida', label: 'Medida', type: 'column', required: true, help: 'Comparada entre os grupos.' },
  { name: 'limiar', label: 'Limiar', type: 'number', default: 0.05, min: 0, max: 1 },
  { name: 'dobras', label: 'Dobras', type: 'integer', default: 5, min: 2 },
  { name: 'pareado', label: 'Amostras pareadas', type: 'boolean', default: false },
  { name: 'teste', label: 'Teste', type: 'select', options: [{ value: 'welch', label: 'Welch' }] },
  { name: 'efeitos', label: 'Efeitos', type: 'multiselect', options: [{ value: 'd', label: 'd de Cohen' }] },
  { name: 'ajuste', label: 'Covariáveis', type: 'columns' },
  { name: 'titulo', label: 'Título do gráfico', type: 'string' },
]

const CODE = `#' title: Comparação entre grupos
data <- tv_read_table(tv_file())
tv_print(summary(data[["idade"]]), digits = 3)
`

const SCRIPTS: RScriptMeta[] = [
  script(
    'lesoes-substancia-branca',
    'Lesões de substância branca',
    'aprendizado-profundo',
    'Marca as hiperintensidades e mede o volume de 33 regiões a partir de uma só imagem.',
    ['torch', 'RNifti'],
  ),
  script(
    'mascara-encefalo',
    'Máscara do encéfalo e recorte',
    'imagem',
    'Separa o encéfalo por limiar, fecha os furos e recorta o volume.',
    ['RNifti'],
  ),
  script(
    'espectro-eeg',
    'Espectro de potência e bandas do EEG',
    'sinais',
    'Potência absoluta e relativa por canal, pelo método de Welch.',
    ['edfReader', 'signal'],
  ),
  {
    ...script(
      'comparacao-grupos',
      'Comparação entre grupos',
      'estatistica',
      'Testes, tamanhos de efeito e correção para comparações múltiplas.',
      ['stats'],
    ),
    inputs: { kinds: ['table'], min: 1, max: 1, label: 'Tabela com uma linha por participante' },
    params: PARAMS,
  },
]

function job(id: string, label: string, at: number, rest: Partial<JobRecord>): JobRecord {
  return {
    id,
    scriptId: 'lesoes-substancia-branca',
    scriptTitle: 'Lesões de substância branca',
    label,
    state: 'succeeded',
    startedAt: ago(at),
    inputFiles: ['/dados/estudo-memoria/sub-07/anat/sub-07_T1w.nii.gz'],
    params: { limiar_wmh: 0, volume_minimo_lesao: 5 },
    jobDir: `/home/helena/.config/lumacrest/jobs/${id}`,
    artifacts: [],
    progress: 100,
    ...rest,
  }
}

const JOBS = [
  job('4f1c9a72', 'Lesões, sub-07', 2, {
    state: 'running',
    progress: 62,
    progressMessage: 'Bloco 5 de 8: segmentando',
  }),
  job('5a2d8b61', 'Lesões, sub-08', 2, { state: 'pending', progress: 0 }),
  job('6b3e7c50', 'Lesões, sub-03', 61, { durationMs: 192_000, exitCode: 0 }),
  job('7c4f6d49', 'Espessura, sub-05', 244, { state: 'failed', error: 'Memória insuficiente.', exitCode: 1 }),
]

const PROJECTS = ['Estudo de memória', 'Piloto de harmonização'].map(
  (name, i): Project => ({
    id: `p${i}`,
    name,
    rootPath: `/dados/${i}`,
    datasetId: null,
    createdAt: ago(9000),
    updatedAt: ago(900),
    isBids: true,
  }),
)

const MODELS: ModelCatalogEntry[] = [
  model({
    id: 'wmh-synthseg',
    titulo: 'WMH-SynthSeg',
    licenca: 'CC BY-NC 4.0',
    usoComercial: false,
    bytes: 51_200_000,
  }),
  model({
    id: 'sleepfm-stager',
    titulo: 'Estadiamento do sono',
    licenca: 'Apache 2.0',
    usoComercial: true,
    bytes: 1_840_000_000,
  }),
]

function model(
  own: Pick<ModelCatalogEntry, 'id' | 'titulo' | 'licenca' | 'usoComercial' | 'bytes'>,
): ModelCatalogEntry {
  return {
    repo: `exemplo/${own.id}`,
    tarefa: 'segmentacao',
    runtime: 'safetensors',
    licencaUrl: 'https://exemplo.br/licenca',
    proposito: 'Marca lesões em um volume.',
    ressalva: 'Não serve para diagnóstico.',
    modalidades: ['nifti'],
    bytesTransferencia: own.bytes,
    arquivos: [{ path: 'model.safetensors', bytes: own.bytes }],
    ...own,
  }
}

const WEIGHTS: ModelStatus[] = [
  {
    id: 'wmh-synthseg',
    state: 'pronto',
    bytesTotal: 51_200_000,
    bytesProntos: 51_200_000,
    path: '/home/helena/.config/lumacrest/modelos/wmh-synthseg',
  },
  {
    id: 'sleepfm-stager',
    state: 'baixando',
    bytesTotal: 1_840_000_000,
    bytesProntos: 736_000_000,
    arquivoAtual: { nome: 'pesos-2.safetensors', indice: 2, total: 3 },
  },
]

const DOWNLOADS: DownloadTask[] = [
  {
    id: 'd1',
    datasetId: 'ds004215',
    datasetName: 'Envelhecimento saudável: ressonância estrutural e funcional em repouso',
    filename: 'sub-12_task-rest_bold.nii.gz',
    url: 'https://s3.amazonaws.com/openneuro.org/ds004215/sub-12/func/sub-12_task-rest_bold.nii.gz',
    destPath:
      '/home/helena/Documentos/Trevalion Lumacrest/downloads/ds004215/sub-12/func/sub-12_task-rest_bold.nii.gz',
    state: 'downloading',
    receivedBytes: 88_289_280,
    totalBytes: 430_964_736,
    startedAt: ago(1),
  },
  {
    id: 'd2',
    datasetId: 'ds004215',
    filename: 'sub-12_T1w.nii.gz',
    url: 'https://s3.amazonaws.com/openneuro.org/ds004215/sub-12/anat/sub-12_T1w.nii.gz',
    destPath: '/home/helena/Documentos/Trevalion Lumacrest/downloads/ds004215/sub-12/anat/sub-12_T1w.nii.gz',
    state: 'done',
    receivedBytes: 12_373_196,
    totalBytes: 12_373_196,
    startedAt: ago(4),
    finishedAt: ago(3),
  },
]

const PALETTE: ItemDaPaleta[] = [
  ...(
    [
      ['painel', '/painel', '🏠', 'Painel', 'dashboard'],
      ['explorar', '/explorar', '🔎', 'Explorar', 'explore'],
      ['dados', '/meus-dados', '🗂️', 'Meus dados', 'my data'],
      ['visualizador', '/visualizador', '🧠', 'Visualizador', 'viewer'],
      ['laboratorio', '/laboratorio', '⚗️', 'Laboratório', 'lab'],
      ['biblioteca', '/biblioteca', '📚', 'Biblioteca', 'library'],
      ['resultados', '/resultados', '📈', 'Resultados', 'results'],
      ['historico', '/historico', '🕘', 'Histórico', 'history'],
      ['configuracoes', '/configuracoes', '⚙️', 'Configurações', 'settings'],
    ] as const
  ).map(([key, rota, icone, titulo, english]) => ({
    id: `tela:${key}`,
    kind: 'tela' as const,
    titulo,
    icone,
    rota,
    termos: [titulo, english, rota, key],
  })),
  {
    id: 'aba:r@/configuracoes',
    kind: 'tela',
    titulo: 'R',
    detalhe: 'Configurações',
    icone: '📐',
    rota: '/configuracoes',
    params: { aba: 'r' },
    termos: ['R', 'Configurações', 'Settings'],
  },
  ...SCRIPTS.map((card) => ({
    id: `card:${card.id}`,
    kind: 'card' as const,
    titulo: card.title,
    detalhe: card.summary,
    icone: '🧠',
    rota: '/laboratorio',
    params: { script: card.id },
    termos: [card.title, card.summary, ...card.packages, card.id],
  })),
  {
    id: 'modelo:wmh-synthseg',
    kind: 'modelo',
    titulo: 'WMH-SynthSeg',
    detalhe: 'Segmenta lesões e 33 regiões, em qualquer contraste',
    icone: '🤖',
    rota: '/modelos',
    params: { modelo: 'wmh-synthseg' },
    termos: ['WMH-SynthSeg', 'white matter lesions', 'lesiones de sustancia blanca'],
  },
  {
    id: 'ferramenta:pincel',
    kind: 'ferramenta',
    titulo: 'Pincel',
    detalhe: 'Pinta o segmento ativo',
    icone: '🖌️',
    rota: '/visualizador',
    params: { ferramenta: 'pincel' },
    exigeArquivo: true,
    termos: ['Pincel', 'Brush', 'Paint'],
  },
  {
    id: 'acao:abrir-arquivos',
    kind: 'acao',
    titulo: 'Abrir arquivos',
    icone: '📂',
    rota: '/visualizador',
    params: { acao: 'abrir' },
    termos: ['Abrir arquivos', 'Open files'],
  },
]
