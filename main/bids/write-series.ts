import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ConversionResult } from '../../shared/convert'
import type { DicomSeries } from '../../shared/imaging'
import { digestOf, type FileDigest, Refusal, sha256DoConteudo, t } from '../app'
import { convertFile, stateOf } from '../convert'
import type { SourcedSeries } from '../imaging'
import { copiar, exists, gravarTexto, jsonOf } from './files'
import type { Recogniser } from './identifying-texts'
import type { DicomBidsRequest, RequestedSeries, WrittenEntry } from './records'
import { whatIsLacking } from './requirements'
import { rotuloDaSerie } from './series'
import { montarSidecar } from './sidecar'

/** A series and its place in the dataset. */
export interface Task {
  row: RequestedSeries
  series: SourcedSeries
  /** From the dataset's root. */
  volume: string
}

/** What a writing has done so far. */
export interface Writing {
  pedido: DicomBidsRequest
  arquivos: WrittenEntry[]
  pendencias: Set<string>
  notasDaConversao: string[]
  recogniser: Recogniser
}

/** The path of a file beside a series' volume. */
export function besideVolume(volume: string, extension: string): string {
  return volume.replace(/\.nii\.gz$/, extension)
}

/** Converts a series, and writes its volume, its gradients and what is known of its acquisition. */
export async function writeSeries({ row, series, volume }: Task, writing: Writing): Promise<void> {
  const { pedido, arquivos, pendencias, notasDaConversao, recogniser } = writing
  const { destino, sobrescrever } = pedido
  const converted = await convertSeries(series)
  notasDaConversao.push(...converted.notes.map((note) => `${rotuloDaSerie(series)}: ${note}`))

  const { seriesInstanceUid } = series
  const add = (caminhoRelativo: string, papel: WrittenEntry['papel'], digest: FileDigest) =>
    arquivos.push({ caminhoRelativo, ...digest, papel, seriesInstanceUid })

  const own = row.sufixo === 'dwi' ? await gradientsOf(converted) : {}
  const left = await gradientsLeft(destino, volume, converted.path)
  add(volume, 'volume', await copiar(converted.path, join(destino, volume), sobrescrever))
  for (const papel of GRADIENTS) {
    const name = besideVolume(volume, `.${papel}`)
    const place = join(destino, name)
    if (own[papel]) add(name, papel, await copiar(own[papel], place, sobrescrever))
    else if (left === 'own' && (await exists(place))) add(name, papel, await digestOf(place))
    else {
      if (left === 'foreign') await rm(place, { force: true })
      if (row.sufixo === 'dwi') pendencias.add(t('dicombids.pendencia.gradiente_ausente', { arquivo: name }))
    }
  }
  const { sidecar, pendencias: notes } = montarSidecar(converted.meta, row, recogniser.forSeries(series))
  const volumes = Number(converted.meta.volumes)
  for (const note of [...notes, ...whatIsLacking(row, volume, sidecar, volumes)]) pendencias.add(note)
  const name = besideVolume(volume, '.json')
  add(name, 'sidecar', await gravarTexto(join(destino, name), jsonOf(sidecar), sobrescrever))
}

/** BIDS allows gradients beside diffusion images only, though reference images and field maps may come with some. */
const GRADIENTS = ['bval', 'bvec'] as const

async function gradientsOf({ meta }: ConversionResult): Promise<Partial<Record<string, string>>> {
  const found: Partial<Record<string, string>> = {}
  for (const papel of GRADIENTS) {
    const name = meta.arquivos[papel]
    const path = name && join(meta.saidaDir, name)
    if (path && (await exists(path))) found[papel] = path
  }
  return found
}

/**
 * Whose the gradients are that lie where a volume is to go: its own, when the same volume is written again, to which
 * somebody has added them; else those of the volume that makes way.
 */
async function gradientsLeft(
  destino: string,
  volume: string,
  source: string,
): Promise<'own' | 'foreign' | null> {
  const places = GRADIENTS.map((papel) => join(destino, besideVolume(volume, `.${papel}`)))
  if (!(await Promise.all(places.map(exists))).includes(true)) return null
  const earlier = await sha256DoConteudo(join(destino, volume)).catch(() => '')
  return earlier === (await sha256DoConteudo(source)) ? 'own' : 'foreign'
}

async function convertSeries(series: DicomSeries): Promise<ConversionResult> {
  const serie = rotuloDaSerie(series)
  const arquivos = series.instances.map(({ filePath }) => filePath)
  const answer = await convertFile(arquivos[0]!, {
    dicomComprimido: true,
    opcoes: { series_uid: series.seriesInstanceUid, arquivos, estado: await stateOf(arquivos) },
  })
  if (!answer.ok) {
    const values = { serie, detalhe: answer.error }
    throw new Refusal('CONVERSAO_FALHOU', t('erro.dicombids.conversao_falhou', values))
  }
  const usadas = Number(answer.data.meta.nImagens)
  if (!(usadas >= arquivos.length)) {
    const values = { serie, usadas: usadas || 0, total: arquivos.length }
    throw new Refusal('CONVERSAO_FALHOU', t('erro.dicombids.imagens_de_menos', values))
  }
  return answer.data
}
