import { textos } from '../../familia'

/** Unsaved work on a volume that outlived the application. */
export default textos({
  'nifti.rascunho.descartar': ['Descartar', 'Discard', 'Descartar'],
  'nifti.rascunho.descartar_texto': [
    'Este trabalho não está em nenhum arquivo. Depois de descartado, não há como recuperá-lo.',
    'This work is in no file. Once it is discarded it can’t be recovered.',
    'Este trabajo no está en ningún archivo. Una vez descartado, no se puede recuperar.',
  ],
  'nifti.rascunho.descartar_titulo': [
    'Descartar o trabalho não salvo?',
    'Discard the unsaved work?',
    '¿Descartar el trabajo sin guardar?',
  ],
  'nifti.rascunho.erro_descartar': [
    'O trabalho não foi descartado',
    'The work was not discarded',
    'El trabajo no se descartó',
  ],
  'nifti.rascunho.erro_recuperar': [
    'O trabalho não foi recuperado',
    'The work was not recovered',
    'El trabajo no se recuperó',
  ],
  'nifti.rascunho.marcacoes': [
    'Há marcações não salvas deste volume',
    'There are unsaved annotations of this volume',
    'Hay marcaciones sin guardar de este volumen',
  ],
  'nifti.rascunho.mascara': [
    'Há uma segmentação não salva deste volume',
    'There is an unsaved segmentation of this volume',
    'Hay una segmentación sin guardar de este volumen',
  ],
  'nifti.rascunho.recuperar': ['Recuperar', 'Recover', 'Recuperar'],
  'nifti.rascunho.substituir_marcacoes': [
    'As marcações atuais têm mudanças que não foram salvas. Elas se perdem quando outras são recuperadas.',
    'The current annotations have changes that have not been saved. They are lost when others are recovered.',
    'Las marcaciones actuales tienen cambios que no se han guardado. Se pierden al recuperar otras.',
  ],
  'nifti.rascunho.texto': [
    'O aplicativo terminou antes que tudo fosse salvo. O que se pode recuperar é de {quando}.',
    'The application ended before everything was saved. What can be recovered is from {quando}.',
    'La aplicación terminó antes de que todo se guardara. Lo que se puede recuperar es del {quando}.',
  ],
})
