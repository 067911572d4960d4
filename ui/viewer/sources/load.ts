/*
 * Gathers everything the bench shows from a surface file and the manifest that may lie beside it.
 * The series comes from the first source that yields one: the block named by the manifest, then
 * the overlays of the surface, then a single map treated as a series of one instant. Only failing
 * to read the surface makes the whole loading fail; trouble with the manifest or its block becomes
 * a reason to display.
 */
import type { TextKey } from '../../../shared/i18n'
import { api, baseName, siblingPath, unwrap } from '../../shell'
import { type BenchMesh, prepararMalha } from '../painted'
import {
  ARQUIVO_MANIFESTO_SERIE,
  lerManifestoDeSerie,
  type RegularizationInfo,
  type SensorTrace,
  type SourceResultMeta,
  type SourceSeriesManifest,
} from './manifest'
import {
  curvaDaPosicao,
  montarSerie,
  posicoesMaisAtivas,
  resumirSerie,
  type SeriesSummary,
  type SourcePosition,
  type SourceSeries,
  serieDeOverlays,
  temposDosNomes,
} from './series'

/**
 * Upper bound handed to the reading of the manifest.
 */
const MANIFEST_BYTES = 20_000_000
const CURVAS_PADRAO = 5

/**
 * Only keys that exist as texts fit, so a new reason needs its text first.
 */
type Reason = Extract<TextKey, `bancada.sem_serie.motivo.${string}`>

export interface SourceBenchData {
  malha: BenchMesh
  nomeDaMalha: string
  serie: SourceSeries
  resumo: SeriesSummary
  meta: SourceResultMeta
  sensores: SensorTrace[]
  sensoresT0: number
  sensoresFs: number
  /** Whose curves are shown. */
  posicoes: SourcePosition[]
  /** Of those positions, then the envelope. */
  curves: Float32Array[]
  regularizacao: RegularizationInfo | null
  /** Why there are no instants to go through. */
  motivoSemTempo: Reason | null
  /** The result gave no times. */
  emIndice: boolean
}

/**
 * Stands in when no manifest was read. Null means unknown, which the bench words differently from
 * a number.
 */
const NO_META: SourceResultMeta = {
  metodo: '',
  unidade: '',
  nEletrodos: null,
  nFontes: null,
  razaoSubdeterminacao: null,
  janela: null,
  base: null,
  instantePico: null,
  moldeDeEletrodos: false,
}

export async function carregarBancada(path: string): Promise<SourceBenchData> {
  const mesh = unwrap(await api.img.surface(path))
  const malha = prepararMalha(mesh)
  const { manifest, motivo: unread } = await readManifest(path)
  const meta = manifest?.meta ?? NO_META

  let motivo: Reason | null = unread
  let serie: SourceSeries | null = null
  let hasTimes = false
  // A manifest without positions, or with a single instant, describes no series, so its block
  // isn't asked for.
  if (manifest?.nPos && manifest.nInstantes > 1) {
    serie = await readBlock(path, manifest).catch(() => null)
    // Too few times count as none: 150 times for 200 instants make the bench go by index.
    hasTimes = (manifest.tempos?.length ?? 0) >= manifest.nInstantes
    if (!serie) motivo = 'bancada.sem_serie.motivo.bloco'
  }
  // More than one overlay is taken as one map for each instant. A single one is left to the branch
  // for a lone map.
  if (!serie && mesh.overlays.length > 1) {
    serie = serieDeOverlays(mesh.overlays)
    hasTimes = temposDosNomes(mesh.overlays.map(({ name }) => name)) !== null
  }
  if (serie) motivo = null
  else {
    // Keeps a more exact reason found earlier, such as an unreadable manifest or block.
    motivo ??= manifest ? 'bancada.sem_serie.motivo.mapa_unico' : 'bancada.sem_serie.motivo.manifesto'
    // Overrides whatever reason was found before, so it has to come after it.
    if (meta.metodo === 'lcmv') motivo = 'bancada.sem_serie.motivo.lcmv'
    // Without any overlay the map is all zeros, one for each vertex, and the mesh can still be
    // shown.
    const map = mesh.overlays[0]?.data ?? new Float32Array(malha.nVertices)
    serie = montarSerie(map, map.length, 1, [meta.instantePico ?? 0])
    hasTimes = true
  }

  const resumo = resumirSerie(serie)
  // The manifest's own choice goes first, cut to five. An empty list counts as no choice, and the
  // most active positions are taken.
  const declared = manifest?.posicoes.slice(0, CURVAS_PADRAO) ?? []
  const posicoes = declared.length ? declared : posicoesMaisAtivas(resumo, CURVAS_PADRAO)
  return {
    malha,
    serie,
    resumo,
    meta,
    posicoes,
    emIndice: !hasTimes,
    motivoSemTempo: motivo,
    nomeDaMalha: baseName(path),
    sensores: manifest?.sensores ?? [],
    sensoresT0: manifest?.sensoresT0 ?? serie.tempos[0]!,
    sensoresFs: manifest?.sensoresFs ?? 0,
    curves: [...posicoes.map(({ indice }) => curvaDaPosicao(serie, indice)), resumo.envelope],
    regularizacao: manifest?.regularizacao ?? null,
  }
}

/** One that can't be read is told from one that isn't there. */
async function readManifest(
  path: string,
): Promise<{ manifest: SourceSeriesManifest | null; motivo: Reason | null }> {
  const beside = siblingPath(path, ARQUIVO_MANIFESTO_SERIE)
  // No reason is given here, so the caller picks the one for a missing manifest if no series turns
  // up either.
  if (!(await api.fs.stat(beside)).ok) return { manifest: null, motivo: null }
  try {
    const manifest = lerManifestoDeSerie(JSON.parse(unwrap(await api.fs.readText(beside, MANIFEST_BYTES))))
    if (manifest) return { manifest, motivo: null }
  } catch {
    // The bench says so, and shows the map.
  }
  return { manifest: null, motivo: 'bancada.sem_serie.motivo.ilegivel' }
}

async function readBlock(path: string, manifest: SourceSeriesManifest): Promise<SourceSeries> {
  const { arquivoDaSerie, nPos, nInstantes, tempos } = manifest
  // The caller catches this like any failure to read the block, and goes on to the overlays.
  if (!arquivoDaSerie) throw new Error('The manifest names a file elsewhere.')
  const request = { surfacePath: path, overlayPath: siblingPath(path, arquivoDaSerie), series: true }
  const { data } = unwrap(await api.img.surfaceOverlay(request))
  return montarSerie(data, nPos, nInstantes, tempos)
}
