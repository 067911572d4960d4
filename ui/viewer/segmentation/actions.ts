import { fileSize, number, t, tn } from '../../shell'
import type { VolumeView } from '../planes/view'
import { ilhas } from './algorithms/components'
import { bytesOfGrowth, crescerDeSementes } from './algorithms/growth'
import { preencherEntreFatias } from './algorithms/interpolation'
import { rotulosBloqueados, tabelaBloqueio } from './algorithms/labels'
import { logica } from './algorithms/logic'
import { margem } from './algorithms/margins'
import { piecesOf } from './algorithms/pieces'
import { type PropagationStop, propagarPorIntensidade } from './algorithms/propagation'
import { suavizar } from './algorithms/smoothing'
import { separarEmComponentes } from './algorithms/split'
import { lastTouched } from './algorithms/touched'
import { executarPesado, runOnTarget } from './runTool'
import { acrescentar, knownIds, newValue } from './segments'
import {
  ask,
  type Editing,
  editorOf,
  innerSegments,
  otherSegment,
  outerSegments,
  refusedSegments,
} from './state'
import { DRAWING, ROTULO_FERRAMENTA, type Tool } from './tools'
import { abrirPasso, changesBy, fecharPasso, publicar } from './undo'

export { aplicarContorno, calcularContorno, descartarContorno } from './contour'
export { aplicarLimiar, descartarPrevia } from './threshold'

/** What the button of a tool's form does. Each reads the form itself and says why it can't. */
export const ACTIONS = {
  ilhas: aplicarIlhas,
  preencher_fatias: aplicarFatias,
  propagar: aplicarPropagar,
  componentes: aplicarComponentes,
  sementes: aplicarSementes,
  margem: aplicarMargem,
  suavizar: aplicarSuavizar,
  logica: aplicarLogica,
} satisfies Partial<Record<Tool, (view: VolumeView) => unknown>>

const ROTULO_PARADA = {
  nenhum: 'ferramentas.propagar.parada_nenhum',
  borda: 'ferramentas.propagar.parada_borda',
  variacao: 'ferramentas.propagar.parada_variacao',
  vazio: 'ferramentas.propagar.parada_vazio',
  limite: 'ferramentas.propagar.parada_limite',
  anotada: 'ferramentas.propagar.parada_anotada',
} as const satisfies Record<PropagationStop, string>

/** Growing that may need more is asked about first. */
const MUCH_MEMORY = 2 * 1024 ** 3
const MEMORY = {
  titulo: 'segmentacao.sementes.memoria_titulo',
  texto: 'segmentacao.sementes.memoria_texto',
  confirmar: 'segmentacao.sementes.memoria_confirmar',
} as const

function aplicarIlhas(view: VolumeView) {
  runOnTarget(view, 'ilhas', ({ rotulos, dims, alvo, parametros, bloqueados }) => {
    const { modoIlhas, minVoxels, conectividade } = parametros
    const found = ilhas(rotulos, dims, alvo, modoIlhas, minVoxels, conectividade, bloqueados)
    const [componentes, alterados] = [number(found.componentes), number(found.alterados)]
    return orUnchanged(() => t('segmentacao.ilhas.resultado', { componentes, alterados }))
  })
}

function aplicarFatias(view: VolumeView) {
  runOnTarget(view, 'preencher_fatias', (target) => {
    const { rotulos, dims, pixDims, alvo, parametros, bloqueados, pieces } = target
    const { eixoFatias } = parametros
    const filled = preencherEntreFatias(rotulos, dims, pixDims, alvo, eixoFatias, bloqueados, pieces)
    return () => (filled ? tn('segmentacao.fatias.resultado', filled) : t('segmentacao.fatias.nada'))
  })
}

function aplicarMargem(view: VolumeView) {
  runOnTarget(view, 'margem', ({ rotulos, dims, pixDims, alvo, parametros, bloqueados }) => {
    const { alterados, vanished } = margem(rotulos, dims, pixDims, alvo, parametros.margemMm, bloqueados)
    const changed = t('segmentacao.margem.resultado', { n: number(alterados) })
    return orUnchanged(() =>
      vanished ? `${changed} ${tn('segmentacao.margem.sumiram', vanished)}` : changed,
    )
  })
}

function aplicarSuavizar(view: VolumeView) {
  runOnTarget(view, 'suavizar', ({ rotulos, dims, pixDims, alvo, parametros, bloqueados }) => {
    const { modoSuavizar, raioSuavizar } = parametros
    const small = suavizar(rotulos, dims, pixDims, alvo, modoSuavizar, raioSuavizar, bloqueados)
    return small ? () => tn('segmentacao.suavizar.pequenas', small) : orUnchanged()
  })
}

function aplicarLogica(view: VolumeView) {
  const store = editorOf(view)
  const other = otherSegment(store.getState())
  if (!other) return store.setState({ aviso: t('segmentacao.logica.sem_outro') })
  // As its row shows it, before the target and what lies inside that are one.
  const whole = maskOf(store.getState(), other.id)
  runOnTarget(view, 'logica', ({ rotulos, dims, alvo, parametros, bloqueados }) => {
    logica(rotulos, dims, alvo, whole, parametros.opLogica, bloqueados)
    return orUnchanged()
  })
}

function maskOf(state: Editing, id: number): Uint8Array {
  const belongs = tabelaBloqueio([id, ...innerSegments(state, id)])
  return state.estado!.rotulos.map((label) => belongs[label]!)
}

function orUnchanged(tell?: () => string) {
  return (changed: boolean) => (changed ? (tell?.() ?? null) : t('segmentacao.resultado.nenhuma_mudanca'))
}

function aplicarPropagar(view: VolumeView) {
  runOnTarget(view, 'propagar', ({ volume, rotulos, dims, alvo, parametros, pieces, bloqueados }) => {
    const { eixoPropagar: eixo, fatiaPropagar: typed } = parametros
    const shown = view.getState().position[eixo]
    const touched = typed === null ? lastTouched(changesBy(view, DRAWING), pieces, dims, eixo, shown) : []
    const result = propagarPorIntensidade(volume, rotulos, dims, alvo, {
      eixo,
      ...(touched.length ? { fatiaInicial: shown, inicio: touched } : { fatiaInicial: typed ?? undefined }),
      sentido: parametros.sentidoPropagar,
      variacaoMaxima: parametros.variacaoPropagar,
      tolerancia: parametros.toleranciaPropagar,
      maxFatias: parametros.maxFatiasPropagar,
      bloqueados,
    })
    const { fatiaInicial, fatias, paradaMais, paradaMenos } = result
    // The viewer counts slices from 1.
    const [inicial, de, ate] = [fatiaInicial, result.primeira, result.ultima].map((slice) => slice + 1)
    const [motivo_mais, motivo_menos] = [t(ROTULO_PARADA[paradaMais]), t(ROTULO_PARADA[paradaMenos])]
    return () => {
      if (fatiaInicial < 0) return t('ferramentas.propagar.sem_fatia')
      if (fatias === 0) {
        const motivo = paradaMais === 'nenhum' ? motivo_menos : motivo_mais
        return t('ferramentas.propagar.nada', { inicial, motivo })
      }
      const variacao = number(100 * result.variacaoMaior, 1)
      return t('ferramentas.propagar.resultado', {
        ...{ fatias, de, ate, inicial, variacao, motivo_menos, motivo_mais },
      })
    }
  })
}

function aplicarComponentes(view: VolumeView) {
  runOnTarget(view, 'componentes', (target) => {
    const { rotulos, dims, pixDims, segmentos, alvo, parametros, bloqueados, pieces } = target
    const state = editorOf(view).getState()
    // What was added to a lesion goes with it, unless that would lock or remove it.
    const closed = [...bloqueados, ...refusedSegments(state)]
    const lesions = pieces.ids.slice(1).filter((id) => !closed.includes(id))
    rotulos.set(piecesOf(rotulos, dims, alvo, lesions).labels)
    const split = separarEmComponentes(rotulos, dims, pixDims, alvo, {
      conectividade: parametros.conectComponentes,
      minVoxels: parametros.minVoxelsComponentes,
      idsLivres: freeIds(rotulos, knownIds(state)),
      bloqueados,
    })
    const whole = segmentos.find(({ id }) => id === alvo)
    const base = whole?.nome ?? ''
    // The pieces of lesions are lesions, and those of a core stay in the tumour.
    const isNested = innerSegments(state, alvo).length + outerSegments(state, alvo).length > 0
    const classe = whole?.classe ?? (isNested ? alvo : undefined)
    const valor = newValue(state)
    const { descartados: n, semIdentificador } = split
    return (changed) => {
      const created = split.componentes
        // Of some pieces, all voxels belong to what lies inside.
        .filter(({ id }) => id !== alvo && rotulos.includes(id))
        .map(({ id }, k) => ({
          id,
          ...(classe ? { classe, valor: whole!.valor } : { valor: valor + k }),
          nome: t('ferramentas.componentes.nome', { base, n: k + 2 }),
        }))
      if (created.length) publicar(view, acrescentar(segmentos, created))
      if (!changed) return t(`ferramentas.componentes.${split.componentes.length ? 'unica' : 'vazio'}`)
      const voxels = number(split.voxelsDescartados)
      return [
        tn('ferramentas.componentes.criados', created.length),
        n && t('ferramentas.componentes.descartados', { n, voxels }),
        semIdentificador && t('ferramentas.componentes.sem_id', { n: semIdentificador }),
      ]
        .filter(Boolean)
        .join(' · ')
    }
  })
}

/** Those that neither a segment nor a voxel bears. */
function freeIds(labels: Uint8Array, taken: Set<number>): number[] {
  const occurs = new Uint8Array(256)
  for (let i = 0; i < labels.length; i++) occurs[labels[i]!] = 1
  return [...occurs.keys()].filter((id) => id > 0 && !occurs[id] && !taken.has(id))
}

/** Grows every unlocked segment from its voxels. Unlike the others it goes on for long, and the page with it. */
async function aplicarSementes(view: VolumeView) {
  const store = editorOf(view)
  const bytes = bytesOfGrowth(view.volume.dims, store.getState().parametros.conectSementes)
  if (bytes > MUCH_MEMORY && !(await ask(view, { ...MEMORY, valores: { tamanho: fileSize(bytes) } }))) return
  executarPesado(view, 'sementes', async () => {
    const { estado, parametros } = store.getState()
    if (!estado) return null
    const { rotulos, dims } = estado
    const { seeds, labels } = seedsOf(rotulos, tabelaBloqueio(rotulosBloqueados(estado.segmentos)))
    if (paintedStructures(store.getState(), labels) < 2) {
      store.setState({ aviso: t('segmentacao.sementes.poucos') })
      return null
    }
    const grown = await crescerDeSementes(view.getState().frame.data, seeds, dims, {
      conectividade: parametros.conectSementes,
      custoMaximo: parametros.limitarContraste ? parametros.custoMaximo : undefined,
      signal: view.ended,
    })
    // Segments may have been locked meanwhile, or another mask been opened.
    const now = store.getState().estado
    if (now?.rotulos !== rotulos) return null
    const step = abrirPasso(view, ROTULO_FERRAMENTA.sementes)
    const locked = tabelaBloqueio(rotulosBloqueados(now.segmentos))
    const voxels = writeGrown(rotulos, grown.rotulos, locked)
    publicar(view)
    return fecharPasso(view, step)
      ? t('segmentacao.sementes.resultado', { voxels: number(voxels) })
      : t('segmentacao.resultado.nenhuma_mudanca')
  })
}

/** Lesions of one class, or a tumour and its core, would fill the head when nothing else grows against them. */
function paintedStructures(state: Editing, labels: number[]): number {
  const wholes = state.estado!.segmentos.map(({ id }) => [id, ...innerSegments(state, id)])
  const isInner = (id: number) => wholes.some(([whole, ...inner]) => whole !== id && inner.includes(id))
  return wholes.filter((ids) => !isInner(ids[0]!) && ids.some((id) => labels.includes(id))).length
}

/** The labels without the locked ones, and which there are. */
function seedsOf(labels: Uint8Array, locked: Uint8Array) {
  const seeds = labels.slice()
  const occurs = new Uint8Array(256)
  for (let i = 0; i < seeds.length; i++) {
    if (locked[seeds[i]!]) seeds[i] = 0
    occurs[seeds[i]!] = 1
  }
  return { seeds, labels: [...occurs.keys()].filter((id) => id > 0 && occurs[id]) }
}

/** Answers how many voxels changed. */
function writeGrown(labels: Uint8Array, grown: Uint8Array, locked: Uint8Array): number {
  let written = 0
  for (let i = 0; i < labels.length; i++) {
    const label = grown[i]!
    // A segment that was locked since takes no more voxels, either.
    if (label === 0 || label === labels[i] || locked[labels[i]!] || locked[label]) continue
    labels[i] = label
    written++
  }
  return written
}
