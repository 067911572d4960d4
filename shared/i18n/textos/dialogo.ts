/*
 * Holds the Portuguese, English and Spanish wording for file and folder dialogs: button labels,
 * names of file-type filters and window titles.
 */
import { textos } from '../familia'

/**
 * Each entry lists its texts in the order Portuguese, English, Spanish, so swapping two would show
 * the wrong language: 'dialogo.botao.salvar' gives "Salvar", "Save", "Guardar". A text that is the
 * same in all three, such as "DICOM", is still written three times to keep the positions. The
 * folder button and the folder title read alike but have separate keys, so changing one leaves the
 * other as it was.
 */
export default textos({
  'dialogo.botao.abrir': ['Abrir', 'Open', 'Abrir'],
  'dialogo.botao.salvar': ['Salvar', 'Save', 'Guardar'],
  'dialogo.botao.selecionar_pasta': ['Selecionar pasta', 'Select folder', 'Seleccionar carpeta'],
  'dialogo.filtro.dicom': ['DICOM', 'DICOM', 'DICOM'],
  'dialogo.filtro.metadados': ['Metadados e textos', 'Metadata and text', 'Metadatos y textos'],
  'dialogo.filtro.nifti': ['Volumes NIfTI', 'NIfTI volumes', 'Volúmenes NIfTI'],
  'dialogo.filtro.raster': ['Imagens', 'Pictures', 'Imágenes'],
  'dialogo.filtro.sinais': [
    'Sinais eletrofisiológicos',
    'Electrophysiological signals',
    'Señales electrofisiológicas',
  ],
  'dialogo.filtro.suportados': [
    'Todos os formatos suportados',
    'All supported formats',
    'Todos los formatos compatibles',
  ],
  'dialogo.filtro.tabelas': ['Tabelas', 'Tables', 'Tablas'],
  'dialogo.filtro.todos': ['Todos os arquivos', 'All files', 'Todos los archivos'],
  'dialogo.titulo.arquivo': ['Selecionar arquivo', 'Select file', 'Seleccionar archivo'],
  'dialogo.titulo.arquivos': ['Selecionar arquivos', 'Select files', 'Seleccionar archivos'],
  'dialogo.titulo.pasta': ['Selecionar pasta', 'Select folder', 'Seleccionar carpeta'],
  'dialogo.titulo.salvar': ['Salvar como', 'Save as', 'Guardar como'],
})
