import { basename } from 'node:path'
import { NIFTI_MAX_BYTES } from '../../../shared/constants'
import { Refusal } from '../../app'
import { type FileStatus, readHeadMaybeGzipped, readMaybeGzipped, statusOf } from './bytes'
import { refuseCifti } from './cifti'
import { bytesNeeded, computeGeometry, type NiftiGeometry } from './geometry'
import { NIFTI2_HEADER_SIZE, type NiftiParsedHeader, parseHeader } from './header'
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
 * What the open sources may hold together. A base volume and its overlays fit, so that stepping through
 * their frames inflates nothing again; one source may fill it alone.
 */
const CACHE_BYTES = NIFTI_MAX_BYTES

/** By header path, the longest unused first. */
const entries = new Map<string, NiftiCacheEntry>()

/** By signature: whoever asks for a source that is being read waits for the same reading. */
const beingRead = new Map<string, Promise<NiftiCacheEntry>>()

export async function loadEntry(path: string): Promise<NiftiCacheEntry> {
  const pair = await resolvePair(path)
  const signature = await computeSignature(pair)
  const held = entries.get(pair.headerPath)
  if (held) {
    entries.delete(pair.headerPath)
    if (held.signature === signature) {
      entries.set(pair.headerPath, held)
      return held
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
    throw new Refusal(
      'MISSING_IMG',
      `"${basename(headerPath)}" usa o formato NIfTI de dois arquivos (magic "${header.magic}"), mas o arquivo .img correspondente não foi localizado.`,
    )
  }
  const imageBytes = await readBytes(imagePath, bytesNeeded(header, twoFileLayout))
  const geometry = computeGeometry(header, imageBytes.length, twoFileLayout)
  const entry = { signature, header, geometry, imageBytes }
  makeRoom(imageBytes.length)
  entries.delete(headerPath)
  entries.set(headerPath, entry)
  return entry
}

async function readBytes(path: string, needed: number): Promise<Buffer> {
  const { size } = await statusOf(path)
  return readMaybeGzipped(path, size, needed, makeRoom)
}

function makeRoom(bytes: number): void {
  let held = 0
  for (const { imageBytes } of entries.values()) held += imageBytes.length
  for (const [path, { imageBytes }] of entries) {
    if (held + bytes <= CACHE_BYTES) return
    entries.delete(path)
    held -= imageBytes.length
  }
}
