/*
 * Holds the messages shown when a model's weights cannot be downloaded, unpacked, installed from a
 * folder or removed. Each key maps to three strings in a fixed order, Portuguese, English,
 * Spanish, and the whole table goes through `textos` to become the default export. Nothing is
 * computed here: the names in braces are slots whose values must come from whoever asks for the
 * message. Some entries are whole sentences, while others are frames whose `{detalhe}` slot takes
 * the text of a more specific failure, so one failure can be worded by two entries together.
 */
import { textos } from '../../familia'

/**
 * Position alone tells the languages apart, so swapping two strings shows the wrong language. Keep
 * slot names identical in all three strings, and don't exchange similar ones: `tamanho_divergente`
 * uses {obtido}, `local_tamanho_diferente` uses {encontrado}. `download_falhou` ends its own
 * sentence before {detalhe}, so `http` with status 404 reads "The weights were not downloaded. The
 * server refused the request (answer 404)." `disco` opens with "They", which needs that frame
 * before it, and its {detalhe} must bring its own full stop. `conexao`, `disco` and `interrompido`
 * promise that partial data is kept; `tamanho_divergente` and `hash_divergente` say the file was
 * discarded. Code raising them must match.
 */
export default textos({
  'erro.modelos.desconhecido': [
    'O modelo "{id}" não está no catálogo deste aplicativo.',
    'The model "{id}" is not in this application\'s catalogue.',
    'El modelo "{id}" no está en el catálogo de esta aplicación.',
  ],
  'erro.modelos.falha_generica': [
    'Os pesos do modelo não estão neste computador.',
    "The model's weights are not on this computer.",
    'Los pesos del modelo no están en este equipo.',
  ],
  'erro.modelos.fonte_desconhecida': [
    'Esta versão do aplicativo não conhece a fonte e o resumo SHA-256 dos pesos de "{id}": não pode baixá-los nem conferi-los.',
    'This version of the application does not know the source and the SHA-256 digest of the weights of "{id}": it can neither download nor check them.',
    'Esta versión de la aplicación no conoce la fuente ni el resumen SHA-256 de los pesos de "{id}": no puede descargarlos ni comprobarlos.',
  ],
  'erro.modelos.exige_instalacao_local': [
    'Nenhuma fonte pública oferece os pesos de "{id}". Produza estes arquivos e instale-os a partir da pasta em que estão: {arquivos}.',
    'No public source offers the weights of "{id}". Make these files and install them from the folder where they are: {arquivos}.',
    'Ninguna fuente pública ofrece los pesos de "{id}". Produzca estos archivos e instálelos desde la carpeta donde están: {arquivos}.',
  ],

  // One thing at a time.
  'erro.modelos.em_andamento': [
    'Os pesos deste modelo estão sendo instalados ou removidos. Tente de novo quando terminar.',
    "This model's weights are being installed or removed. Try again when that has ended.",
    'Los pesos de este modelo se están instalando o quitando. Inténtelo de nuevo cuando termine.',
  ],
  'erro.modelos.remocao_durante_download': [
    'Os pesos deste modelo estão sendo baixados ou instalados. Espere terminar, ou cancele o download, antes de removê-los.',
    "This model's weights are being downloaded or installed. Wait for the end, or cancel the download, before you remove them.",
    'Los pesos de este modelo se están descargando o instalando. Espere a que termine, o cancele la descarga, antes de quitarlos.',
  ],
  'erro.modelos.instalacao_durante_download': [
    'Os pesos deste modelo já estão sendo baixados, instalados ou removidos. Espere terminar antes de instalá-los a partir de uma pasta.',
    "This model's weights are already being downloaded, installed or removed. Wait for the end before you install them from a folder.",
    'Los pesos de este modelo ya se están descargando, instalando o quitando. Espere a que termine antes de instalarlos desde una carpeta.',
  ],

  // Terms, removal and folders.
  'erro.modelos.aceite_nao_gravado': [
    'A aceitação dos termos não pôde ser gravada neste computador. Tente de novo.',
    'The acceptance of the terms could not be saved on this computer. Try again.',
    'La aceptación de los términos no se pudo guardar en este equipo. Inténtelo de nuevo.',
  ],
  'erro.modelos.remocao_falhou': [
    'Os pesos não puderam ser apagados: {detalhe}',
    'The weights could not be deleted: {detalhe}',
    'Los pesos no se pudieron borrar: {detalhe}',
  ],
  'erro.modelos.destino_fora_da_pasta': [
    'Um atalho leva este modelo para fora da pasta de origem ou da pasta dos modelos. Nada foi alterado lá.',
    'A link leads this model out of the source folder or the models folder. Nothing was changed there.',
    'Un enlace lleva este modelo fuera de la carpeta de origen o de la carpeta de modelos. Allí no se cambió nada.',
  ],

  // Downloads.
  'erro.modelos.download_falhou': [
    'Os pesos não foram baixados. {detalhe}',
    'The weights were not downloaded. {detalhe}',
    'Los pesos no se descargaron. {detalhe}',
  ],
  'erro.modelos.cancelado': [
    'O download foi cancelado.',
    'The download was cancelled.',
    'La descarga se canceló.',
  ],
  'erro.modelos.conexao': [
    'A conexão com o servidor falhou ({detalhe}). O que já chegou fica guardado: baixe de novo para continuar.',
    'The connection to the server failed ({detalhe}). What has arrived is kept: download again to go on.',
    'La conexión con el servidor falló ({detalhe}). Lo que ya llegó queda guardado: descargue de nuevo para continuar.',
  ],
  'erro.modelos.disco': [
    'Não foi possível gravá-los: {detalhe} O que já chegou fica guardado.',
    'They could not be written: {detalhe} What has arrived is kept.',
    'No se pudieron guardar: {detalhe} Lo que ya llegó queda guardado.',
  ],
  'erro.modelos.interrompido': [
    'O servidor parou de enviar antes do fim do arquivo. O que já chegou fica guardado: baixe de novo para continuar.',
    'The server stopped sending before the end of the file. What has arrived is kept: download again to go on.',
    'El servidor dejó de enviar antes del final del archivo. Lo que ya llegó queda guardado: descargue de nuevo para continuar.',
  ],
  'erro.modelos.http': [
    'O servidor recusou o pedido (resposta {status}).',
    'The server refused the request (answer {status}).',
    'El servidor rechazó la solicitud (respuesta {status}).',
  ],
  'erro.modelos.sem_conteudo': [
    'O servidor respondeu sem nenhum conteúdo.',
    'The server answered without any content.',
    'El servidor respondió sin ningún contenido.',
  ],
  'erro.modelos.endereco_invalido': [
    'O endereço de "{arquivo}" não é válido: {endereco}',
    'The address of "{arquivo}" is not valid: {endereco}',
    'La dirección de "{arquivo}" no es válida: {endereco}',
  ],
  'erro.modelos.endereco_nao_https': [
    'O endereço de "{arquivo}" não é seguro: usa {esquema} em vez de https ({endereco}).',
    'The address of "{arquivo}" is not secure: it uses {esquema} instead of https ({endereco}).',
    'La dirección de "{arquivo}" no es segura: usa {esquema} en lugar de https ({endereco}).',
  ],
  'erro.modelos.redirecionamento_sem_destino': [
    'O servidor mandou buscar o arquivo em outro lugar, mas não disse onde (resposta {status}).',
    'The server said that the file is elsewhere, but not where (answer {status}).',
    'El servidor indicó que el archivo está en otro lugar, pero no dijo dónde (respuesta {status}).',
  ],
  'erro.modelos.redirecionamento_nao_https': [
    'O servidor mandou buscar "{arquivo}" num endereço que não é seguro: usa {esquema} em vez de https ({endereco}).',
    'The server sent us for "{arquivo}" to an address that is not secure: it uses {esquema} instead of https ({endereco}).',
    'El servidor indicó para "{arquivo}" una dirección que no es segura: usa {esquema} en lugar de https ({endereco}).',
  ],
  'erro.modelos.redirecionamento_demais': [
    'O servidor mandou buscar o arquivo em outro lugar mais de {limite} vezes seguidas.',
    'The server sent us elsewhere for the file more than {limite} times in a row.',
    'El servidor indicó otro lugar para el archivo más de {limite} veces seguidas.',
  ],
  'erro.modelos.tamanho_divergente': [
    '"{arquivo}" não tem o tamanho esperado: {esperado} bytes no catálogo, {obtido} recebidos. O arquivo foi descartado.',
    '"{arquivo}" does not have the expected size: {esperado} bytes in the catalogue, {obtido} received. The file was discarded.',
    '"{arquivo}" no tiene el tamaño esperado: {esperado} bytes en el catálogo, {obtido} recibidos. El archivo se descartó.',
  ],
  'erro.modelos.hash_divergente': [
    '"{arquivo}" não é o arquivo que o catálogo descreve: o resumo SHA-256 é outro. O arquivo foi descartado.',
    '"{arquivo}" is not the file that the catalogue describes: its SHA-256 digest is another one. The file was discarded.',
    '"{arquivo}" no es el archivo que describe el catálogo: su resumen SHA-256 es otro. El archivo se descartó.',
  ],

  // Packages.
  'erro.modelos.pacote_sem_diretorio': [
    'O pacote "{pacote}" não pôde ser lido: não é um arquivo ZIP inteiro.',
    'The package "{pacote}" could not be read: it is not a whole ZIP file.',
    'El paquete "{pacote}" no se pudo leer: no es un archivo ZIP completo.',
  ],
  'erro.modelos.pacote_entrada_invalida': [
    'O pacote "{pacote}" não pôde ser lido: o seu índice está danificado.',
    'The package "{pacote}" could not be read: its index is damaged.',
    'El paquete "{pacote}" no se pudo leer: su índice está dañado.',
  ],
  'erro.modelos.pacote_local_invalido': [
    'O pacote "{pacote}" está danificado: "{membro}" não está onde o índice diz.',
    'The package "{pacote}" is damaged: "{membro}" is not where its index says.',
    'El paquete "{pacote}" está dañado: "{membro}" no está donde dice el índice.',
  ],
  'erro.modelos.pacote_zip64': [
    'O pacote "{pacote}" usa o formato ZIP64, que este aplicativo não lê.',
    'The package "{pacote}" uses the ZIP64 format, which this application does not read.',
    'El paquete "{pacote}" usa el formato ZIP64, que esta aplicación no lee.',
  ],
  'erro.modelos.pacote_membros_demais': [
    'O pacote "{pacote}" tem {membros} arquivos; o limite é {limite}.',
    'The package "{pacote}" has {membros} files; the limit is {limite}.',
    'El paquete "{pacote}" tiene {membros} archivos; el límite es {limite}.',
  ],
  'erro.modelos.pacote_membro_fora': [
    'O pacote "{pacote}" foi recusado: "{membro}" seria gravado fora da pasta do modelo.',
    'The package "{pacote}" was refused: "{membro}" would be written outside the model\'s folder.',
    'El paquete "{pacote}" se rechazó: "{membro}" se escribiría fuera de la carpeta del modelo.',
  ],
  'erro.modelos.pacote_bomba': [
    'O pacote "{pacote}" foi recusado: "{membro}" cresceria de {comprimidos} para {originais} bytes, mais de {limite} vezes.',
    'The package "{pacote}" was refused: "{membro}" would grow from {comprimidos} to {originais} bytes, more than {limite} times.',
    'El paquete "{pacote}" se rechazó: "{membro}" crecería de {comprimidos} a {originais} bytes, más de {limite} veces.',
  ],
  'erro.modelos.pacote_total_excedido': [
    'O pacote "{pacote}" foi recusado: aberto, ocuparia {total} bytes ou mais; o limite é {teto}.',
    'The package "{pacote}" was refused: unpacked, it would take {total} bytes or more; the limit is {teto}.',
    'El paquete "{pacote}" se rechazó: abierto, ocuparía {total} bytes o más; el límite es {teto}.',
  ],
  'erro.modelos.pacote_membro_ausente': [
    'O pacote "{pacote}" não contém "{membro}".',
    'The package "{pacote}" does not contain "{membro}".',
    'El paquete "{pacote}" no contiene "{membro}".',
  ],
  'erro.modelos.pacote_membro_metodo': [
    '"{membro}", do pacote "{pacote}", está comprimido de um modo que este aplicativo não lê (método {metodo}).',
    '"{membro}" in the package "{pacote}" is compressed in a way that this application does not read (method {metodo}).',
    '"{membro}", del paquete "{pacote}", está comprimido de un modo que esta aplicación no lee (método {metodo}).',
  ],
  'erro.modelos.pacote_membro_tamanho': [
    '"{membro}", do pacote "{pacote}", está danificado: deveria ter {esperado} bytes e tem {obtido}.',
    '"{membro}" in the package "{pacote}" is damaged: it should have {esperado} bytes and has {obtido}.',
    '"{membro}", del paquete "{pacote}", está dañado: debería tener {esperado} bytes y tiene {obtido}.',
  ],
  'erro.modelos.pacote_membro_crc': [
    '"{membro}", do pacote "{pacote}", está danificado: a soma de verificação não confere.',
    '"{membro}" in the package "{pacote}" is damaged: its checksum does not agree.',
    '"{membro}", del paquete "{pacote}", está dañado: la suma de verificación no coincide.',
  ],

  // Installation from a folder.
  'erro.modelos.instalacao_local_desnecessaria': [
    'Os pesos de "{id}" têm fonte pública: baixe-os em vez de instalá-los a partir de uma pasta.',
    'The weights of "{id}" have a public source: download them instead of installing them from a folder.',
    'Los pesos de "{id}" tienen fuente pública: descárguelos en lugar de instalarlos desde una carpeta.',
  ],
  'erro.modelos.pasta_de_origem_ausente': [
    'A pasta "{pasta}" não existe ou não é uma pasta.',
    'The folder "{pasta}" does not exist or is not a folder.',
    'La carpeta "{pasta}" no existe o no es una carpeta.',
  ],
  'erro.modelos.local_sem_resumo': [
    'O catálogo não tem o resumo SHA-256 de "{arquivo}", de "{id}": o arquivo não pode ser conferido.',
    'The catalogue has no SHA-256 digest of "{arquivo}" of "{id}": the file cannot be checked.',
    'El catálogo no tiene el resumen SHA-256 de "{arquivo}", de "{id}": el archivo no se puede comprobar.',
  ],
  'erro.modelos.local_arquivo_ausente': [
    'Falta "{arquivo}" na pasta "{pasta}".',
    '"{arquivo}" is missing from the folder "{pasta}".',
    'Falta "{arquivo}" en la carpeta "{pasta}".',
  ],
  'erro.modelos.local_tamanho_diferente': [
    '"{arquivo}" deveria ter {esperado} bytes e tem {encontrado}.',
    '"{arquivo}" should have {esperado} bytes and has {encontrado}.',
    '"{arquivo}" debería tener {esperado} bytes y tiene {encontrado}.',
  ],
  'erro.modelos.local_resumo_diferente': [
    '"{arquivo}" não é o arquivo esperado. Resumo SHA-256 do catálogo: {esperado}. Do arquivo: {encontrado}.',
    '"{arquivo}" is not the expected file. SHA-256 digest in the catalogue: {esperado}. Of the file: {encontrado}.',
    '"{arquivo}" no es el archivo esperado. Resumen SHA-256 del catálogo: {esperado}. Del archivo: {encontrado}.',
  ],
  'erro.modelos.instalacao_local_falhou': [
    'Os pesos não foram instalados: {detalhe}',
    'The weights were not installed: {detalhe}',
    'Los pesos no se instalaron: {detalhe}',
  ],
})
