import { basename } from 'node:path'
import { NIFTI_MAX_BYTES } from '../../../shared/constants'
import { Refusal, t } from '../../app'
import { type FileStatus, readHeadMaybeGzipped, readMaybeGzipped, statusOf } from './bytes'
import { refuseCifti } from './cifti'
import { bytesNeeded, computeGeometry, type NiftiGeometry } from './geometry'
import { NIFTI2_HEADER_SIZE, type NiftiParsedHeader, parseHeader } from './header'
import { collectGarbage } from './memory'
import { type NiftiFilePair, resolvePair } from './pair'

/** An open source: its header and the inflated content of its image file, at least as far as the voxels go. */
export interface NiftiCacheEntry {
  /** Of its files on disk: path, time and size. */
  signature: string
  header: NiftiParsedHeader
  geometry: NiftiGeometry
  imageBytes: Buffer
}

/**
 * What the series that are kept may hold together. A base volume and its overlays fit, so that stepping through
 * their frames inflates nothing again; one source may fill it alone.
 */
const CACHE_BYTES = NIFTI_MAX_BYTES
/** Whoever comes back to a series later waits for it once more. */
const KEPT_UNUSED_MS = 2 * 60_000

interface KeptSeries {
  entry: NiftiCacheEntry
  forgetting: NodeJS.Timeout
}

/** By header path, the longest unused first. Only series, whose frames are asked for one by one. */
const series = new Map<string, KeptSeries>()
let tidying: NodeJS.Timeout | undefined

/** By signature: whoever asks for a source that is being read waits for the same reading. */
const beingRead = new Map<string, Promise<NiftiCacheEntry>>()

export async function loadEntry(path: string): Promise<NiftiCacheEntry> {
  try {
    return await findEntry(path)
  } finally {
    // By then every series has been forgotten.
    clearTimeout(tidying)
    tidying = setTimeout(collectGarbage, 2 * KEPT_UNUSED_MS).unref()
  }
}

async function findEntry(path: string): Promise<NiftiCacheEntry> {
  const pair = await resolvePair(path)
  const signature = await computeSignature(pair)
  const kept = series.get(pair.headerPath)
  if (kept) {
    forget(pair.headerPath)
    if (kept.entry.signature === signature) {
      keep(pair.headerPath, kept.entry)
      return kept.entry
    }
  }
  let reading = beingRead.get(signature)
  if (!reading) {
    reading = readEntry(pair, signature).finally(() => beingRead.delete(signature))
    beingRead.set(signature, reading)
  }
  return reading
}

async function computeSignature(pair: NiftiFilePair): Promise<string> {
  const part = (path: string, { modifiedMs, size }: FileStatus) => [path, modifiedMs, size]
  const header = part(pair.headerPath, await statusOf(pair.headerPath))
  const image = pair.twoFileLayout ? part(pair.imagePath, await statusOf(pair.imagePath)) : []
  return JSON.stringify([header, image])
}

async function readEntry(pair: NiftiFilePair, signature: string): Promise<NiftiCacheEntry> {
  const { headerPath, imagePath } = pair
  const start = pair.twoFileLayout
    ? await readBytes(headerPath, NIFTI2_HEADER_SIZE)
    : await readHeadMaybeGzipped(headerPath, NIFTI2_HEADER_SIZE)
  const header = parseHeader(start, basename(headerPath))
  refuseCifti(header, basename(headerPath))
  const twoFileLayout = pair.twoFileLayout || header.twoFile
  if (twoFileLayout && headerPath === imagePath) {
    const values = { nome: basename(headerPath), magic: header.magic }
    throw new Refusal('MISSING_IMG', t('erro.nifti.img_nao_localizado', values))
  }
  const imageBytes = await readBytes(imagePath, bytesNeeded(header, twoFileLayout))
  const geometry = computeGeometry(header, imageBytes.length, twoFileLayout)
  const entry = { signature, header, geometry, imageBytes }
  if (geometry.totalVolumes > 1) {
    makeRoom(imageBytes.length)
    forget(headerPath)
    keep(headerPath, entry)
  }
  return entry
}

function keep(headerPath: string, entry: NiftiCacheEntry): void {
  const forgetting = setTimeout(forget, KEPT_UNUSED_MS, headerPath).unref()
  series.set(headerPath, { entry, forgetting })
}

function forget(headerPath: string): void {
  clearTimeout(series.get(headerPath)?.forgetting)
  series.delete(headerPath)
}

async function readBytes(path: string, needed: number): Promise<Buffer> {
  const { size } = await statusOf(path)
  return readMaybeGzipped(path, size, needed, makeRoom)
}

function makeRoom(bytes: number): void {
  let held = 0
  for (const { entry } of series.values()) held += entry.imageBytes.length
  for (const [path, { entry }] of series) {
    if (held + bytes <= CACHE_BYTES) return
    forget(path)
    held -= entry.imageBytes.length
  }
}
