import type { FileFilter } from '../../shared/files'
import type { FileEntry } from '../../shared/workspace'
import { api, baseName, oneAtATime, t, tellFailure, tn, useStore } from '../shell'
import { openEntries, readRecord, useViewer } from './state'

/** Files opened from one choice. */
const MAX_FILES_PER_PICK = 20

const TEXTS = 'json txt md rst log bval bvec yml yaml cff r rmd qmd py ipynb m jl sh bat'

const run = oneAtATime((opening) => useViewer.setState({ opening }))

/** Lets the person choose files and opens them. */
export function pickFiles(): Promise<void> {
  return run(async () => {
    try {
      await openAll(await api.fs.pickFiles(filtrosDeArquivo()))
    } catch (error) {
      tellFailure('visualizador.toast.abrir_arquivos_erro', error)
    }
  })
}

async function openAll(paths: string[]) {
  const entries: FileEntry[] = []
  const failures: string[] = []
  for (const path of paths.slice(0, MAX_FILES_PER_PICK)) {
    const record = await readRecord(path)
    if (record.state === 'pronto') entries.push(record.entry)
    else failures.push(`${baseName(path)}: ${record.reason}`)
  }
  openEntries(...entries)
  const { toast } = useStore.getState()
  if (paths.length > MAX_FILES_PER_PICK)
    toast({
      kind: 'info',
      title: t('visualizador.toast.selecao_grande'),
      message: t('visualizador.toast.selecao_grande_msg', {
        maximo: MAX_FILES_PER_PICK,
        total: paths.length,
      }),
    })
  if (failures.length > 0)
    toast({
      kind: 'warning',
      title: tn('visualizador.toast.abrir_erro_titulo', failures.length),
      message: failures.slice(0, 3).join(' · '),
    })
}

function filtrosDeArquivo(): FileFilter[] {
  const groups: [name: string, extensions: string][] = [
    [
      t('visualizador.filtro.suportados'),
      'nii gz hdr img mgh mgz nrrd nhdr mnc dcm dicom ima edf bdf vhdr eeg vmrk set fdt cnt nwb fif ds res4 meg4 ' +
        'sqd con snirf nirs wl1 wl2 gii surf pial white inflated sphere curv annot trk tck png jpg jpeg gif bmp ' +
        'webp tif tiff svg tsv csv ' +
        TEXTS,
    ],
    // The system's dialogs can't be told to show names without an ending, which scanners write.
    [t('visualizador.filtro.todos'), '*'],
    [t('visualizador.filtro.nifti'), 'nii gz hdr img'],
    [t('visualizador.filtro.volumes_outros'), 'mgh mgz nrrd nhdr mnc'],
    ['DICOM (.dcm)', 'dcm dicom ima'],
    [t('visualizador.filtro.sinais'), 'edf bdf vhdr eeg set fif cnt snirf'],
    ['MEG (.fif, .ds, .sqd, .con)', 'fif ds res4 meg4 sqd con'],
    ['fNIRS (.snirf, .nirs)', 'snirf nirs wl1 wl2'],
    [t('visualizador.filtro.superficies'), 'gii surf pial white inflated sphere curv annot'],
    [t('visualizador.filtro.tractogramas'), 'trk tck'],
    [t('visualizador.filtro.imagens'), 'png jpg jpeg gif bmp webp tif tiff svg'],
    [t('visualizador.filtro.tabelas'), 'tsv csv'],
    [t('visualizador.filtro.json_texto'), TEXTS],
  ]
  return groups.map(([name, extensions]) => ({ name, extensions: extensions.split(' ') }))
}
