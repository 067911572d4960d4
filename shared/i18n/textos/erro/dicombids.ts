import { textos } from '../../familia'

export default textos({
  'erro.dicombids.abrir_pasta_falhou': [
    'Não foi possível abrir a pasta DICOM: {detalhe}',
    'The DICOM folder could not be opened: {detalhe}',
    'No se pudo abrir la carpeta DICOM: {detalhe}',
  ],
  'erro.dicombids.arquivo_existe': [
    'O arquivo "{arquivo}" já existe no destino. Escolha outro nome ou peça para substituir os arquivos.',
    'The file "{arquivo}" already exists in the destination. Choose another name or ask for files to be replaced.',
    'El archivo "{arquivo}" ya existe en el destino. Elija otro nombre o pida reemplazar los archivos.',
  ],
  'erro.dicombids.conferencia_reprovou': [
    'Nada foi gravado, porque o pedido tem erros ({n}). O primeiro: {detalhe}',
    'Nothing was written, because the request has errors ({n}). The first: {detalhe}',
    'No se grabó nada, porque la solicitud tiene errores ({n}). El primero: {detalhe}',
  ],
  'erro.dicombids.conversao_falhou': [
    'A série "{serie}" não pôde ser convertida: {detalhe}',
    'The series "{serie}" could not be converted: {detalhe}',
    'No se pudo convertir la serie "{serie}": {detalhe}',
  ],
  'erro.dicombids.copia_divergente': [
    'A cópia de "{arquivo}" saiu diferente do original e foi descartada. Verifique o disco de destino e tente de novo.',
    'The copy of "{arquivo}" differs from its original and was discarded. Check the destination disk and try again.',
    'La copia de "{arquivo}" salió distinta del original y se descartó. Compruebe el disco de destino e inténtelo de nuevo.',
  ],
  'erro.dicombids.criar_destino_falhou': [
    'Não foi possível criar a pasta de destino: {detalhe}',
    'The destination folder could not be created: {detalhe}',
    'No se pudo crear la carpeta de destino: {detalhe}',
  ],
  'erro.dicombids.destino_invalido': [
    'Informe o caminho completo da pasta de destino.',
    'Give the full path of the destination folder.',
    'Indique la ruta completa de la carpeta de destino.',
  ],
  'erro.dicombids.gravar_falhou': [
    'Não foi possível gravar "{arquivo}": {detalhe}',
    '"{arquivo}" could not be written: {detalhe}',
    'No se pudo grabar "{arquivo}": {detalhe}',
  ],
  'erro.dicombids.imagens_de_menos': [
    'A série "{serie}" tem {total} imagens, e a conversão usou {usadas}. Nada dela foi gravado. Veja se a pasta DICOM está completa e se todos os arquivos abrem.',
    'The series "{serie}" has {total} images, and the conversion used {usadas}. Nothing of it was written. See whether the DICOM folder is complete and every file opens.',
    'La serie "{serie}" tiene {total} imágenes y la conversión usó {usadas}. No se grabó nada de ella. Vea si la carpeta DICOM está completa y si todos los archivos se abren.',
  ],
  'erro.dicombids.nao_e_pasta': [
    'O caminho informado não é uma pasta. Escolha a pasta dos arquivos DICOM.',
    'The path given is not a folder. Choose the folder of the DICOM files.',
    'La ruta indicada no es una carpeta. Elija la carpeta de los archivos DICOM.',
  ],
  'erro.dicombids.nome_do_conjunto_ausente': [
    'Dê um nome ao conjunto de dados, com até 500 caracteres.',
    'Give the dataset a name, of up to 500 characters.',
    'Dé un nombre al conjunto de datos, de hasta 500 caracteres.',
  ],
  'erro.dicombids.participante_parecido': [
    'O destino já tem "{existente}", que só difere de "{pasta}" em maiúsculas e minúsculas. Escreva o rótulo da mesma forma ou escolha outro.',
    'The destination already has "{existente}", which differs from "{pasta}" in letter case only. Write the label the same way or choose another.',
    'El destino ya tiene "{existente}", que solo difiere de "{pasta}" en mayúsculas y minúsculas. Escriba la etiqueta de la misma forma o elija otra.',
  ],
  'erro.dicombids.participantes_ilegivel': [
    'A tabela "{arquivo}" do destino não pôde ser lida, ou não começa com a coluna participant_id. Ela não foi alterada: corrija-a e tente de novo.',
    'The table "{arquivo}" of the destination could not be read, or does not begin with the column participant_id. It was not changed: correct it and try again.',
    'La tabla "{arquivo}" del destino no se pudo leer o no empieza con la columna participant_id. No se modificó: corríjala e inténtelo de nuevo.',
  ],
  'erro.dicombids.pasta_invalida': [
    'Informe o caminho completo da pasta DICOM.',
    'Give the full path of the DICOM folder.',
    'Indique la ruta completa de la carpeta DICOM.',
  ],
  'erro.dicombids.pedido_invalido': [
    'O pedido não tem a forma esperada: um objeto com até 400 séries.',
    'The request does not have the expected form: an object with up to 400 series.',
    'La solicitud no tiene la forma esperada: un objeto con hasta 400 series.',
  ],
  'erro.dicombids.sem_series_no_pedido': [
    'O pedido não traz nenhuma série. Inclua ao menos uma do plano.',
    'The request holds no series. Include at least one of the plan.',
    'La solicitud no trae ninguna serie. Incluya al menos una del plan.',
  ],
})
