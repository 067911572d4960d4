/*
 * Turns a folder path into a plan that lists its series, the people they belong to and warnings
 * for the user. The path is checked, the folder scanned, and the series kept are grouped into
 * participants; the participants are then described before the series, which refer to them by
 * `chave`. One `avisos` array is shared by these steps, and `planParticipant` adds to it too. A
 * person without a label doesn't stop the plan, but a folder that can't be opened does.
 */
import { stat } from 'node:fs/promises'
import { isAbsolute, normalize } from 'node:path'
import type { DicomSeries } from '../../shared/imaging'
import type { IpcResult } from '../../shared/result'
import { envelope, fileReasonOf, log, pause, Refusal, t } from '../app'
import type { SourcedSeries } from '../imaging'
import { numberedId, oneOf, type Person, pseudonimoDe, tellApart } from '../privacy'
import { normalizarRotulo } from './naming'
import type { DicomBidsPlan, PlannedParticipant, PlannedSeries } from './records'
import { MAX_SERIES, textOf } from './request'
import {
  chaveDoParticipante,
  compressionOf,
  MAX_ARQUIVOS,
  personIn,
  pistasDa,
  rotuloDaSerie,
  scanSeries,
} from './series'

/**
 * Describes the series of a DICOM folder and the people in them. With a study, each person gets a label that stays the
 * same in that study.
 */
export function planejar(folder: unknown, study?: string): Promise<IpcResult<DicomBidsPlan>> {
  return envelope(async () => {
    const pasta = await checkFolder(folder)
    const scanned = await scanSeries(pasta)
    // People are told from the series kept here, so somebody whose series all lie beyond the limit
    // isn't in the plan.
    const series = scanned.slice(0, MAX_SERIES)
    const avisos: string[] = []
    if (scanned.length > MAX_SERIES) {
      avisos.push(t('dicombids.aviso.series_demais', { total: scanned.length, teto: MAX_SERIES }))
    }
    if (scanned[0]?.truncated) avisos.push(t('dicombids.erro.varredura_incompleta', { teto: MAX_ARQUIVOS }))

    const people = peopleIn(series)
    const participantes: PlannedParticipant[] = []
    for (const one of people) {
      participantes.push(planParticipant(one, textOf(study), avisos))
      await pause.ifDue()
    }
    for (const { person, own } of people) {
      if (person) continue
      // Two cases leave a series without a person: `personIn` finds none in it, or it finds one
      // that `tellApart` couldn't match to anybody. Each has its own sentence.
      const reason = personIn(own[0]!)
        ? 'dicombids.aviso.serie_de_ninguem'
        : 'dicombids.erro.serie_de_duas_pessoas'
      avisos.push(`${rotuloDaSerie(own[0]!)}: ${t(reason)}`)
    }
    if (areUntold(people)) avisos.push(t('dicombids.aviso.exames_sem_nome'))
    const n = participantes.length
    if (n > 1) avisos.push(t('dicombids.aviso.varios_participantes', { n }))
    log.info(
      `[dicom→bids] Plano montado para ${pasta}: ${series.length} série(s), ${n} participante(s) de origem.`,
    )
    // The lookup by identity can't miss: `peopleIn` puts each series, as the same object, into
    // exactly one participant.
    return {
      pasta,
      geradoEm: new Date().toISOString(),
      series: series.map((one) => planSeries(one, people.find(({ own }) => own.includes(one))!.chave)),
      participantes,
      avisos,
    }
  })
}

async function checkFolder(folder: unknown): Promise<string> {
  // Relative and blank paths are refused as well, since `isAbsolute('')` is false.
  if (typeof folder !== 'string' || folder.includes('\0') || !isAbsolute(folder.trim())) {
    throw new Refusal('EINVAL', t('erro.dicombids.pasta_invalida'))
  }
  const pasta = normalize(folder.trim())
  // Whatever keeps `stat` from answering is refused under this one code; the sentence carries the
  // actual reason.
  const status = await stat(pasta).catch((error) => {
    throw new Refusal('ENOENT', t('erro.dicombids.abrir_pasta_falhou', { detalhe: fileReasonOf(error) }))
  })
  if (!status.isDirectory()) throw new Refusal('ENOTDIR', t('erro.dicombids.nao_e_pasta'))
  return pasta
}

interface Participant {
  /** As the files tell it; two hospitals may have given it to two people. */
  id: string
  /**
   * Made from `id` and a position among those who share it, or from the series' UID when the
   * person is unknown. Planned series point to their participant by it.
   */
  chave: string
  /** Null for a series of which nobody can tell whose it is. */
  person: Person | null
  /**
   * Never empty, which the reads of `own[0]!` rely on.
   */
  own: SourcedSeries[]
}

/** Whose each series is. Scanners differ in the letter case of one id; the first one stands for all. */
function peopleIn(series: SourcedSeries[]): Participant[] {
  const namesakes = new Map<string, SourcedSeries[]>()
  for (const one of series) {
    const id = chaveDoParticipante(one).toLowerCase()
    namesakes.set(id, [...(namesakes.get(id) ?? []), one])
  }
  const people = [...namesakes.values()].flatMap((all): Participant[] => {
    const id = chaveDoParticipante(all[0]!)
    // `who` runs parallel to `all`: equal entries mean the same person, null means undecided. With
    // [0, 1, 0, null], the first and third series form one participant, the second another, and
    // the fourth stands alone.
    const who = tellApart(all.map(personIn))
    const known = [...new Set(who)].filter((k) => k !== null)
    return [
      ...known.map((k, n) => {
        const own = all.filter((_, i) => who[i] === k)
        const person = oneOf(own.map((one) => personIn(one)!))
        return { id, chave: numberedId(id, n + 1), person, own }
      }),
      ...all
        .filter((_, i) => who[i] === null)
        .map((one) => {
          const key = `serie:${one.seriesInstanceUid}`
          return { id: key, chave: key, person: null, own: [one] }
        }),
    ]
  })
  // Grouping by id has moved namesakes together; this restores the order of the scan by each
  // participant's first series.
  return people.sort((one, other) => series.indexOf(one.own[0]!) - series.indexOf(other.own[0]!))
}

/** Whether only numbers tell whose several exams are, or nothing does. */
function areUntold(people: Participant[]): boolean {
  // Those without a name or number are pooled, as nothing separates them: two of them with one
  // exam each count as two exams. Those with a number are looked at one by one, so two numbers
  // with one exam each raise no warning.
  const nameless = people.filter(({ person }) => person && !person.words?.length)
  const numberless = nameless.filter(({ person }) => !person!.number).flatMap(({ own }) => own)
  return [numberless, ...nameless.map(({ own }) => own)].some(
    (own) => new Set(own.map(({ study }) => study.uid)).size > 1,
  )
}

function planParticipant(
  { id, chave, person, own }: Participant,
  study: string,
  avisos: string[],
): PlannedParticipant {
  let rotuloSugerido = ''
  // Without a study or a known person the label stays empty, and so does `origemDoRotulo` become
  // "ausente".
  if (study && person) {
    try {
      rotuloSugerido = normalizarRotulo(pseudonimoDe(study, id, '', person).pseudonimo).rotulo
    } catch (error) {
      // The same failure tends to repeat for each person, so an identical sentence is added once.
      const aviso = t('dicombids.aviso.pseudonimo_falhou', { detalhe: fileReasonOf(error) })
      if (!avisos.includes(aviso)) avisos.push(aviso)
    }
  }
  // The first series speaks for the participant, even where later ones have another exam or spell
  // the name differently.
  const { patient, study: exam } = own[0]!
  return {
    chave,
    rotuloSugerido,
    origemDoRotulo: rotuloSugerido ? 'pseudonimo' : 'ausente',
    nSeries: own.length,
    identificacao: {
      pacienteId: textOf(patient.id),
      pacienteNome: textOf(patient.name),
      nascimento: textOf(patient.birthDate),
      dataDoEstudo: textOf(exam.date),
      estudoUid: textOf(exam.uid),
    },
  }
}

/**
 * File and transfer syntax are those of the first instance, and empty strings when the series has
 * none.
 */
function planSeries(series: DicomSeries, participante: string): PlannedSeries {
  const { instances } = series
  return {
    seriesInstanceUid: series.seriesInstanceUid,
    seriesNumber: series.seriesNumber,
    seriesDescription: series.seriesDescription,
    modality: series.modality,
    nInstancias: instances.length,
    nSuportadas: instances.filter(({ supported }) => supported).length,
    arquivo: instances[0]?.filePath ?? '',
    transferSyntaxUid: instances[0]?.transferSyntaxUid ?? '',
    comprimida: compressionOf(series) !== '',
    pistas: pistasDa(series),
    participante,
  }
}
