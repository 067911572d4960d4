import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import type { Content, MadeUpDataset } from '.'

/** Datasets that nobody has made, enough of them to fill the screens, with all that real ones are known to do. */
export function madeUpDatasets(): MadeUpDataset[] {
  // The constants stand further down, which works because this runs only when called, after the
  // module has been evaluated.
  return [ADULTS, EEG, LONG_TITLE, NAMELESS, MANY_FILES, HOSTILE, LARGE, UNPUBLISHED, ...FILLERS]
}

function example(path: string): Content {
  // The path is relative to the working directory, so the process has to be started from the
  // project's root.
  return readFileSync(`examples/${path}`)
}

function json(value: unknown): Content {
  // Indented and closed with a newline, like a file written by hand.
  return Buffer.from(`${JSON.stringify(value, null, 2)}\n`)
}

/**
 * Maps each file's path below `examples/bids` to its content. Keys always have forward slashes,
 * also on Windows, because the filter on '/func/' and the other datasets' paths are written that
 * way.
 */
const bids: Record<string, Content> = Object.fromEntries(
  readdirSync('examples/bids', { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative('examples/bids', join(parentPath, name)))
    .map((path) => [path.replaceAll('\\', '/'), example(`bids/${path}`)]),
)

/**
 * Two versions that differ: 1.0.0 leaves out everything under a `func` folder, and 1.1.0 has all
 * files plus a list of changes. Of the references, one is a link and the other plain text, so both
 * forms get shown. The DOI has the prefix `doi:`, which the one of `LONG_TITLE` lacks.
 */
const ADULTS: MadeUpDataset = {
  id: 'ds900001',
  downloads: 812,
  description: {
    Name: 'Structural MRI, resting-state fMRI and EEG of four adults',
    Authors: ['Helena Duarte', 'Tomás Iriarte', 'Ines Falk'],
    DatasetDOI: 'doi:10.5072/openneuro.ds900001.v1.1.0',
    License: 'CC0',
    Acknowledgements: 'We thank everybody who lay still for us.',
    Funding: ['Made-up Research Council, grant 0000'],
    ReferencesAndLinks: ['https://example.org/a-paper', 'Duarte H. et al. (2024). A paper without a link.'],
  },
  summary: { modalities: ['MRI', 'EEG'], subjects: ['01', '02', '03', '04'], tasks: ['repouso'] },
  versions: [
    {
      tag: '1.0.0',
      created: '2024-03-05T12:00:00.000Z',
      readme: '# Four adults\n\nThe first version lacks the functional series.',
      files: Object.fromEntries(Object.entries(bids).filter(([path]) => !path.includes('/func/'))),
    },
    {
      tag: '1.1.0',
      created: '2024-09-21T08:30:00.000Z',
      readme:
        '# Four adults\n\nOne **T1-weighted** volume each, and a resting-state series: fMRI of two, EEG of the others.\n\n' +
        '| file | holds |\n|---|---|\n| `participants.tsv` | age and sex |\n\n' +
        'More about the format: [BIDS](https://bids.neuroimaging.io).',
      files: { ...bids, CHANGES: Buffer.from('1.1.0 2024-09-21\n  - Adds the functional series.\n') },
    },
  ],
}

/**
 * Has sessions, with a name instead of a number, so its paths are one folder deeper than those
 * without.
 */
const EEG: MadeUpDataset = {
  id: 'ds900002',
  downloads: 240,
  description: { Name: 'Ten minutes of resting EEG', Authors: ['Ines Falk'], License: 'CC0' },
  summary: { modalities: ['EEG'], subjects: ['01'], sessions: ['morning'], tasks: ['rest'] },
  versions: [
    {
      tag: '1.0.0',
      created: '2023-11-02T10:00:00.000Z',
      readme: 'One recording, eyes closed.',
      files: {
        'dataset_description.json': json({ Name: 'Ten minutes of resting EEG', BIDSVersion: '1.8.0' }),
        'sub-01/ses-morning/eeg/sub-01_ses-morning_task-rest_eeg.edf': example('repouso.edf'),
        'sub-01/ses-morning/eeg/sub-01_ses-morning_task-rest_events.tsv': example('repouso_events.tsv'),
      },
    },
  ],
}

/**
 * Strains the layout with 42 authors, 318 participants and a title that ends in a long word joined
 * by underscores, which offers no space to break at. It also names no licence.
 */
const LONG_TITLE: MadeUpDataset = {
  id: 'ds900003',
  downloads: 5210,
  description: {
    Name:
      'A longitudinal multi-site study of structural, functional and diffusion magnetic resonance imaging, ' +
      'simultaneous electroencephalography and behaviour in older adults with and without subjective memory ' +
      'complaints, before and after twelve months of supervised aerobic exercise (second release, with ' +
      'corrected_event_files_and_physiological_recordings_of_all_participants)',
    Authors: Array.from({ length: 42 }, (_, i) => `Maria-Antónia Wolkenstein-Etxeberria ${i + 1}`),
    DatasetDOI: '10.5072/openneuro.ds900003.v2.0.0',
  },
  summary: {
    modalities: ['MRI', 'EEG', 'MEG'],
    subjects: Array.from({ length: 318 }, (_, i) => String(i + 1).padStart(3, '0')),
    sessions: ['baseline', 'month06', 'month12'],
    tasks: ['rest', 'nback', 'stroop', 'memory encoding', 'memory retrieval', 'finger tapping'],
  },
  versions: [
    { tag: '2.0.0', created: '2025-01-15T00:00:00.000Z', files: { README: Buffer.from('See the paper.') } },
  ],
}

/**
 * Description and summary are null and downloads are absent, so a screen has only the id and the
 * version to go by.
 */
const NAMELESS: MadeUpDataset = {
  id: 'ds900004',
  description: null,
  summary: null,
  versions: [{ tag: '0.1', created: '2019-06-01T00:00:00.000Z', files: { README: Buffer.from('') } }],
}

/**
 * The numbers stand for sizes in bytes, so no content is kept for 5000 files. Together they come
 * to 5000 × 50,000 bytes, or 250 MB. The names are padded to four digits, which keeps them in
 * order when sorted as text.
 */
const MANY_FILES: MadeUpDataset = {
  id: 'ds900005',
  downloads: 31,
  description: { Name: 'Thousands of small files in one folder', Authors: ['Tomás Iriarte'], License: 'CC0' },
  summary: { modalities: ['MRI'], subjects: ['01'] },
  versions: [
    {
      tag: '1.0.0',
      created: '2022-02-02T00:00:00.000Z',
      files: Object.fromEntries(
        Array.from({ length: 5000 }, (_, i) => [
          `stimuli/picture-${String(i + 1).padStart(4, '0')}.png`,
          50_000,
        ]),
      ),
    },
  ],
}

/**
 * Puts markup and script addresses into the title, the authors, the links and the README. Most of
 * the scripts would change the document's title if they ran, which leaves a trace that can be
 * checked. Blank lines between the README's parts keep them separate blocks.
 */
const HOSTILE: MadeUpDataset = {
  id: 'ds900006',
  downloads: 6,
  description: {
    Name: '<img src=x onerror="document.title=1"> Markup where none belongs',
    Authors: ['<b>Nobody</b>'],
    ReferencesAndLinks: [
      'javascript:document.title=1',
      'https://example.org/"><script>document.title=1</script>',
    ],
  },
  summary: { modalities: ['PET'], subjects: ['01'] },
  versions: [
    {
      tag: '1.0.0',
      created: '2021-01-01T00:00:00.000Z',
      readme: [
        '# A README that tries things',
        '<script>document.title = "ran"</script>',
        '<form action="https://example.org/steal"><input name="password"><button>Sign in</button></form>',
        '<iframe src="https://example.org"></iframe> <img src="https://example.org/pixel.png" onerror="alert(1)">',
        '![A remote picture](https://example.org/pixel.png)',
        '[script](javascript:alert(1)) [file](file:///etc/passwd) [data](data:text/html,hello)',
        '[inside](sub-01) [nowhere](#heading) [a web page](https://example.org/page)',
        '<a href="https://example.org/odd" target="_self" style="position:fixed;inset:0">everywhere</a>',
        '<style>body { display: none }</style>',
      ].join('\n\n'),
      files: { 'sub-01/pet/sub-01_pet.nii.gz': example('cabeca-t1.nii.gz') },
    },
  ],
}

/**
 * A size in place of content again: a real buffer would take a gigabyte of memory. At the
 * 20,000,000 bytes per second set in `standAlone`, it takes about 50 seconds, long enough to watch
 * or interrupt.
 */
const LARGE: MadeUpDataset = {
  id: 'ds900007',
  downloads: 77,
  description: { Name: 'One file of a gigabyte', Authors: ['Helena Duarte'], License: 'CC0' },
  summary: { modalities: ['iEEG'], subjects: ['01'] },
  versions: [
    {
      tag: '1.0.0',
      created: '2020-05-05T00:00:00.000Z',
      files: { 'sub-01/ieeg/sub-01_ieeg.bin': 1_000_000_000 },
    },
  ],
}

/**
 * The list of versions is empty, so there is no latest one to take files or a README from. The
 * summary is left out altogether, where `NAMELESS` has null.
 */
const UNPUBLISHED: MadeUpDataset = {
  id: 'ds900008',
  description: { Name: 'A dataset without a version' },
  versions: [],
}

/** So that a search has further pages. */
const FILLERS: MadeUpDataset[] = [
  'Working memory',
  'Reading',
  'Motor learning',
  'Sleep',
  'Pain',
  'Music',
].flatMap((topic, group) =>
  ['MRI', 'EEG', 'MEG', 'iEEG', 'PET', 'NIRS', 'MRI', 'EEG', 'MRI', 'EEG', 'MEG', 'MRI'].map(
    (modality, i) => {
      // Runs from 0 to 71 without a gap. The 12 is the length of the list of modalities and must
      // change with it, or ids would repeat or leave gaps.
      const number = group * 12 + i
      // Spreads the sizes between 8 and 57 without chance, so each run gives the same. Number 14
      // has 8 + 98 % 50 = 56 participants, '01' to '56'.
      const subjects = Array.from({ length: 8 + ((number * 7) % 50) }, (_, s) =>
        String(s + 1).padStart(2, '0'),
      )
      // For 'Reading, study 3' the number is 12 + 2 = 14: the id is ds910014 and the downloads are
      // 1918 % 900 = 118. `Date.UTC` carries months beyond 11 into the following years, so month
      // 14 of 2018 is March 2019 and each dataset gets a month of its own.
      return {
        id: `ds91${String(number).padStart(4, '0')}`,
        downloads: (number * 137) % 900,
        description: {
          Name: `${topic}, study ${i + 1}`,
          Authors: ['Helena Duarte', 'Ines Falk'],
          License: 'CC0',
        },
        summary: { modalities: [modality], subjects, tasks: [topic.toLowerCase()] },
        versions: [
          {
            tag: '1.0.0',
            created: new Date(Date.UTC(2018, number, 1)).toISOString(),
            readme: `${topic}: ${subjects.length} participants.`,
            files: {
              README: Buffer.from(`${topic}\n`),
              'participants.tsv': example('bids/participants.tsv'),
            },
          },
        ],
      }
    },
  ),
)
