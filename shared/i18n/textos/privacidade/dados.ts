import { textos } from '../../familia'

/** Pseudonyms, and what is found in data that is about to leave this computer. */
export default textos({
  'privacidade.egresso.achado': [
    '{campo}: {padrao} ({trecho})',
    '{campo}: {padrao} ({trecho})',
    '{campo}: {padrao} ({trecho})',
  ],
  'privacidade.egresso.coluna.um': [
    '{arquivo}, coluna “{colunas}”',
    '{arquivo}, column “{colunas}”',
    '{arquivo}, columna “{colunas}”',
  ],
  'privacidade.egresso.coluna.outros': [
    '{arquivo}, colunas “{colunas}”',
    '{arquivo}, columns “{colunas}”',
    '{arquivo}, columnas “{colunas}”',
  ],
  'privacidade.mapa.ilegivel': [
    'O arquivo dos pseudônimos não pôde ser lido, e nada foi mudado nele: {arquivo}. Corrija-o ou restaure uma cópia.',
    'The file of pseudonyms could not be read, and nothing in it was changed: {arquivo}. Repair it or restore a copy.',
    'No se pudo leer el archivo de los seudónimos, y no se cambió nada en él: {arquivo}. Corríjalo o restaure una copia.',
  ],
  'privacidade.mapa.nao_gravado': [
    'Não foi possível gravar o arquivo dos pseudônimos ({arquivo}): {detalhe}',
    'The file of pseudonyms ({arquivo}) could not be written: {detalhe}',
    'No se pudo grabar el archivo de los seudónimos ({arquivo}): {detalhe}',
  ],
  'privacidade.padrao.canario': [
    'texto que não pode sair deste computador',
    'text that must not leave this computer',
    'texto que no puede salir de este equipo',
  ],
  'privacidade.padrao.coluna_identificadora': [
    'coluna que identifica pessoas',
    'column that identifies people',
    'columna que identifica a personas',
  ],
  'privacidade.padrao.cpf': ['CPF', 'Brazilian taxpayer number (CPF)', 'CPF (número fiscal brasileño)'],
  'privacidade.padrao.data_nascimento': ['data de nascimento', 'date of birth', 'fecha de nacimiento'],
  'privacidade.padrao.identificador_dicom': [
    'dado de paciente de um arquivo DICOM',
    'patient data from a DICOM file',
    'dato de paciente de un archivo DICOM',
  ],
  'privacidade.padrao.mapa': [
    'identificador de um participante com pseudônimo',
    'identifier of a participant who has a pseudonym',
    'identificador de un participante con seudónimo',
  ],
  'privacidade.padrao.nao_conferido': [
    'grande demais para ser conferido',
    'too large to be checked',
    'demasiado grande para comprobarlo',
  ],
  'privacidade.padrao.nome_dicom': [
    'nome de pessoa como em arquivos DICOM',
    'name of a person as in DICOM files',
    'nombre de persona como en archivos DICOM',
  ],
  'privacidade.padrao.prontuario': [
    'número de prontuário',
    'medical record number',
    'número de historia clínica',
  ],
})
