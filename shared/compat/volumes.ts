/*
 * Checks volumes against a model's demands on common space, skull removal, resolution, grid and
 * named space. Resolution, grid and named space share `judge`, which takes a measure from each
 * volume and compares it with the demand; the common space is found by comparing volumes with the
 * first one, and the skull by weighing what is recorded of each volume. Where a demand fails or
 * stays open, the check can name a card that prepares the files, with the model's own cards
 * preferred.
 */
import type { ModelCatalogEntry, ModelCompatibilityCheck, ModelCompatibilityInput } from '../models'
import { isWithin } from './tolerance'
import { nomeDe, num, type Translate, trio } from './wording'

type Volume = ModelCompatibilityInput
type Preparing = Pick<ModelCatalogEntry, 'prepara'>

const TOLERANCIA_TRANSLACAO_MM = 0.5
const TOLERANCIA_MATRIZ = 0.001
const TOLERANCIA_PIXDIM_MM = 0.001
const TOLERANCIA_RESOLUCAO_MM = 0.01
/** A head without its skull fills less of the picture. */
const FRACAO_NAO_NULA_SEM_CRANIO = 0.55

const CARDS_SEM_CRANIO = ['extrair-encefalo', 'extrair-encefalo-synthstrip', 'synthstrip', 'hd-bet']
const CARDS_REGISTRO = ['registro-rigido', 'registro-afim', 'aplicar-transformacao']
const CARD_REAMOSTRAR = 'reamostrar-volume'
/** Brings volumes into one space and resolution and takes the skull off. */
const TUMOUR_CARD = 'preparo-brats'

export function checkSameSpace(modelo: Preparing, volumes: Volume[], t: Translate): ModelCompatibilityCheck {
  const line = { chave: 'mesmo_espaco', exigido: t('compat.exige.mesmo_espaco') } as const
  // The first volume is the yardstick. The others are never compared with each other, so two of
  // them may lie up to twice a tolerance apart.
  const [reference, ...others] = volumes
  if (!reference)
    return {
      ...line,
      detectado: t('compat.detectado.nenhum_volume'),
      estado: 'indeterminado',
      motivo: t('compat.motivo.sem_arquivo'),
    }
  if (others.length === 0) return { ...line, detectado: t('compat.detectado.um_volume'), estado: 'ok' }

  const preparaCom = preparoDe(modelo, [...CARDS_REGISTRO, TUMOUR_CARD], 'registro-rigido')
  // Grids come before affines because they can be compared without them: a difference in size is a
  // sure failure even if some volume has no affine.
  for (const other of others) {
    const detectado = gridDifference(reference, other, t)
    if (detectado) return { ...line, detectado, estado: 'falha', preparaCom }
  }
  // A set, so that a volume lacking both its affine and its dimensions is named once.
  const unplaced = new Set([
    ...volumes.filter(({ affine }) => !isAffine(affine)),
    ...volumes.filter(({ dims }) => !dims),
  ])
  // Has to return before the next loop, since `placeDifference` reads the affine of both volumes
  // unchecked.
  if (unplaced.size > 0) {
    const motivo = t('compat.motivo.sem_afim', { arquivos: [...unplaced].map(nomeDe).join(', ') })
    return { ...line, detectado: null, estado: 'indeterminado', motivo, preparaCom }
  }
  for (const other of others) {
    const detectado = placeDifference(reference, other, t)
    if (detectado) return { ...line, detectado, estado: 'falha', preparaCom }
  }
  const detectado = t('compat.detectado.mesmo_espaco', {
    grade: trio(reference.dims, 0),
    voxel: trio(reference.pixdim, 2),
  })
  return { ...line, detectado, estado: 'ok' }
}

function gridDifference(a: Volume, b: Volume, t: Translate): string | null {
  const names = { arquivo_a: nomeDe(a), arquivo_b: nomeDe(b) }
  // Dimensions are whole counts and get no tolerance. Where either volume lacks them nothing is
  // said here, and the caller reports the gap.
  if (a.dims && b.dims && largestDifference(a.dims, b.dims) > 0)
    return t('compat.detectado.grade_diferente', {
      ...names,
      grade_a: trio(a.dims, 0),
      grade_b: trio(b.dims, 0),
    })
  // Missing voxel sizes are passed over; the scale still shows in the affines.
  if (a.pixdim && b.pixdim && !isWithin(largestDifference(a.pixdim, b.pixdim), TOLERANCIA_PIXDIM_MM))
    return t('compat.detectado.voxel_diferente', {
      ...names,
      voxel_a: trio(a.pixdim, 3),
      voxel_b: trio(b.pixdim, 3),
    })
  return null
}

/** Both have an affine. */
function placeDifference(a: Volume, b: Volume, t: Translate): string | null {
  // The affine is a flat list, row after row of four: positions 3, 7 and 11 hold the translation,
  // the other nine of the first twelve rotation and scale.
  const isTranslation = (position: number) => position % 4 === 3
  // The cut at twelve leaves out the fourth row, which a list of sixteen values has as well.
  const part = ({ affine }: Volume, translation: boolean) =>
    affine!.slice(0, 12).filter((_, position) => isTranslation(position) === translation)
  const matrix = largestDifference(part(a, false), part(b, false))
  const translationMm = largestDifference(part(a, true), part(b, true))
  // The parts are held to separate tolerances because only the translation is in millimetres: a
  // shift of 0.4 passes, while 0.4 in the matrix would be a wholly different orientation or scale.
  if (isWithin(matrix, TOLERANCIA_MATRIZ) && isWithin(translationMm, TOLERANCIA_TRANSLACAO_MM)) return null
  return t('compat.detectado.afim_diferente', {
    arquivo_a: nomeDe(a),
    arquivo_b: nomeDe(b),
    rotacao: num(matrix, 4),
    translacao: num(translationMm, 2),
  })
}

function isAffine(affine: number[] | undefined): boolean {
  // Three rows of four are enough. A single NaN or infinite value, wherever it stands, makes the
  // whole affine unusable.
  return Array.isArray(affine) && affine.length >= 12 && affine.every(Number.isFinite)
}

/** Only a card that strips skulls clears a volume: its share of voxels can raise a suspicion, never lift one. */
export function checkSkull(modelo: Preparing, volumes: Volume[], t: Translate): ModelCompatibilityCheck {
  const line = { chave: 'sem_cranio', exigido: t('compat.exige.sem_cranio') } as const
  // Named even if no card of the model strips skulls: then 'extrair-encefalo' is proposed.
  const preparaCom = preparoDe(modelo, [...CARDS_SEM_CRANIO, TUMOUR_CARD], 'extrair-encefalo')
  if (volumes.length === 0) {
    const motivo = t('compat.motivo.sem_arquivo')
    return { ...line, detectado: null, estado: 'indeterminado', motivo, preparaCom }
  }
  const verdicts = volumes.map((volume) => skullOf(volume, t))
  // Verdicts without a finding add nothing, and if none has one the empty text becomes null.
  const detectado = verdicts.flatMap(({ found }) => found ?? []).join(' · ') || null
  const motivo = verdicts.flatMap(({ reason }) => reason ?? []).join(' ')
  const has = (estado: SkullVerdict['estado']) => verdicts.some((verdict) => verdict.estado === estado)
  // The worst verdict counts: one volume with its skull fails the check, and 'ok' needs every
  // volume to be cleared.
  const estado = has('falha') ? 'falha' : has('indeterminado') ? 'indeterminado' : 'ok'
  return {
    ...line,
    detectado,
    estado,
    ...(motivo && { motivo }),
    ...(estado !== 'ok' && { preparaCom }),
  }
}

interface SkullVerdict {
  estado: ModelCompatibilityCheck['estado']
  found?: string
  reason?: string
}

/**
 * The order of the tests is the order of their weight. A record that the skull is there beats the
 * card, and the card beats what the picture suggests.
 */
function skullOf(volume: Volume, t: Translate): SkullVerdict {
  const arquivo = nomeDe(volume)
  const { semCranio, cardId } = volume.procedencia ?? {}
  const { fundoRuidoso, fracaoNaoNula } = volume.heuristica ?? {}
  if (semCranio === false) return { estado: 'falha', found: t('compat.detectado.com_cranio', { arquivo }) }
  if (cardId && CARDS_SEM_CRANIO.includes(cardId))
    return { estado: 'ok', found: t('compat.detectado.sem_cranio_card', { arquivo, card: cardId }) }
  // A bare statement that the skull is gone, with no stripping card behind it, is not enough for
  // 'ok'.
  if (semCranio === true)
    return { estado: 'indeterminado', reason: t('compat.motivo.sem_cranio_sem_card', { arquivo }) }
  if (fundoRuidoso === true)
    return { estado: 'indeterminado', reason: t('compat.motivo.sem_cranio_fundo_ruidoso', { arquivo }) }
  // A share of 0.6 is reported as 60 percent. One of exactly 0.55 is not above the limit and goes
  // on to the last answer, which is undetermined too.
  if (typeof fracaoNaoNula === 'number' && fracaoNaoNula > FRACAO_NAO_NULA_SEM_CRANIO) {
    const values = { arquivo, percentual: num(100 * fracaoNaoNula, 0) }
    return {
      estado: 'indeterminado',
      found: t('compat.detectado.fracao_nao_nula', values),
      reason: t('compat.motivo.sem_cranio_fundo', values),
    }
  }
  return { estado: 'indeterminado', reason: t('compat.motivo.sem_cranio_sem_procedencia', { arquivo }) }
}

export function checkResolution(
  modelo: Preparing,
  resolucaoMm: number,
  volumes: Volume[],
  t: Translate,
): ModelCompatibilityCheck {
  return {
    chave: 'resolucao_mm',
    exigido: t('compat.exige.resolucao_mm', { valor: num(resolucaoMm, 3) }),
    ...judge(volumes, {
      measure: ({ pixdim }) => pixdim,
      // Each axis has to fit by itself: for 1 mm, voxels of 1 × 1 × 1.01 pass and 1 × 1 × 1.2
      // fail.
      fits: (pixdim) => pixdim.every((mm) => isWithin(Math.abs(mm - resolucaoMm), TOLERANCIA_RESOLUCAO_MM)),
      found: (pixdim) => trio(pixdim, 3),
      tell: (lista) => t('compat.detectado.resolucao', { lista }),
      unmeasured: t('compat.motivo.sem_medida'),
      preparaCom: preparoDe(modelo, [CARD_REAMOSTRAR, TUMOUR_CARD], CARD_REAMOSTRAR),
    }),
  }
}

export function checkGrid(
  modelo: Preparing,
  matriz: string,
  volumes: Volume[],
  t: Translate,
): ModelCompatibilityCheck {
  const line = { chave: 'matriz', exigido: t('compat.exige.matriz', { valor: matriz }) } as const
  // "240 x 240 × 155" becomes 240, 240 and 155. An empty part is made NaN by hand, because
  // `Number('')` is 0 and would pass as a size.
  const parts = matriz.split(/\s*[xX×*]\s*/).map((part) => (part.trim() ? Number(part) : Number.NaN))
  // An unreadable demand is no fault of the volumes, so it stays open and no card is proposed.
  if (parts.length !== 3 || !parts.every(Number.isFinite)) {
    const motivo = t('compat.motivo.matriz_ilegivel', { valor: matriz })
    return { ...line, detectado: null, estado: 'indeterminado', motivo }
  }
  return {
    ...line,
    ...judge(volumes, {
      measure: ({ dims }) => dims,
      // Axes are compared in order: 240 × 155 × 240 doesn't fit 240 × 240 × 155.
      fits: (dims) => largestDifference(dims, parts) === 0,
      found: (dims) => trio(dims, 0),
      tell: (lista) => t('compat.detectado.matriz', { lista }),
      unmeasured: t('compat.motivo.sem_medida'),
      preparaCom: preparoDe(modelo, [CARD_REAMOSTRAR], CARD_REAMOSTRAR),
    }),
  }
}

export function checkSpace(
  modelo: Preparing,
  espaco: string,
  volumes: Volume[],
  t: Translate,
): ModelCompatibilityCheck {
  const plain = (name: string) => name.trim().toLowerCase()
  return {
    chave: 'espaco',
    exigido: t('compat.exige.espaco', { valor: espaco }),
    ...judge(volumes, {
      // A blank name counts as not declared.
      measure: (volume) =>
        typeof volume.espaco === 'string' && volume.espaco.trim() ? volume.espaco : undefined,
      // The declared name may say more than the demand, not less: "MNI152NLin6Asym" fits "mni152",
      // but "MNI" doesn't.
      fits: (declared) => plain(declared).startsWith(plain(espaco)),
      found: (declared) => declared,
      tell: (lista) => t('compat.detectado.espaco', { lista }),
      unmeasured: t('compat.motivo.espaco_ausente'),
      preparaCom: preparoDe(modelo, [...CARDS_REGISTRO, TUMOUR_CARD]),
    }),
  }
}

interface Measure<T> {
  measure: (volume: Volume) => T | null | undefined
  fits: (value: T) => boolean
  found: (value: T) => string
  /** The sentence around what was found of each volume. */
  tell: (lista: string) => string
  /** Why nothing can be said of a volume without the measure. */
  unmeasured: string
  /**
   * Undefined where the model has no suitable card and the check gives no substitute, as in
   * `checkSpace`.
   */
  preparaCom: string | undefined
}

/** One volume that doesn't fit breaks the demand; one that wasn't measured leaves it open. */
function judge<T>(
  volumes: Volume[],
  { measure, fits, found, tell, unmeasured, preparaCom }: Measure<T>,
): Pick<ModelCompatibilityCheck, 'detectado' | 'estado' | 'motivo' | 'preparaCom'> {
  const measured = volumes.flatMap((volume) => {
    const value = measure(volume)
    return value === undefined || value === null ? [] : [{ name: nomeDe(volume), value }]
  })
  // Spreading undefined adds nothing, so the key is absent rather than undefined.
  const prepare = preparaCom && { preparaCom }
  if (measured.length === 0)
    return { detectado: null, estado: 'indeterminado', motivo: unmeasured, ...prepare }
  const detectado = tell(measured.map(({ name, value }) => `${name}: ${found(value)}`).join(' · '))
  // Tested before the count, so a misfit fails the check even if other volumes went unmeasured.
  if (!measured.every(({ value }) => fits(value))) return { detectado, estado: 'falha', ...prepare }
  if (measured.length < volumes.length)
    return { detectado, estado: 'indeterminado', motivo: unmeasured, ...prepare }
  return { detectado, estado: 'ok' }
}

/** The first of the model's own cards that can do it. */
function preparoDe({ prepara }: Preparing, candidates: string[], otherwise: string): string
function preparoDe({ prepara }: Preparing, candidates: string[]): string | undefined
function preparoDe({ prepara }: Preparing, candidates: string[], otherwise?: string): string | undefined {
  // The model's order decides, not that of the candidates: with 'preparo-brats' listed before
  // 'registro-afim', the former is taken.
  return prepara?.find((card) => candidates.includes(card)) ?? otherwise
}

/**
 * Walks along `a`, so `b` must be at least as long; a missing entry would make the result NaN.
 */
function largestDifference(a: number[], b: number[]): number {
  return Math.max(...a.map((value, i) => Math.abs(value - b[i]!)))
}
