import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createFakeHost, type FakeHost } from '../../host/fake'
import { paths, useHost } from '../app'
import {
  createProject,
  gravarArquivo,
  importProject,
  listFiles,
  listProjects,
  parseBidsEntities,
  readProjects,
  readTable,
  readText,
  removeProject,
  scanBids,
  statFile,
} from '.'

let folder: string
let host: FakeHost

/** As if it lay on a network share whose server is gone. */
const silent = vi.hoisted(() => ({ folder: null as string | null }))
vi.mock('../app/shares', async (original) => ({
  ...(await original<object>()),
  requireAnswers: async (path: unknown) => {
    if (path === silent.folder) throw new Error('no answer')
  },
}))

function write(name: string, content: string | Uint8Array = 'x'): string {
  const path = join(folder, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

/** As archives made under Windows leave them. */
function writeLatin1(name: string): void {
  writeFileSync(Buffer.concat([Buffer.from(`${folder}/`), Buffer.from(name, 'latin1')]), 'x')
}

function dataOf<T>(result: { ok: true; data: T } | { ok: false; error: string }): T {
  if (!result.ok) throw new Error(result.error)
  return result.data
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'workspace-'))
  host = createFakeHost()
  useHost(host)
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

describe('what a file is', () => {
  test.each([
    [
      'sub-01_T1w.nii.gz',
      { ext: 'nii.gz', kind: 'nifti', bids: { sub: '01', suffix: 'T1w', modality: 'anat' } },
    ],
    ['brain.hdr.gz', { ext: 'hdr.gz', kind: 'nifti' }],
    ['sub-01_physio.tsv.gz', { ext: 'tsv.gz', kind: 'archive' }],
    ['.nii.gz', { ext: 'gz', kind: 'nifti' }],
    ['notas.R', { ext: 'r', kind: 'text', bids: null }],
    ['.bashrc', { ext: '', kind: 'unknown' }],
    ['DICOM_serie1/README', { ext: '', kind: 'text' }],
    ['CITATION.cff', { kind: 'text' }],
    ['lh.thickness', { kind: 'surface', needsConversion: true }],
    ['c,rfDC', { kind: 'meg', needsConversion: true }],
    ['DICOM_serie1/IM0001', { ext: '', kind: 'dicom' }],
    ['brain.mgz', { kind: 'nifti', needsConversion: true }],
  ])('%s', async (name, expected) => {
    expect(dataOf(await statFile(write(name)))).toMatchObject(expected)
  })

  test('DICOM is told by its content, folders of CTF recordings by their name', async () => {
    const dicom = Buffer.alloc(140)
    dicom.write('DICM', 128)
    expect(dataOf(await statFile(write('series1/a', dicom))).kind).toBe('dicom')
    expect(dataOf(await statFile(write('series1/b', dicom.subarray(0, 131)))).kind).toBe('unknown')
    write('run1.ds/run1.meg4', '12345')
    expect(dataOf(await statFile(join(folder, 'run1.ds')))).toMatchObject({ ext: 'ds', kind: 'meg', size: 5 })
  })
})

test.each([
  ['derivatives/func/sub-01/anat/sub-01_T1w.nii.gz', { sub: '01', suffix: 'T1w', modality: 'anat' }],
  ['sub-01_run-1_run-2_bold', { sub: '01', run: '2', suffix: 'bold', modality: 'func' }],
  ['C:\\dados\\sub-01_desc-brain_mask.nii.gz', { sub: '01', suffix: 'mask' }],
  ['sub-01_acq-1.5T_T1w.nii.gz', { sub: '01', acq: '1' }],
  ['participants.tsv', null],
  ['anat', null],
])('entities of %s', (path, expected) => {
  expect(parseBidsEntities(path)).toEqual(expected)
})

describe('projects', () => {
  test('the list tells what each folder has become, and refuses when it can not be read', async () => {
    dataOf(await createProject({ name: 'a', rootPath: folder }))
    expect(await readProjects()).toMatchObject([{ isBids: false }])
    write('dataset_description.json', '{}')
    expect(await readProjects()).toMatchObject([{ isBids: true }])
    silent.folder = folder
    expect(await readProjects()).toMatchObject([{ isBids: false }])
    silent.folder = null

    const userData = paths.userDataDir()
    const stored = readFileSync(paths.projectsFile())
    rmSync(paths.projectsFile())
    mkdirSync(paths.projectsFile()) // reading a folder fails, also for root
    useHost(createFakeHost({ folders: { userData } }))
    await expect(readProjects()).rejects.toMatchObject({ code: 'EREAD' })
    rmSync(paths.projectsFile(), { recursive: true })
    writeFileSync(paths.projectsFile(), stored)
    expect(await readProjects()).toMatchObject([{ name: 'a' }])
  })

  test('are made once a folder, imported, listed and removed; their folder stays', async () => {
    write('dataset_description.json', '{}')
    const project = dataOf(await createProject({ name: ' Estudo ', rootPath: `${folder}/./` }))
    expect(project).toMatchObject({ name: 'Estudo', rootPath: folder, isBids: true, datasetId: null })
    expect(dataOf(await createProject({ name: 'Outro', rootPath: folder }))).toEqual(project)

    host.answer.open = () => [join(folder, 'novo')]
    expect(await importProject()).toMatchObject({ ok: false, code: 'ENOENT' })
    mkdirSync(join(folder, 'novo'))
    expect(dataOf(await importProject())?.name).toBe('novo')
    host.answer.open = () => []
    expect(await importProject()).toEqual({ ok: true, data: null })

    expect(await removeProject(project.id)).toEqual({ ok: true, data: null })
    expect(listProjects().map(({ name }) => name)).toEqual(['novo'])
    expect(existsSync(join(folder, 'dataset_description.json'))).toBe(true)
  })

  test('one that can not be saved is not made', async () => {
    // A file in the place of the folder that holds the store.
    useHost(createFakeHost({ folders: { userData: write('ocupado') } }))
    expect(await createProject({ name: 'a', rootPath: folder })).toMatchObject({ ok: false, code: 'EIO' })
    expect(listProjects()).toEqual([])
  })

  test('one whose removal can not be saved stays in the list', async () => {
    const project = dataOf(await createProject({ name: 'a', rootPath: folder }))
    mkdirSync(`${paths.projectsFile()}.tmp`) // the new list can't be written
    expect(await removeProject(project.id)).toMatchObject({ ok: false, code: 'EIO' })
    expect(listProjects()).toEqual([project])
  })

  test('show their own files only, folders first, numbers in order', async () => {
    const outside = mkdtempSync(join(tmpdir(), 'outside-'))
    const root = join(folder, 'root')
    for (const name of ['sub-10/a', 'sub-2/a', 'Ábaco.txt', 'abc.txt', 'Thumbs.db', '.oculto'])
      write(`root/${name}`)
    symlinkSync(outside, join(root, 'fora'))
    symlinkSync(join(root, 'nada'), join(root, 'partido'))
    symlinkSync(join(root, 'abc.txt'), join(root, 'atalho.txt'))
    const { id } = dataOf(await createProject({ name: 'p', rootPath: root }))

    const names = dataOf(await listFiles(id)).map((entry) => entry.name)
    expect(names).toEqual(['sub-2', 'sub-10', '.oculto', 'Ábaco.txt', 'abc.txt', 'atalho.txt'])
    for (const path of ['../', 'fora', outside]) {
      expect(await listFiles(id, path)).toMatchObject({ ok: false, code: 'EOUTSIDE' })
    }
    rmSync(outside, { recursive: true })
  })

  test('keep the blanks of their names', async () => {
    write('Paciente 12 /sessão 1 /a.nii')
    const { id } = dataOf(await createProject({ name: 'p', rootPath: join(folder, 'Paciente 12 ') }))
    expect(dataOf(await listFiles(id, 'sessão 1 '))).toHaveLength(1)
  })
})

test.each<[string, () => void]>([
  ['a file with a name in another encoding', () => writeLatin1('sub-1/anat/cópia.nii')],
  ['a participant who is a link to elsewhere', () => symlinkSync('sub-1', join(folder, 'sub-2'))],
  ['a scan that was never fetched', () => symlinkSync('nada', join(folder, 'sub-1/anat/sub-1_T2w.nii'))],
])('a BIDS folder is known only in part with %s', async (_name, add) => {
  write('sub-1/anat/sub-1_T1w.nii')
  expect(dataOf(await scanBids(folder)).truncated).toBeUndefined()
  add()
  expect(dataOf(await scanBids(folder))).toMatchObject({ fileCount: 1, truncated: true })
})

test('a BIDS folder is scanned up to the limits that are given', async () => {
  write('sub-1/anat/sub-1_T1w.nii')
  write('sub-1/anat/sub-1_T2w.nii')
  write('participants.tsv', 'participant_id\nsub-1\nsub-2\n')
  const { cut, fileCount, participantsTsv } = dataOf(await scanBids(folder, { files: 2, participants: 1 }))
  expect([cut, fileCount, participantsTsv]).toMatchObject([true, 2, { rows: [['sub-1']], totalRows: 2 }])
})

test('a BIDS folder is scanned by participant and session', async () => {
  const names = [
    'dataset_description.json',
    'README',
    'sub-2/ses-pre/func/sub-2_ses-pre_run-10_bold.nii',
    'sub-2/ses-pre/func/sub-2_ses-pre_run-2_bold.nii',
    'sub-2/sub-2_sessions.tsv',
    'sub-10/ANAT/sub-10_T1w.nii',
    'sub-x_y/a',
    'derivatives/sub-1/b',
  ]
  for (const name of names) write(name)
  const description = '{"Name":" Memória ","BIDSVersion":1.8,"Authors":["Ana"," "]}'
  write('dataset_description.json', Buffer.from(description, 'latin1'))
  write('participants.tsv', Buffer.from([0, 1]))
  write('participants.csv', 'participant_id,idade\nsub-2,30\n')

  const { subjects, ...rest } = dataOf(await scanBids(folder))
  expect(rest).toEqual({
    rootPath: folder,
    name: 'Memória',
    bidsVersion: '1.8',
    authors: ['Ana'],
    participantsTsv: { columns: ['participant_id', 'idade'], rows: [['sub-2', 30]], totalRows: 1 },
    modalities: ['anat', 'func'],
    fileCount: 8,
  })
  const outline = subjects.map(({ id, sessions }) => [
    id,
    sessions.map((s) => [s.id, s.files.map((f) => f.name)]),
  ])
  expect(outline).toEqual([
    [
      'sub-2',
      [
        ['ses-pre', ['sub-2_ses-pre_run-2_bold.nii', 'sub-2_ses-pre_run-10_bold.nii']],
        [null, ['sub-2_sessions.tsv']],
      ],
    ],
    ['sub-10', [[null, ['sub-10_T1w.nii']]]],
  ])
  expect(await scanBids(join(folder, 'derivatives/sub-1'))).toMatchObject({ ok: false, code: 'ENOTBIDS' })
})

test.skipIf(process.platform === 'win32')(
  'nobody waits for a named pipe among the files of a dataset',
  async () => {
    write('sub-1/anat/sub-1_T1w.nii')
    execFileSync('mkfifo', ['dataset_description.json', 'participants.tsv'], { cwd: folder })
    expect(dataOf(await scanBids(folder))).toMatchObject({ fileCount: 1 })
  },
)

describe('tables', () => {
  test.each<[string, string | Uint8Array, object]>([
    [
      'types, names and missing values',
      '\uFEFFid,,idade (anos),código,longo\r\n\r\na,1,-3e2,007,1234567890123456789\r\nb,n/a,2.5,8,2,extra\r\nc\r\n',
      {
        columns: ['id', 'coluna_2', 'idade (anos)', 'código', 'longo'],
        rows: [
          ['a', 1, -300, '007', '1234567890123456789'],
          ['b', null, 2.5, '8', '2'],
          ['c', null, null, null, null],
        ],
        totalRows: 3,
      },
    ],
    [
      'quotes, line breaks in cells, and a semicolon behind a quoted comma',
      '"a,b";c;d\n"x ""y""\nz";1,5;5"\n',
      { columns: ['a,b', 'c', 'd'], rows: [['x "y"\nz', 1.5, '5"']], totalRows: 1 },
    ],
    [
      'Windows-1252',
      Buffer.from('região\tn\nSão José\t1\n', 'latin1'),
      { columns: ['região', 'n'], rows: [['São José', 1]], totalRows: 1 },
    ],
  ])('%s', async (_name, content, expected) => {
    expect(dataOf(await readTable(write('t.csv', content)))).toEqual(expected)
  })

  test('rows beyond the limit are counted only', async () => {
    const path = write('t.tsv', `n\n${Array.from({ length: 3000 }, (_, i) => (i < 10 ? i : 'x')).join('\n')}`)
    const table = dataOf(await readTable(path, 10))
    expect(table.rows).toHaveLength(10)
    expect(table.rows[9]).toEqual([9])
    expect(table.totalRows).toBe(3000)
  })

  test.each([
    ['EBINARY', Buffer.from('a\0b')],
    ['EEMPTY', ' \n\n'],
    ['EHEADER', '""'],
  ])('%s', async (code, content) => {
    expect(await readTable(write('t.csv', content))).toMatchObject({ ok: false, code })
  })

  test('agree with an independent reader', async () => {
    const path = write('pandas.csv', '')
    const script =
      "import pandas as p,sys;d=p.DataFrame({'nome':['a \"b\"','c\\nd','é;,'],'x':[1.5,None,-2e-7],'n':[1,2,3]});d.to_csv(sys.argv[1],index=False)"
    execFileSync('/usr/bin/python3', ['-c', script, path])
    expect(dataOf(await readTable(path)).rows).toEqual([
      ['a "b"', 1.5, 1],
      ['c\nd', null, 2],
      ['é;,', -2e-7, 3],
    ])
  })
})

test('a long text is cut between characters', async () => {
  const path = write('t.txt', `${'a'.repeat(1023)}é${'b'.repeat(2000)}`)
  expect(dataOf(await readText(path, 10))).toBe(`${'a'.repeat(1023)}\n\n… (arquivo truncado)`)
  expect(dataOf(await readText(write('l.txt', Buffer.from('ação', 'latin1'))))).toBe('ação')
  const utf16 = Buffer.from('\uFEFFação 🧠\n'.repeat(200), 'utf16le')
  expect(dataOf(await readText(write('w.txt', utf16), 1024))).toMatch(/^ação 🧠\n[^\uFFFD]+$/)
})

describe('saving', () => {
  test('writes exactly what was given, over an existing file', async () => {
    const path = write('a.bin', 'antigo')
    const view = new Uint16Array([1, 2, 3]).subarray(1, 2)
    expect(await gravarArquivo(path, view)).toEqual({ ok: true, data: { path, bytes: 2 } })
    expect([...readFileSync(path)]).toEqual([2, 0])
  })

  test('a file keeps its mode, a link stays one, and the files beside them are left alone', async () => {
    const neighbour = write('a.txt.part', 'da pessoa')
    const path = write('a.txt', 'antigo')
    chmodSync(path, 0o600)
    const link = join(folder, 'atalho.txt')
    symlinkSync('a.txt', link)
    expect(await gravarArquivo(link, 'novo')).toEqual({ ok: true, data: { path: link, bytes: 4 } })
    expect([path, neighbour].map((name) => readFileSync(name, 'utf8'))).toEqual(['novo', 'da pessoa'])
    expect(statSync(path).mode & 0o777).toBe(0o600)
    expect(readdirSync(folder).toSorted()).toEqual(['a.txt', 'a.txt.part', 'atalho.txt'])
    expect(lstatSync(link).isSymbolicLink()).toBe(true)
  })

  test('refuses what it must', async () => {
    const resources = host.folder('resources')
    mkdirSync(resources, { recursive: true })
    symlinkSync(resources, join(folder, 'atalho'))
    execFileSync('mkfifo', [join(folder, 'cano')])
    const cases: [unknown, unknown, string][] = [
      ['relativo.txt', 'x', 'invalid-path'],
      [join(folder, 'a'), { a: 1 }, 'invalid-content'],
      [join(folder, 'nao/existe/a'), 'x', 'no-dir'],
      [join(folder, 'atalho/a'), 'x', 'forbidden'],
      [join(folder, 'cano'), 'x', 'write-failed'],
    ]
    for (const [path, content, code] of cases) {
      expect(await gravarArquivo(path, content)).toMatchObject({ ok: false, code })
    }
    expect(lstatSync(join(folder, 'cano')).isFIFO()).toBe(true)
  })
})
