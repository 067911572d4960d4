import { join } from 'node:path'
import type { ConversionResult } from '../../shared/convert'
import type { DicomSeries } from '../../shared/imaging'
import { type FileDigest, Refusal, t } from '../app'
import { convertFile, stateOf } from '../convert'
import type { SourcedSeries } from '../imaging'
import { copiar, exists, gravarTexto, jsonOf } from './files'
import type { Recogniser } from './identifying-texts'
import type { DicomBidsRequest, RequestedSeries, WrittenEntry } from './records'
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

  add(volume, 'volume', await copiar(converted.path, join(destino, volume), sobrescrever))
  const { saidaDir, arquivos: files } = converted.meta
  // BIDS allows gradients beside these only, though reference images and field maps may come with some.
  for (const papel of row.sufixo === 'dwi' ? (['bval', 'bvec'] as const) : []) {
    const name = besideVolume(volume, `.${papel}`)
    const source = files[papel] ? join(saidaDir, files[papel]) : ''
    if (source && (await exists(source))) {
      add(name, papel, await copiar(source, join(destino, name), sobrescrever))
    } else pendencias.add(t('dicombids.pendencia.gradiente_ausente', { arquivo: name }))
  }
  const { sidecar, pendencias: notes } = montarSidecar(converted.meta, row, recogniser.forSeries(series))
  for (const note of notes) pendencias.add(note)
  const name = besideVolume(volume, '.json')
  add(name, 'sidecar', await gravarTexto(join(destino, name), jsonOf(sidecar), sobrescrever))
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
