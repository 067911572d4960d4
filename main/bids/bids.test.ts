/*
 * Tests how DICOM folders are planned, checked and written as BIDS datasets. Before each test a
 * new temporary folder and a fake host are set up, with a small R script as the reader, which
 * misbehaves when a series description contains certain words. Tests write sources with series,
 * describe the wish with row and request, and unwrap answers with dataOf, which throws on a
 * refusal. One test uses the real reader and real pixels. Several write to one destination again
 * and again to see what stays.
 */
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { beforeEach, describe, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { IpcResult } from '../../shared/result'
import { paths, useHost } from '../app'
import { readNifti } from '../imaging'
import { dicomFile, type Elements } from '../imaging/dicom/fixture'
import { pseudonimoDe } from '../privacy'
import { conferir, escrever, planejar } from '.'
import { montarNome } from './naming'
import { montarSidecar } from './sidecar'

/**
 * Paths alone: the sources appear with the first series, and the destination when something is
 * written or a test makes it.
 */
let folder: string
let pasta: string
let destino: string

/** Writes as a volume the names of its images; what the series is called says what else it does. */
const READER = `
source(Sys.getenv('TV_INPUT'), local = TRUE, encoding = 'UTF-8')
input <- .tv_input
files <- input$opcoes$arquivos
out <- function(name) file.path(input$saida_dir, name)
writeLines(basename(files), out('v.nii.gz'))
text <- paste(readLines(input$arquivo, warn = FALSE, skipNul = TRUE), collapse = '')
is <- function(word) grepl(word, text, useBytes = TRUE)
if (is('quebra')) { cat('[[TV:LOG]] {"level": "error", "text": "falta um corte"}\\n'); quit(status = 1) }
if (is('difusao')) writeLines('0 1000', out('v.bval'))
meta <- sprintf('"volumes":2,"nImagens":%d,"repetitionTime":2300,"manufacturer":"ACME","protocolName":"t1 p2",
  "seriesDescription":"T1 SOUZA, Ana","sliceTiming":[0,1]', length(files) - is('perde'))
writeLines(sprintf('{"kind":"nifti","reader":"teste","notes":"nota","files":{"principal":"v.nii.gz",
  "bval":"v.bval","bvec":"v.bvec"},"meta":{%s}}', meta), out('conversao.json'))
`

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'bids-'))
  pasta = join(folder, 'dicom')
  destino = join(folder, 'conjunto')
  const resources = join(folder, 'programa')
  // The program looks for its reader at this path below the resources, so the fake one has to lie
  // exactly here.
  put(join(resources, 'r-library/lib/leitores/converter-dicom.R'), READER)
  useHost(createFakeHost({ folders: { resources, app: resources } }))
})

function put(path: string, content: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

/**
 * The keys are DICOM tags in hexadecimal: the patient's name, number and date of birth.
 */
const PATIENT = { x00100010: 'Souza^Ana', x00100020: 'PAC-001', x00100030: '19800403' }

/** A series of images, each in a folder of its own; its UID is 1.2.3. followed by the number. */
function series(number: number, elements: Elements = {}, images = 2): void {
  // The number alone decides the UID and the folders, so a second call with the same number
  // overwrites the images of the first.
  const uid = `1.2.3.${number}`
  for (let i = 1; i <= images; i++) {
    // Series number, series UID, image number and the image's own UID.
    const own = { x00200011: String(number), x0020000e: uid, x00200013: String(i), x00080018: `${uid}.${i}` }
    // The given elements come last and win, so a test can change the person or even the UID. The
    // files share one name in different folders, which shows whether they are told apart by path.
    put(join(pasta, `a/b/c/d/${uid}/${i}/im.dcm`), dicomFile({ ...PATIENT, ...own, ...elements }))
  }
}

/**
 * A confirmed T1-weighted series unless the extra fields say otherwise; the first argument picks
 * the source, the second the label.
 */
const row = (number: number, sub: string, more = {}) => ({
  seriesInstanceUid: `1.2.3.${number}`,
  sub,
  datatipo: 'anat',
  sufixo: 'T1w',
  confirmada: true,
  ...more,
})
const request = (rows: object[], more = {}) => ({
  pasta,
  destino,
  nomeDoConjunto: 'Lobo',
  series: rows,
  ...more,
})

/**
 * Throws the refusal's own text, so a failing test shows why the program said no.
 */
function dataOf<T>(answer: IpcResult<T>): T {
  if (!answer.ok) throw new Error(answer.error)
  return answer.data
}

const read = (name: string) => readFileSync(join(destino, name), 'utf8')
/**
 * Base names without their folders, sorted by character code, which puts capitals first. Links are
 * listed too, since they are not folders.
 */
const files = () =>
  readdirSync(destino, { recursive: true, withFileTypes: true })
    .filter((entry) => !entry.isDirectory())
    .map(({ name }) => name)
    .sort()

// Entities come out in the order of BIDS, not in the order given, and an unknown one is dropped.
// An index keeps its zeros but takes digits only, and a label takes no hyphen. The last case lacks
// a subject as well, so the suffix is looked at first.
test.each<[object, string, string]>([
  [{ task: 'rest', run: '02', sub: '01', foo: 'x' }, 'bold', 'sub-01_task-rest_run-02_bold.nii.gz'],
  [{ sub: '01', run: '2a' }, 'bold', 'indice-invalido'],
  [{ sub: '01', task: 'a-b' }, 'bold', 'rotulo-invalido'],
  [{ ses: '1' }, 'bold', 'sem-sub'],
  [{}, '', 'sufixo-invalido'],
])('%j with %j is named %s', (entidades, sufixo, expected) => {
  const name = montarNome({ entidades: entidades as Record<string, string>, sufixo, extensao: '.nii.gz' })
  expect(name.ok ? name.data : name.code).toBe(expected)
})

describe('a plan', () => {
  test('tells people apart, and gives each a label that stays', async () => {
    // Echo and repetition time in milliseconds; 2.456 is expected back as 2.46.
    series(1, { x00180081: '2.456', x00180080: '2300' })
    // The same number in small letters is the same person, shown as it was first written.
    series(2, { x00100020: 'pac-001' })
    // A placeholder is no identity. Such series are kept apart by the UID of their study, and by
    // that of the series when there is no study.
    const nobody = { x00100010: 'Anonymous', x00100020: 'ANONYMOUS' }
    series(3, { ...nobody, x0020000d: '1.9.1' })
    series(4, { ...nobody, x0020000d: '1.9.2' })
    series(5, nobody)
    const { series: planned, participantes, avisos } = dataOf(await planejar(pasta, 'lobo'))
    expect(avisos.join()).toContain('exames sem nome de pessoa')
    expect(planned.map(({ participante }) => participante)).toEqual([
      'PAC-001',
      'PAC-001',
      '1.9.1',
      '1.9.2',
      'serie:1.2.3.5',
    ])
    expect(planned[0]!.pistas).toMatchObject({ echoTimeMs: 2.46, repetitionTimeMs: 2300 })
    const labels = participantes.map(({ rotuloSugerido }) => rotuloSugerido)
    // Five series make four people, because the first two share one.
    expect(new Set(labels).size).toBe(4)
    // Three fixed letters and eight characters, among which 0, 1, 2, A and Z don't occur. There is
    // no hyphen, which a BIDS label couldn't have.
    expect(labels[0]).toMatch(/^LMC[3-9B-Y]{8}$/)
    // Planning a second time gives the same labels, and a suggested label passes the check.
    const again = dataOf(await planejar(pasta, 'lobo'))
    expect(again.participantes).toEqual(participantes)
    expect((await conferir(request([row(1, labels[0]!)]))).ok).toBe(true)
  })

  test('tells apart two people who bear one number, also on another day', async () => {
    // Given before anybody knew whose it was.
    const before = pseudonimoDe('lobo', '001').pseudonimo
    const woman = { x00100010: 'Souza^Ana', x00100020: '001', x00100030: '19700105' }
    // Empties the sources before each plan, so a label that comes back was remembered outside that
    // folder.
    const planned = async (...people: Elements[]) => {
      rmSync(pasta, { recursive: true, force: true })
      for (const [i, person] of people.entries()) series(i + 1, person)
      const { participantes } = dataOf(await planejar(pasta, 'lobo'))
      return participantes.map(({ rotuloSugerido }) => rotuloSugerido)
    }
    // The first person with this number takes over the pseudonym it already had, without the
    // hyphen.
    const [ofWoman] = await planned(woman)
    expect(ofWoman).toBe(before.replace('-', ''))
    // The number is the same, so the name alone tells these two apart; below, the date of birth
    // does.
    const [ofMan] = await planned({ ...woman, x00100010: 'Prado^Rui' })
    expect(ofMan).not.toBe(ofWoman)
    const [ofYounger] = await planned({ ...woman, x00100030: '19930822' })
    // Capitals in a name make nobody new, and the woman's second series adds no fourth person. The
    // answer follows the order in which people appear.
    const all = [{ ...woman, x00100010: 'PRADO^RUI' }, { ...woman, x00100030: '19930822' }, woman]
    expect(await planned(...all, woman)).toEqual([ofMan, ofYounger, ofWoman])
    // Series 1 now belongs to the man, so the woman's label is refused for it.
    const given = request([row(1, ofWoman!)])
    expect(dataOf(await conferir(given)).erros.map(({ regra }) => regra)).toEqual(['rotulo-de-outra-pessoa'])
  })

  test('gives no label to a series of two people, or of one of two', async () => {
    series(1)
    // Lies in another folder but bears the UID of series 1, which thereby holds images of two
    // people.
    put(join(pasta, 'x.dcm'), dicomFile({ ...PATIENT, x00100010: 'Prado^Rui', x0020000e: '1.2.3.1' }))
    // Three names share the number 7. The short one fits both longer ones, so its series gets no
    // label, while those two get one each; the second is listed as "7 (2)".
    for (const [i, name] of ['AVC_S01', 'AVC', 'AVC_S02'].entries()) {
      series(i + 2, { x00100010: name, x00100020: '7' })
    }
    const { participantes, avisos } = dataOf(await planejar(pasta, 'lobo'))
    const label = expect.stringMatching(/^LMC/)
    expect(participantes).toMatchObject([
      { chave: '7', rotuloSugerido: label },
      { chave: 'serie:1.2.3.3', rotuloSugerido: '' },
      { chave: '7 (2)', rotuloSugerido: label },
      { chave: 'serie:1.2.3.1', rotuloSugerido: '' },
    ])
    expect(avisos.join()).toMatch(/pode ser de mais de uma das pessoas.*junta arquivos de mais de uma pessoa/)
  })

  // The third path is this test file: it exists, but isn't a folder.
  test.each([
    ['relative', 'EINVAL'],
    ['/nowhere/at/all', 'ENOENT'],
    [import.meta.filename, 'ENOTDIR'],
  ])('of %s is refused', async (path, code) => expect(await planejar(path)).toMatchObject({ code }))
})

describe('the check', () => {
  // The request is made by a function because the folders are not known until the setup before
  // each test has run. Errors and warnings are listed by rule, in the order in which they are
  // expected.
  test.each<[string, () => object, string[], string[]?]>([
    ['nothing wrong', () => request([row(1, '01'), row(2, '02')]), []],
    [
      'warnings only',
      () => request([row(1, '01', { sufixo: 'X' }), { ...row(2, '1'), confirmada: false }]),
      [],
      ['nao-confirmada', 'sufixo-fora-da-lista'],
    ],
    [
      'a destination among the sources',
      () => request([row(1, '01')], { destino: join(pasta, 'x') }),
      ['destino-dentro-da-origem'],
    ],
    [
      'sources below the destination',
      () => request([row(1, '01')], { destino: folder }),
      [],
      ['origem-no-destino'],
    ],
    ['one series twice', () => request([row(1, '01'), row(1, '01')]), ['serie-repetida']],
    [
      'one name for two series',
      () => request([row(1, '01'), row(2, '01')]),
      ['caminho-repetido'],
      ['rotulo-com-dados-diferentes'],
    ],
    [
      'people who differ in letter case',
      () => request([row(1, 'a'), row(2, 'A', { sufixo: 'T2w' })]),
      ['caminho-repetido'],
      ['rotulo-com-dados-diferentes'],
    ],
    [
      'one label for two names, and text in the images',
      () => request([row(1, '01'), row(3, '01', { sufixo: 'T2w' })]),
      ['rotulo-de-duas-pessoas'],
      ['texto-na-imagem'],
    ],
    ['a series of two people', () => request([row(4, '04')]), ['serie-de-duas-pessoas']],
    [
      'an accession number in a label',
      () => request([row(1, '01', { entidades: { acq: 'x7731402' } })]),
      ['identificador-do-paciente'],
    ],
    [
      'a run without its task',
      () => request([row(1, '01', { datatipo: 'func', sufixo: 'bold' })]),
      ['entidade-obrigatoria'],
    ],
    [
      'what is not there',
      () => request([row(9, '01'), row(1, '1', { datatipo: 'Anat' })]),
      ['serie-ausente', 'datatipo-invalido'],
    ],
    [
      'an odd entity',
      () => request([row(1, '01', { entidades: { ' foo ': 'x' } })]),
      ['entidade-desconhecida'],
    ],
    [
      'the id, the family name and the birth date',
      () => request([row(1, 'pac001', { ses: 'Souza', entidades: { acq: 'x19800403' } })]),
      Array(3).fill('identificador-do-paciente'),
    ],
    [
      'a name among the authors',
      () => request([row(1, '01')], { autores: ['Bia Souza', 'Souza, Ana'] }),
      ['identificador-do-paciente'],
    ],
  ])('%s', async (_, make, errors, warnings = []) => {
    series(1)
    // Name and birth date are those of series 1, but the number differs: sharing a label with it
    // is a warning. The accession number is looked for in labels of other series too, as the case
    // with series 1 shows.
    series(2, { x00100020: 'PAC-002', x00080050: '7731402' })
    // Another name under the number of series 1, so a shared label is an error here. The last
    // element says that text is burnt into the images.
    series(3, { x00100010: 'Prado^Rui', x00280301: 'YES' })
    series(4)
    // Puts an image of somebody else into series 4.
    put(join(pasta, 'x.dcm'), dicomFile({ ...PATIENT, x00100010: 'Prado^Rui', x0020000e: '1.2.3.4' }))
    const { erros, avisos, podeGravar } = dataOf(await conferir(make()))
    expect(erros.map(({ regra }) => regra)).toEqual(errors)
    expect(avisos.map(({ regra }) => regra)).toEqual(warnings)
    // Warnings alone don't prevent writing.
    expect(podeGravar).toBe(!errors.length)
  })

  // A request of the wrong form is refused as a whole, with no list of errors; 401 series are one
  // more than the message allows.
  test.each([
    [{ pasta: 'x' }, 'Informe o caminho completo da pasta DICOM.'],
    [{ nomeDoConjunto: 'a'.repeat(501) }, 'Dê um nome'],
    [{ series: [] }, 'nenhuma série'],
    [{ series: Array(401).fill({}) }, 'até 400 séries'],
  ])('refuses %j', async (change, error) => {
    // The change replaces the whole field, so an empty list of series really is empty.
    const answer = await conferir({ ...request([row(1, '01')]), ...change })
    expect(answer).toMatchObject({ code: 'entrada-invalida', error: expect.stringContaining(error) })
  })
})

test('a sidecar has seconds, and nothing that is not known', () => {
  // Values as a reader may give them: numbers as text, nulls, blanks, and one image type instead
  // of a list.
  const meta = {
    echoTime: '2.46',
    inversionTime: null,
    coilString: ' ',
    scannerModelName: 'Prisma',
    nonlinearGradientCorrection: 'yes',
    imageType: 'ORIGINAL',
    seriesNumber: 'x',
  }
  const series = { ...row(1, '01'), datatipo: 'func', entidades: { task: 'rest' } }
  // The exact comparison also proves what is absent: the inversion time, the blank coil and the
  // series number that is no number. 2.46 milliseconds become 0.00246 seconds, and the task name
  // comes from the entity.
  expect(montarSidecar(meta, series, () => false).sidecar).toEqual({
    ManufacturersModelName: 'Prisma',
    NonlinearGradientCorrection: false,
    EchoTime: 0.00246,
    ImageType: ['ORIGINAL'],
    TaskName: 'rest',
  })
})

describe('writing', () => {
  test('makes a dataset in which nobody is named', async () => {
    series(1)
    // The word makes the fake reader write b-values. It names a file of directions too, but never
    // writes one.
    for (const n of [2, 3]) series(n, { x0008103e: 'difusao' })
    const dwi = (n: number, sufixo: string) => row(n, '01', { datatipo: 'dwi', sufixo })
    const rows = [row(1, '01'), dwi(2, 'dwi'), dwi(3, 'sbref')]
    const { arquivos, pendencias } = dataOf(await escrever(request(rows, { autores: ['Bia Lima'] })))
    // Both diffusion series came with b-values, yet the reference image gets no such file. The
    // missing directions are reported at the end.
    expect(files()).toEqual([
      'README',
      'dataset_description.json',
      'participants.json',
      'participants.tsv',
      'sub-01_T1w.json',
      'sub-01_T1w.nii.gz',
      'sub-01_dwi.bval',
      'sub-01_dwi.json',
      'sub-01_dwi.nii.gz',
      'sub-01_sbref.json',
      'sub-01_sbref.nii.gz',
    ])
    // The fake volume is the list of the images it was made from: both images of the series have
    // arrived.
    expect(read('sub-01/anat/sub-01_T1w.nii.gz')).toBe('im.dcm\nim.dcm\n')
    // 2300 milliseconds are 2.3 seconds. The series description holds the patient's name and the
    // slice times are left out as well; both are reported as pending.
    const sidecar = { Manufacturer: 'ACME', RepetitionTime: 2.3, ProtocolName: 't1 p2' }
    expect(JSON.parse(read('sub-01/anat/sub-01_T1w.json'))).toEqual(sidecar)
    // One row for one person, though three series were written.
    expect(read('participants.tsv')).toBe('participant_id\nsub-01\n')
    expect(arquivos.map(({ papel }) => papel).join(' ')).toBe(
      'volume sidecar volume bval sidecar volume sidecar descritor participantes participantes leiame',
    )
    // The s flag lets the pattern run over the line breaks, so the three have to be reported in
    // this order.
    expect(pendencias.join('\n')).toMatch(/SeriesDescription.*SliceTiming.*sub-01_dwi\.bvec/s)
  })

  test('with the real reader, images keep their places and values, and lose their names', async () => {
    // The real reader is found below the working directory, so the tests have to be started from
    // the root of the project.
    useHost(createFakeHost({ folders: { resources: resolve('.'), app: folder } }))
    // Two columns and three rows of 12 bits in 16.
    const layout = { x00280002: 1, x00280010: 3, x00280011: 2, x00280100: 16, x00280101: 12, x00280102: 11 }
    // The slices are 1 mm thick but, by their positions, 3 mm apart. The spacing is 2 between rows
    // and 1.5 between columns, and the values are unsigned.
    const space = { x00180050: '1', x00200037: '1\\0\\0\\0\\1\\0', x00280030: '2\\1.5', x00280103: 0 }
    // File names and image numbers run 2, 0, 1 while the positions rise, so a reader that went by
    // number would mix up the slices.
    for (const [z, number] of [2, 0, 1].entries()) {
      // Six values for each slice: 0 to 5, then 100 to 105, then 200 to 205, which makes a swapped
      // slice or pixel show.
      const pixels = Uint16Array.from({ length: 6 }, (_, i) => 100 * z + i)
      const image = {
        x00080060: 'MR',
        x0008103e: 't1 de SOUZA',
        x00180080: '2300',
        x0020000e: '1.2.3.1',
        x00200013: String(number),
        x00200032: `-10\\-20\\${30 + 3 * z}`,
        x00280004: 'MONOCHROME2',
        x7fe00010: new Uint8Array(pixels.buffer),
      }
      put(join(pasta, `${number}.dcm`), dicomFile({ ...PATIENT, ...layout, ...space, ...image }))
    }
    dataOf(await escrever(request([row(1, '01')])))

    const volume = join(destino, 'sub-01/anat/sub-01_T1w.nii.gz')
    const { header, data } = dataOf(await readNifti(volume))
    expect(header.dims).toEqual([2, 3, 3, 1])
    // DICOM counts towards the left and the back, NIfTI towards the right and the front. The first
    // two axes therefore change sign, and -10 and -20 become 10 and 20. The slice step is the
    // distance of 3, not the thickness.
    expect(header.affine.slice(0, 3)).toEqual([
      [-1.5, 0, 0, 10],
      [0, -2, 0, 20],
      [0, 0, 3, 30],
    ])
    // The slices lie in the order of their positions.
    expect([...data]).toEqual([0, 100, 200].flatMap((first) => [0, 1, 2, 3, 4, 5].map((i) => first + i)))
    // This part of the header contains its free text fields; three letters in a row would mean
    // that a reader had left words in them.
    expect(gunzipSync(readFileSync(volume)).toString('latin1', 0, 344)).not.toMatch(/[a-z]{3}/i)
    const sidecar = { RepetitionTime: 2.3, ConversionSoftware: 'Trevalion Lumacrest' }
    // The description with the patient's name has left no trace, or the comparison would fail.
    expect(JSON.parse(read('sub-01/anat/sub-01_T1w.json'))).toEqual(sidecar)
  })

  test('adds people to a dataset that others have completed, also after it was interrupted', async () => {
    series(1)
    series(2, { x00100020: 'PAC-002' })
    dataOf(await escrever(request([row(1, '01')])))
    // Latin-1, as old spreadsheets write it.
    const table = Buffer.from('participant_id\tidade\tcidade\r\nsub-01\t40\tBelém', 'latin1')
    // The table has columns of its own, Windows line ends and no line end after the last row. The
    // steps below must cope with all three.
    writeFileSync(join(destino, 'participants.tsv'), table)
    writeFileSync(join(destino, 'README'), 'Escrito à mão')
    const described = { participant_id: { Description: 'x' }, idade: { Units: 'anos' } }
    writeFileSync(join(destino, 'participants.json'), JSON.stringify(described))
    const known = { Name: 'Antigo', Funding: ['FAP'], GeneratedBy: [{ Name: 'outro' }] }
    writeFileSync(join(destino, 'dataset_description.json'), JSON.stringify(known))

    dataOf(await escrever(request([row(2, '02')])))
    // Compared as bytes: the old rows are untouched, the missing line end is added in their style,
    // and unknown columns get n/a.
    const rows = Buffer.concat([table, Buffer.from('\r\nsub-02\tn/a\tn/a\r\n')])
    expect(readFileSync(join(destino, 'participants.tsv'))).toEqual(rows)
    expect(read('README')).toBe('Escrito à mão')

    // What a killed writing leaves behind makes no difference.
    put(join(destino, 'sub-02/anat/sub-02_T1w.nii.gz.part'), 'meio')
    // The volume is there, so without leave to overwrite the answer is a refusal, whatever the
    // leftover says.
    expect(await escrever(request([row(2, '02')]))).toMatchObject({ code: 'EEXIST' })
    dataOf(await escrever(request([row(2, '02')], { sobrescrever: true })))
    // Writing the same person again adds no second row.
    expect(readFileSync(join(destino, 'participants.tsv'))).toEqual(rows)
    expect(JSON.parse(read('participants.json'))).toEqual(described)
    // The name comes from the latest request, fields that others added stay, and this program
    // stands before the one that was listed.
    expect(JSON.parse(read('dataset_description.json'))).toMatchObject({
      Name: 'Lobo',
      Funding: ['FAP'],
      GeneratedBy: [{ Name: 'Trevalion Lumacrest' }, { Name: 'outro' }],
    })
    expect(read('README')).toContain('# Lobo')
    // Overwriting replaces the README, but the one written by hand is kept under sourcedata.
    const [kept] = readdirSync(join(destino, 'sourcedata'))
    expect(read(`sourcedata/${kept}`)).toBe('Escrito à mão')
    // The leftover of the interrupted writing is gone as well.
    expect(files().filter((name) => name.endsWith('.part'))).toEqual([])
  })

  test('gives nobody the row of somebody else', async () => {
    series(1)
    series(2, { x00100010: 'Prado^Rui', x00100020: 'PAC-002' })
    dataOf(await escrever(request([row(1, '01')])))
    // Asks with another suffix, so that no file is in the way and just the rules about people can
    // answer.
    const rulesFor = async (number: number, more = {}) => {
      const { erros, avisos } = dataOf(await conferir(request([row(number, '01', { sufixo: 'T2w' })], more)))
      return [...erros, ...avisos].map(({ regra }) => regra)
    }
    // The person who already has the row may add to it; anybody else may not.
    expect(await rulesFor(1)).toEqual([])
    expect(await rulesFor(2)).toEqual(['rotulo-de-outra-pessoa'])
    // What is remembered about people contains neither their names nor their numbers as plain
    // text.
    expect(readFileSync(join(paths.userDataDir(), 'dataset-people.json'), 'utf8')).not.toMatch(
      /souza|prado|pac-00/i,
    )
    // With the folder gone and the table empty, the label is free, and the next person to be
    // written under it becomes its owner.
    rmSync(join(destino, 'sub-01'), { recursive: true })
    writeFileSync(join(destino, 'participants.tsv'), '')
    expect(await rulesFor(2)).toEqual([])
    dataOf(await escrever(request([row(2, '01')])))
    expect(await rulesFor(2)).toEqual([])
    const elsewhere = join(folder, 'copiado')
    cpSync(destino, elsewhere, { recursive: true })
    // At another path nothing is remembered about who has the label, so the check can merely warn
    // or refuse because the participant exists.
    expect(await rulesFor(2, { destino: elsewhere })).toEqual(['participante-ja-existe'])
  })

  test('leaves no gradients of an earlier volume, and those that people added', async () => {
    series(1)
    // Three images instead of two, since the fake volume lists its images: with two, both series
    // would give the same volume.
    series(2, {}, 3)
    // Writes either series under the same name, and answers with what is still pending.
    const write = async (number: number) => {
      const dwi = row(number, '01', { datatipo: 'dwi', sufixo: 'dwi' })
      return dataOf(await escrever(request([dwi], { sobrescrever: true }))).pendencias.join()
    }
    expect(await write(1)).toContain('sub-01_dwi.bvec')
    // Added by hand, as the reader gave no gradients for these series.
    put(join(destino, 'sub-01/dwi/sub-01_dwi.bval'), '0 1000')
    put(join(destino, 'sub-01/dwi/sub-01_dwi.bvec'), '0 1')
    // The same volume again: the added files stay and nothing is missing any more.
    expect(await write(1)).not.toContain('sub-01_dwi.bvec')
    expect(read('sub-01/dwi/sub-01_dwi.bval')).toBe('0 1000')
    // Another volume under that name: the gradients belonged to the earlier one, so they go and
    // are reported as missing again.
    expect(await write(2)).toContain('sub-01_dwi.bvec')
    expect(files().filter((name) => /bv/.test(name))).toEqual([])
  })

  test('says what BIDS still misses', async () => {
    series(1)
    // A phase difference needs two echo times, which the reader doesn't give, and the reader says
    // 2 volumes for whatever it converts.
    const rows = [row(1, '01', { datatipo: 'fmap', sufixo: 'phasediff' })]
    const { pendencias } = dataOf(await escrever(request(rows)))
    const said = pendencias.join('\n')
    expect(said).toMatch(
      /sub-01_phasediff\.json".*EchoTime1, EchoTime2.*sub-01_phasediff\.nii\.gz" tem 2 volumes/s,
    )
  })

  // Each case spoils one thing, before or during the conversion, and names the code it must lead
  // to. The link points to nothing, so a test that follows links would take the table for absent.
  test.each<[string, string, () => void]>([
    ['EPARTICIPANTS', 'another table', () => put(join(destino, 'participants.tsv'), 'id\n1\n')],
    [
      'EPARTICIPANTS',
      'a table that is elsewhere',
      () => symlinkSync('nowhere', join(destino, 'participants.tsv')),
    ],
    ['EEXIST', 'a volume', () => put(join(destino, 'sub-a/anat/sub-a_T1w.nii.gz'), 'x')],
    ['EEXIST', 'somebody of almost that name', () => mkdirSync(join(destino, 'sub-A'))],
    ['CONFERENCIA_REPROVOU', 'an error of the check', () => series(1, { x00100020: 'aaaa-a' })],
    ['CONVERSAO_FALHOU', 'a missing slice', () => series(1, { x0008103e: 'quebra' })],
    ['CONVERSAO_FALHOU', 'images left out', () => series(1, { x0008103e: 'perde' })],
  ])('%s: %s', async (code, _, prepare) => {
    // Comes before the spoiling step, which may write series 1 again with other elements.
    series(1)
    // Needed by the cases that make a link or a folder directly, as these don't create the folders
    // above them.
    mkdirSync(destino)
    prepare()
    // Taken after the spoiling step, so the comparison at the end shows that the refused writing
    // left no file behind and removed none.
    const before = files()
    // This label is the patient's number without its hyphen, which the check must recognise.
    const sub = code === 'CONFERENCIA_REPROVOU' ? 'aaaaa' : 'a'
    expect(await escrever(request([row(1, sub)]))).toMatchObject({ code })
    expect(files()).toEqual(before)
  })
})
