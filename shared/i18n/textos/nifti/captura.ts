import { textos } from '../../familia'

/** Figures made of the planes on display. */
export default textos({
  'nifti.captura.ampliacao': ['Ampliação', 'Magnification', 'Ampliación'],
  'nifti.captura.ampliacao_ajuda': [
    'Quanto maior, mais nítida a figura impressa, e maior o arquivo.',
    'The greater it is, the sharper the printed figure, and the larger the file.',
    'Cuanto mayor, más nítida la figura impresa, y más grande el archivo.',
  ],
  'nifti.captura.botao': ['Figura', 'Figure', 'Figura'],
  'nifti.captura.colunas': ['Colunas', 'Columns', 'Columnas'],
  'nifti.captura.dica': [
    'Salvar os planos que se veem como uma figura PNG',
    'Save the planes on display as a PNG figure',
    'Guardar los planos visibles como una figura PNG',
  ],
  'nifti.captura.erro': ['O arquivo não foi salvo', 'The file was not saved', 'No se guardó el archivo'],
  'nifti.captura.escala': ['Barra de escala', 'Scale bar', 'Barra de escala'],
  'nifti.captura.legenda': ['Legenda', 'Caption', 'Leyenda'],
  'nifti.captura.legenda_espaco': ['Nome do arquivo', 'Name of the file', 'Nombre del archivo'],
  'nifti.captura.orientacao': ['Letras de orientação', 'Orientation letters', 'Letras de orientación'],
  'nifti.captura.reduzida': [
    'A figura seria grande demais: foi salva com ampliação {usada}×',
    'The figure would have been too large: it was saved at magnification {usada}×',
    'La figura sería demasiado grande: se guardó con ampliación {usada}×',
  ],
  'nifti.captura.salvar': ['Salvar figura', 'Save figure', 'Guardar figura'],
  'nifti.captura.salvo': [
    'Figura salva em {arquivo}',
    'Figure saved in {arquivo}',
    'Figura guardada en {arquivo}',
  ],
  'nifti.captura.sem_planos': [
    'Não há nenhum plano na tela para salvar',
    'There is no plane on display to save',
    'No hay ningún plano en pantalla que guardar',
  ],
  'nifti.captura.titulo': ['Figura', 'Figure', 'Figura'],
})
