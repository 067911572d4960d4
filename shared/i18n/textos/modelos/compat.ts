import { textos } from '../../familia'

/** Whether the open document is for a model, as far as its type tells. */
export default textos({
  'modelos.compat.qualquer_tipo': ['Qualquer tipo de arquivo', 'Any file type', 'Cualquier tipo de archivo'],
  'modelos.compat.sem_dado': [
    'Abra um arquivo para saber se ele serve para este modelo.',
    'Open a file to learn whether it suits this model.',
    'Abra un archivo para saber si sirve para este modelo.',
  ],
  'modelos.compat.sem_dado_exige': [
    'Abra um arquivo para saber se ele serve. O modelo recebe: {exigencias}.',
    'Open a file to learn whether it suits. The model receives: {exigencias}.',
    'Abra un archivo para saber si sirve. El modelo recibe: {exigencias}.',
  ],
  'modelos.compat.converter': [
    'Converta {arquivo} de DICOM para NIfTI antes de usá-lo neste modelo.',
    'Convert {arquivo} from DICOM to NIfTI before you use it in this model.',
    'Convierta {arquivo} de DICOM a NIfTI antes de usarlo en este modelo.',
  ],
  'modelos.compat.modalidade': [
    'O modelo lê {precisa}; o arquivo aberto é {aberto}.',
    'The model reads {precisa}; the open file is {aberto}.',
    'El modelo lee {precisa}; el archivo abierto es {aberto}.',
  ],
  'modelos.compat.depende': [
    'O tipo do arquivo aberto serve. Falta conferir: {exigencias}.',
    'The type of the open file suits. Still to be checked: {exigencias}.',
    'El tipo del archivo abierto sirve. Falta comprobar: {exigencias}.',
  ],
  'modelos.compat.compativel': [
    '{arquivo} serve para este modelo.',
    '{arquivo} suits this model.',
    '{arquivo} sirve para este modelo.',
  ],
  'modelos.compat.selo_incompativel': ['outro tipo de arquivo', 'other file type', 'otro tipo de archivo'],
  'modelos.compat.selo_converter': ['converter antes', 'convert first', 'convertir antes'],
})
