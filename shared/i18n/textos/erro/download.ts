import { textos } from '../../familia'

export default textos({
  'erro.download.cancelado': [
    'O download foi cancelado.',
    'The download was cancelled.',
    'La descarga se canceló.',
  ],
  'erro.download.cortado': [
    'a conexão terminou antes do fim do arquivo. Peça o arquivo de novo: o download continua de onde parou.',
    'the connection ended before the file did. Request the file again: the download goes on where it stopped.',
    'la conexión terminó antes que el archivo. Vuelva a pedirlo: la descarga continúa donde se detuvo.',
  ],
  'erro.download.dataset_invalido': [
    'O código do conjunto de dados não é válido.',
    'The accession number of the dataset is not valid.',
    'El código del conjunto de datos no es válido.',
  ],
  'erro.download.dataset_invalido_formato': [
    'O código do conjunto de dados não é válido. Use a forma do OpenNeuro, como ds000001.',
    'The accession number of the dataset is not valid. Use the form of OpenNeuro, like ds000001.',
    'El código del conjunto de datos no es válido. Use la forma de OpenNeuro, como ds000001.',
  ],
  'erro.download.dataset_vazio': [
    'A versão {versao} do conjunto de dados {dataset} não tem nenhum arquivo que possa ser baixado.',
    'Version {versao} of the dataset {dataset} has no file that can be downloaded.',
    'La versión {versao} del conjunto de datos {dataset} no tiene ningún archivo que se pueda descargar.',
  ],
  'erro.download.destino_fora_da_pasta': [
    'O arquivo ficaria fora da pasta de destino e não foi baixado.',
    'The file would lie outside the destination folder and was not downloaded.',
    'El archivo quedaría fuera de la carpeta de destino y no se descargó.',
  ],
  'erro.download.destino_relativo': [
    'Escolha a pasta de destino pelo caminho completo.',
    'Choose the destination folder by its full path.',
    'Elija la carpeta de destino por su ruta completa.',
  ],
  'erro.download.desvio': [
    'o servidor encaminhou o pedido vezes demais, ou para um endereço que não é seguro ou não existe.',
    'the server sent the request on too many times, or to an address that is not secure or does not exist.',
    'el servidor desvió la solicitud demasiadas veces, o a una dirección que no es segura o no existe.',
  ],
  'erro.download.desvio_desconhecido': [
    'o servidor encaminhou o pedido para {servidor}, que não guarda arquivos deste acervo.',
    'the server sent the request on to {servidor}, which holds no files of this repository.',
    'el servidor desvió la solicitud a {servidor}, que no guarda archivos de este repositorio.',
  ],
  'erro.download.maior': [
    'o arquivo é maior do que o dataset informa e foi descartado.',
    'the file is larger than the dataset says and was discarded.',
    'el archivo es mayor de lo que indica el dataset y se descartó.',
  ],
  'erro.download.endereco_invalido': [
    'Este arquivo não tem um endereço de download do próprio OpenNeuro. Recarregue a página do conjunto de dados.',
    "This file has no download address of OpenNeuro's own. Reload the page of the dataset.",
    'Este archivo no tiene una dirección de descarga del propio OpenNeuro. Vuelva a cargar la página del conjunto ' +
      'de datos.',
  ],
  'erro.download.outra_versao_a_caminho': [
    'Outra versão de "{arquivo}" ainda está sendo baixada para o mesmo lugar. Espere que termine, ou cancele esse download.',
    'Another version of "{arquivo}" is still being downloaded to the same place. Wait until it ends, or cancel that download.',
    'Otra versión de "{arquivo}" todavía se está descargando en el mismo lugar. Espere a que termine, o cancele esa descarga.',
  ],
  'erro.download.recusados.um': [
    '{n} arquivo não pôde ser pedido: {detalhe}',
    '{n} file could not be requested: {detalhe}',
    'No se pudo pedir {n} archivo: {detalhe}',
  ],
  'erro.download.recusados.outros': [
    '{n} arquivos não puderam ser pedidos: {detalhe}',
    '{n} files could not be requested: {detalhe}',
    'No se pudieron pedir {n} archivos: {detalhe}',
  ],
  'erro.download.sem_lugar.um': [
    'Ficou de fora {n} arquivo, "{exemplo}", porque o nome dele não serve em todos os computadores, ou é igual ao de outro.',
    '{n} file was left out, "{exemplo}", because its name does not work on every computer, or is the same as another.',
    'Quedó fuera {n} archivo, "{exemplo}", porque su nombre no sirve en todos los equipos, o es igual al de otro.',
  ],
  'erro.download.sem_lugar.outros': [
    'Ficaram de fora {n} arquivos, como "{exemplo}", porque os nomes deles não servem em todos os computadores, ou são iguais aos de outros.',
    '{n} files were left out, like "{exemplo}", because their names do not work on every computer, or are the same as others.',
    'Quedaron fuera {n} archivos, como "{exemplo}", porque sus nombres no sirven en todos los equipos, o son iguales a los de otros.',
  ],
  'erro.download.falhou': [
    'O arquivo não foi baixado: {detalhe}',
    'The file was not downloaded: {detalhe}',
    'El archivo no se descargó: {detalhe}',
  ],
  'erro.download.http': [
    'o servidor não entregou o arquivo (código {status}). Ele pode ter saído do OpenNeuro; tente de novo mais tarde.',
    'the server did not hand the file over (status {status}). It may have left OpenNeuro; try again later.',
    'el servidor no entregó el archivo (código {status}). Puede que ya no esté en OpenNeuro; inténtelo más tarde.',
  ],
  'erro.download.interrompido_pelo_app': [
    'O aplicativo foi fechado antes do fim do download. Peça o arquivo de novo: o que já chegou foi guardado.',
    'The application was closed before the download ended. Request the file again: what had arrived was kept.',
    'La aplicación se cerró antes de que terminara la descarga. Vuelva a pedir el archivo: lo que ya llegó se conservó.',
  ],
  'erro.download.item_e_diretorio': [
    'Isto é uma pasta. Abra-a e baixe os arquivos, ou baixe a versão inteira.',
    'This is a folder. Open it and download its files, or download the whole version.',
    'Esto es una carpeta. Ábrala y descargue sus archivos, o descargue la versión completa.',
  ],
  'erro.download.lista': [
    'A lista de downloads continua como estava: {detalhe}',
    'The list of downloads is still as it was: {detalhe}',
    'La lista de descargas sigue como estaba: {detalhe}',
  ],
  'erro.download.motivo_desconhecido': ['erro desconhecido', 'unknown error', 'error desconocido'],
  'erro.download.nada_enfileirado': [
    'Nenhum arquivo do conjunto de dados {dataset} pôde ser baixado.',
    'No file of the dataset {dataset} could be downloaded.',
    'No se pudo descargar ningún archivo del conjunto de datos {dataset}.',
  ],
  'erro.download.nome_nao_permitido': [
    'O nome "{arquivo}" não pode ser usado para um arquivo neste computador.',
    'The name "{arquivo}" cannot be used for a file on this computer.',
    'El nombre "{arquivo}" no se puede usar para un archivo en este equipo.',
  ],
  'erro.download.resumo_divergente': [
    'o conteúdo de {arquivo} não é o que já foi recebido da versão {versao} de {dataset} e foi descartado. SHA-256 ' +
      'esperado: {esperado}; recebido: {obtido}.',
    'what {arquivo} holds is not what had arrived before from version {versao} of {dataset}, and was discarded. ' +
      'Expected SHA-256: {esperado}; received: {obtido}.',
    'el contenido de {arquivo} no es el que ya se había recibido de la versión {versao} de {dataset} y se descartó. ' +
      'SHA-256 esperado: {esperado}; recibido: {obtido}.',
  ],
  'erro.download.sem_contato': [
    'a conexão com o servidor falhou ({detalhe}). Verifique a internet e peça o arquivo de novo: o que já chegou foi ' +
      'guardado.',
    'the connection to the server failed ({detalhe}). Check the internet and request the file again: what had ' +
      'arrived was kept.',
    'la conexión con el servidor falló ({detalhe}). Compruebe internet y vuelva a pedir el archivo: lo que ya llegó ' +
      'se conservó.',
  ],
  'erro.download.sem_conteudo': [
    'o servidor respondeu sem enviar o arquivo. Tente de novo mais tarde.',
    'the server answered without sending the file. Try again later.',
    'el servidor respondió sin enviar el archivo. Inténtelo más tarde.',
  ],
  'erro.download.snapshot_ja_fixado': [
    'A pasta "{pasta}" já guarda a versão {versao} de {dataset}. Para baixar a versão {pedida}, escolha outra pasta.',
    'The folder "{pasta}" already holds version {versao} of {dataset}. To download version {pedida}, choose another ' +
      'folder.',
    'La carpeta "{pasta}" ya guarda la versión {versao} de {dataset}. Para descargar la versión {pedida}, elija otra ' +
      'carpeta.',
  ],
  'erro.download.sua_versao': ['sua versão', 'your version', 'su versión'],
  'erro.download.tamanho_divergente': [
    '{arquivo} chegou com {obtido} bytes em vez de {esperado} e foi descartado. Peça o arquivo de novo.',
    '{arquivo} arrived with {obtido} bytes instead of {esperado} and was discarded. Request the file again.',
    '{arquivo} llegó con {obtido} bytes en lugar de {esperado} y se descartó. Vuelva a pedir el archivo.',
  ],
  'erro.download.tempo_esgotado': [
    'O servidor ficou tempo demais sem enviar nada. Peça o arquivo de novo: o que já chegou foi guardado.',
    'The server sent nothing for too long. Request the file again: what had arrived was kept.',
    'El servidor pasó demasiado tiempo sin enviar nada. Vuelva a pedir el archivo: lo que ya llegó se conservó.',
  ],
  'erro.download.versao_invalida': [
    'A versão não é válida. Use o rótulo como o OpenNeuro o mostra, por exemplo 1.0.0.',
    'The version is not valid. Use its label as OpenNeuro shows it, for example 1.0.0.',
    'La versión no es válida. Use su etiqueta tal como la muestra OpenNeuro, por ejemplo 1.0.0.',
  ],
})
