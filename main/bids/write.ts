/*
 * Carries a request through to a dataset on disk, one writing at a time. Whatever can refuse the
 * request as a whole comes first: the check against a fresh scan, then a look at what the
 * destination already holds. Only then are people remembered, series converted in turn and the
 * files of the root written. One `Writing` collects files and notes along the way, and the result
 * is made from it.
 */
import { mkdir, readdir } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { IpcResult } from '../../shared/result'
import { createTurns, diskReason, envelope, isPathInside, log, Refusal, t, writablePlace } from '../app'
import { conferirContra } from './check'
import { PeopleOfDataset } from './dataset-people'
import { gravarTexto, refuseExisting } from './files'
import { Recogniser } from './identifying-texts'
import { PARTICIPANTS, tabelaMescladaDeParticipantes } from './participants-table'
import type { DicomBidsRequest, DicomBidsResult, RequestedSeries, WrittenEntry } from './records'
import { normalizarPedido } from './request'
import {
  descricaoDoConjunto,
  dicionarioDeParticipantes,
  gravarDaRaiz,
  leiaMe,
  type RootFile,
} from './root-files'
import { personIn, scanSeries } from './series'
import { besideVolume, type Task, type Writing, writeSeries } from './write-series'

/** Two at once could each replace the other's participants. */
const inTurn = createTurns()

/** Writes the confirmed series as a BIDS dataset, or adds them to one. Nothing while the check finds an error. */
export function escrever(request: unknown): Promise<IpcResult<DicomBidsResult>> {
  // The request is normalised inside the envelope, so that its refusals come back as a result too.
  return envelope(() => inTurn(() => write(normalizarPedido(request))))
}

async function write(pedido: DicomBidsRequest): Promise<DicomBidsResult> {
  const { destino } = pedido
  writablePlace(destino)
  const scanned = await scanSeries(pedido.pasta)
  const conferencia = await conferirContra(pedido, scanned)
  const { erros } = conferencia
  if (erros.length) {
    const values = { n: erros.length, detalhe: erros[0]!.frase }
    throw new Refusal('CONFERENCIA_REPROVOU', t('erro.dicombids.conferencia_reprovou', values))
  }
  // Must come before `refuseTaken`, which lists this folder and would fail if it weren't there.
  await mkdir(destino, { recursive: true }).catch((error) => {
    throw new Refusal('EMKDIR', t('erro.dicombids.criar_destino_falhou', { detalhe: diskReason(error) }))
  })
  const series = new Map(scanned.map((one) => [one.seriesInstanceUid, one]))
  // Of several confirmed rows for one series, the last counts.
  const rows = new Map(pedido.series.filter(isConfirmed).map((row) => [row.seriesInstanceUid, row]))
  // The assertions below rest on the check: its paths must name only confirmed rows and scanned
  // series.
  const tasks = conferencia.caminhos.map(({ seriesInstanceUid: uid, caminhoRelativo: volume }) => ({
    row: rows.get(uid)!,
    series: series.get(uid)!,
    volume,
  }))
  await refuseTaken(pedido, tasks)

  const writing: Writing = {
    pedido,
    arquivos: [],
    pendencias: new Set(),
    notasDaConversao: [],
    recogniser: await Recogniser.of(scanned),
  }
  // `personIn` is null for a series of two people, so such a series must have been stopped by the
  // check before this point.
  await new PeopleOfDataset(destino).remember(
    tasks.map(({ row, series }) => ({ label: row.sub, person: personIn(series)! })),
  )
  // One after the other, as all of them add to the same `writing`; files are listed in the order
  // of the tasks.
  for (const task of tasks) await writeSeries(task, writing)

  // Several series of one participant give one entry. The fixed locale keeps the order the same on
  // every machine.
  const participantes = [...new Set(tasks.map(({ row }) => row.sub))].sort((a, b) => a.localeCompare(b, 'en'))
  const { arquivos, pendencias, notasDaConversao } = writing
  const root = async (file: RootFile, papel: WrittenEntry['papel']) => {
    arquivos.push({ caminhoRelativo: file.nome, ...(await gravarDaRaiz(pedido, file, pendencias)), papel })
  }
  await root(descricaoDoConjunto(pedido), 'descritor')
  const table = join(destino, PARTICIPANTS)
  // Replaces the table even without `sobrescrever`: the text already merges in what the table
  // held, and adding participants has to change it.
  const digest = await gravarTexto(table, await tabelaMescladaDeParticipantes(table, participantes), true)
  arquivos.push({ caminhoRelativo: PARTICIPANTS, ...digest, papel: 'participantes' })
  await root(dicionarioDeParticipantes(), 'participantes')
  await root(leiaMe(pedido, participantes.length, conferencia), 'leiame')
  // `relative` gives an empty text when both are the same folder, shown as a dot.
  if (isPathInside(pedido.pasta, destino)) {
    pendencias.add(
      t('dicombids.pendencia.origem_no_destino', { pasta: relative(destino, pedido.pasta) || '.' }),
    )
  }
  pendencias.add(t('dicombids.pendencia.participantes_sem_variaveis'))
  log.info(
    `[dicom→bids] Escrita concluída em ${destino}: ${arquivos.length} arquivo(s), ${participantes.length} participante(s).`,
  )
  return {
    raiz: destino,
    arquivos,
    participantes,
    pendencias: [...pendencias],
    notasDaConversao,
    conferencia,
  }
}

function isConfirmed({ confirmada }: RequestedSeries): boolean {
  return confirmada
}

/** Before the first conversion, which can take long. */
async function refuseTaken({ destino, sobrescrever }: DicomBidsRequest, tasks: Task[]): Promise<void> {
  // The result is dropped. With no participants to add, the call matters only for failing now on a
  // table that can't be merged later.
  await tabelaMescladaDeParticipantes(join(destino, PARTICIPANTS), [])
  const names = await readdir(destino)
  for (const { row, volume } of tasks) {
    const pasta = `sub-${row.sub}`
    // Where a file system ignores case, sub-a01 and sub-A01 would be one folder and mix two
    // participants. An exact match is fine: it is the same participant, getting more series.
    const existente = names.find((name) => name !== pasta && name.toLowerCase() === pasta.toLowerCase())
    if (existente) {
      throw new Refusal('EEXIST', t('erro.dicombids.participante_parecido', { pasta, existente }))
    }
    // Replacing files lifts the test for each file, not the one for similar names above.
    if (sobrescrever) continue
    // Gradients are looked for with every series, because which ones a conversion yields isn't
    // known yet.
    for (const extension of ['.nii.gz', '.bval', '.bvec', '.json']) {
      await refuseExisting(join(destino, besideVolume(volume, extension)))
    }
  }
}
