import { readFile } from 'node:fs/promises'
import type { ContextLevel } from '../../shared/assistant'
import { messageOf } from '../../shared/result'
import { isRecord } from '../../shared/values'
import type { FileEntry } from '../../shared/workspace'
import { log, numero, t, tn } from '../app'
import { readNiftiStructure } from '../imaging'
import { openRecording } from '../signals'
import { estruturaDeTabela, type Structure } from './table'

const MAX_BYTES_JSON = 1024 * 1024
const MAX_RESUMO: Record<ContextLevel, number> = { estrutura: 200, completo: 1200 }
const NOTHING: Structure = { parts: [] }

/** From the file's head alone. A file that can't be read has no structure. */
export async function descreverEstrutura(file: FileEntry, nivel: ContextLevel): Promise<Structure> {
  try {
    switch (file.kind) {
      case 'nifti':
        return await estruturaDeVolume(file.path, nivel)
      case 'eeg':
      case 'meg':
      case 'fnirs':
        return await estruturaDeSinal(file.path, nivel)
      case 'table':
        return await estruturaDeTabela(file.path, file.size, nivel)
      case 'json':
        return await estruturaDeJson(file)
      default:
        return NOTHING
    }
  } catch (error) {
    log.warn('[assistente] Estrutura ilegível:', file.path, messageOf(error))
    return NOTHING
  }
}

/** On one line, within the level's limit. */
export function summaryOf({ parts }: Structure, nivel: ContextLevel): string {
  const text = parts.filter(Boolean).join(' · ').replace(/\s+/g, ' ').trim()
  const limit = MAX_RESUMO[nivel]
  return text.length > limit ? `${text.slice(0, limit - 1)}…` : text
}

async function estruturaDeVolume(path: string, nivel: ContextLevel): Promise<Structure> {
  const answer = await readNiftiStructure(path)
  if (!answer.ok) return NOTHING
  const { dims, pixDims, unit, timePoints, tr, timeUnit, datatypeName, orientation, affine } = answer.data
  const sizes = pixDims.every((size) => size > 0) && pixDims.map(medida).join('×')
  const parts = [
    t('assistente.estrutura.voxels', { dimensoes: dims.map(medida).join('×') }),
    sizes && `${sizes} ${unit}`,
    timePoints > 1 && tn('assistente.estrutura.volumes', timePoints),
    timePoints > 1 &&
      tr !== null &&
      timeUnit &&
      t('assistente.estrutura.tr', { tr: medida(tr), unidade: timeUnit }),
    datatypeName,
  ]
  if (nivel === 'estrutura') return { parts }
  const rows = affine.slice(0, 3).map((row) => Array.from(row, medida).join(' '))
  const codes = { qform: numero(answer.data.qformCode), sform: numero(answer.data.sformCode) }
  return {
    parts: [
      ...parts,
      orientation.every(Boolean) && t('assistente.estrutura.orientacao', { letras: orientation.join('') }),
      t('assistente.estrutura.afim', { matriz: `[${rows.join('; ')}]` }),
      t('assistente.estrutura.formas', codes),
    ],
  }
}

async function estruturaDeSinal(path: string, nivel: ContextLevel): Promise<Structure> {
  const answer = await openRecording(path)
  if (!answer.ok || answer.data.channels.length === 0) return NOTHING
  const { durationSeconds, format } = answer.data
  const channels = answer.data.channels.filter(({ type }) => type !== 'ANNOT')
  const rates = [...new Set(channels.map(({ samplingRate }) => samplingRate))]
    .filter((rate) => Number.isFinite(rate) && rate > 0)
    .sort((a, b) => a - b)
  const parts = [
    tn('assistente.estrutura.canais', channels.length),
    rates.length > 0 && `${medida(rates.at(-1)!)} Hz`,
    durationSeconds > 0 && t('assistente.estrutura.duracao', { segundos: medida(durationSeconds) }),
    format,
  ]
  if (nivel === 'estrutura') return { parts }
  const types = new Map<string, number>()
  for (const { type } of channels) {
    const name = type.trim()
    if (name) types.set(name, (types.get(name) ?? 0) + 1)
  }
  const counted = [...types].sort(([a, n], [b, m]) => m - n || a.localeCompare(b))
  const lista = counted.map(([name, count]) => `${numero(count)} ${name}`).join(', ')
  const rateList = rates.map((rate) => `${medida(rate)} Hz`).join(', ')
  return {
    parts: [
      ...parts,
      lista && t('assistente.estrutura.tipos_de_canal', { lista }),
      rates.length > 1 && t('assistente.estrutura.taxas_distintas', { lista: rateList }),
    ],
  }
}

async function estruturaDeJson({ path, size }: FileEntry): Promise<Structure> {
  if (size > MAX_BYTES_JSON) return NOTHING
  let value: unknown
  try {
    value = JSON.parse(await readFile(path, 'utf8'))
  } catch {
    return { parts: [t('assistente.estrutura.json_ilegivel')] }
  }
  if (Array.isArray(value)) return { parts: [tn('assistente.estrutura.itens', value.length)] }
  return isRecord(value) ? { parts: [tn('assistente.estrutura.chaves', Object.keys(value).length)] } : NOTHING
}

/** The same in every language: the assistant reads it. */
function medida(value: number): string {
  return Number.isFinite(value) ? String(Math.round(value * 1000) / 1000) : '?'
}
