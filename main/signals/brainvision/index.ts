import { basename, dirname, resolve } from 'node:path'
import { inferChannelType } from '../../../shared/channel-types'
import { messageOf } from '../../../shared/result'
import { log, Refusal, t } from '../../app'
import { stateOf, statFile, withoutExtension } from '../files'
import { markersEndAt, markersNotRead, shorterThanDeclared } from '../notices'
import { withHandle } from '../open-files'
import type { SignalSource } from '../source'
import { resolveCompanionFile } from './companions'
import { type BrainVisionHeader, parseBrainVisionHeader } from './header'
import { readIni } from './ini'
import { parseBrainVisionMarkers } from './markers'
import { readSamples } from './samples'

const MAX_TEXT_HEADER_BYTES = 8 * 1024 * 1024
const DATA_EXTENSIONS = ['eeg', 'EEG', 'dat', 'DAT', 'seg', 'avg']

/** A text header with a file of samples and perhaps one of markers. */
export async function parseBrainVision(path: string): Promise<SignalSource> {
  const file = await statFile(path)
  if (file.size > MAX_TEXT_HEADER_BYTES) {
    throw new Refusal('corrupt-header', t('erro.sinal.vhdr_grande_demais'))
  }
  const header = parseBrainVisionHeader(await readIni(path))
  const dataPath = await resolveCompanionFile(path, header.dataFile, DATA_EXTENSIONS)
  if (!dataPath) {
    const arquivo = basename(path)
    throw new Refusal('brainvision-missing-data', t('erro.sinal.brainvision_sem_dados', { arquivo }))
  }
  const data = await statFile(dataPath)
  const available = Math.floor(data.size / header.channels.length / header.SampleType.BYTES_PER_ELEMENT)
  const { declaredSamples = available } = header
  const totalSamples = Math.min(declaredSamples, available)
  if (totalSamples === 0) throw new Refusal('corrupt-data', t('erro.sinal.brainvision_dados_curtos'))

  const { file: markerFile, avisos, ...markers } = await readMarkers(path, header)
  if (declaredSamples > available) {
    avisos.unshift(
      shorterThanDeclared(declaredSamples / header.samplingRate, available / header.samplingRate),
    )
  }
  const types = inferChannelType(header.channels.map(({ name }) => name))
  return {
    recording: {
      filePath: path,
      format: 'brainvision',
      patient: '',
      recording: basename(path),
      ...markers,
      durationSeconds: totalSamples / header.samplingRate,
      channels: header.channels.map(({ name, unit }, index) => ({
        label: name,
        unit,
        samplingRate: header.samplingRate,
        index,
        type: types[index]!,
      })),
      sampleCountPerChannel: header.channels.map(() => totalSamples),
      ...(avisos.length && { avisos }),
    },
    files: [file, data, markerFile],
    // A vectorized file that is too short still has its blocks where a whole one has them.
    read: (plans) => withHandle(data, (handle) => readSamples(handle, header, declaredSamples, plans)),
  }
}

/** Whatever is wrong with them, the recording opens. */
async function readMarkers(headerPath: string, { markerFile, samplingRate }: BrainVisionHeader) {
  const none = { annotations: [], startDateTime: null }
  const expected = markerFile
    ? resolve(dirname(headerPath), markerFile)
    : `${withoutExtension(headerPath)}.vmrk`
  const path = await resolveCompanionFile(headerPath, markerFile, ['vmrk', 'VMRK'])
  const file = await stateOf(path ?? expected)
  const notRead = { ...none, file, avisos: [markersNotRead(basename(file.path))] }
  if (!path) return markerFile ? notRead : { ...none, file, avisos: [] }
  try {
    if (file.size > MAX_TEXT_HEADER_BYTES) return notRead
    const section = (await readIni(path)).get('marker infos') ?? new Map()
    const { isCut, ...markers } = parseBrainVisionMarkers(section, samplingRate)
    return { ...markers, file, avisos: isCut ? [markersEndAt(markers.annotations.at(-1)!.onset)] : [] }
  } catch (error) {
    log.warn(`[sinais] "${path}" não pôde ser lido:`, messageOf(error))
    return notRead
  }
}
