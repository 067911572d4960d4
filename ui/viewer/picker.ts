import { ENDINGS, type FileFilter } from '../../shared/files'
import type { FileEntry } from '../../shared/workspace'
import { api, baseName, oneAtATime, t, tellFailure, tn, useStore } from '../shell'
import { openEntries, readRecord, useViewer } from './state'

/** Files opened from one choice. */
const MAX_FILES_PER_PICK = 20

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
  const names: Record<keyof typeof ENDINGS.viewerDialog, string> = {
    nifti: t('visualizador.filtro.nifti'),
    volumes_outros: t('visualizador.filtro.volumes_outros'),
    dicom: 'DICOM (.dcm)',
    sinais: t('visualizador.filtro.sinais'),
    meg: 'MEG (.fif, .ds, .sqd, .con)',
    fnirs: 'fNIRS (.snirf, .nirs)',
    superficies: t('visualizador.filtro.superficies'),
    tractogramas: t('visualizador.filtro.tractogramas'),
    imagens: t('visualizador.filtro.imagens'),
    tabelas: t('visualizador.filtro.tabelas'),
    json_texto: t('visualizador.filtro.json_texto'),
  }
  const groups = Object.entries(ENDINGS.viewerDialog).map(([group, extensions]) => ({
    name: names[group as keyof typeof names],
    extensions,
  }))
  const all = new Set([...groups.flatMap(({ extensions }) => extensions), ...ENDINGS.viewerDialogBesides])
  return [
    { name: t('visualizador.filtro.suportados'), extensions: [...all] },
    // The system's dialogs can't be told to show names without an ending, which scanners write.
    { name: t('visualizador.filtro.todos'), extensions: ['*'] },
    ...groups,
  ]
}
