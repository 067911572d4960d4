/*
 * Holds the wording shown when a request to the public dataset archive OpenNeuro, or the checking
 * of what was typed for it, goes wrong. Each key maps to three texts in a fixed order, Portuguese,
 * English and Spanish, and the whole table goes through `textos` to become the default export.
 * There is no logic here: the code that meets the error picks the key, and names in braces such as
 * {dataset} or {versao} mark where its values belong. Those names are the same in all three texts
 * of an entry, so a renamed one has to change in all three and wherever it is supplied.
 */
import { textos } from '../../familia'

/**
 * Several failures have a fuller and a shorter entry, chosen by what is known: a refusal with
 * {detalhe} or without a reason, an unknown version with {disponiveis}, with the reason the list
 * could not be read, or with neither. With ds000001, 2.0.0 and 1.0.0 filled in, the first version
 * text reads "The dataset ds000001 has no version 2.0.0. Published versions: 1.0.0." Texts that
 * end in {detalhe} carry no full stop, so the detail brings its own. Long sentences are joined
 * with +; a comma there would turn one text into two and shift the languages after it.
 */
export default textos({
  'erro.acervo.consulta_recusada': [
    'O OpenNeuro recusou a consulta, sem dizer o motivo. Tente novamente mais tarde.',
    'OpenNeuro refused the query without giving a reason. Try again later.',
    'OpenNeuro rechazó la consulta sin indicar el motivo. Inténtelo de nuevo más tarde.',
  ],
  'erro.acervo.consulta_recusada_detalhe': [
    'O OpenNeuro recusou a consulta: {detalhe}',
    'OpenNeuro refused the query: {detalhe}',
    'OpenNeuro rechazó la consulta: {detalhe}',
  ],
  'erro.acervo.cursor_invalido': [
    'A continuação desta busca não é mais válida. Faça a busca de novo.',
    'This search can no longer be continued. Search again.',
    'Esta búsqueda ya no se puede continuar. Realícela de nuevo.',
  ],
  'erro.acervo.dataset_invalido': [
    'O código do conjunto de dados não é válido.',
    'The accession number of the dataset is not valid.',
    'El código del conjunto de datos no es válido.',
  ],
  'erro.acervo.dataset_invalido_formato': [
    'O código do conjunto de dados não é válido. Use a forma do OpenNeuro: "ds" seguido de pelo menos seis algarismos, ' +
      'como ds000001.',
    'The accession number of the dataset is not valid. Use the form of OpenNeuro: "ds" followed by at least six ' +
      'digits, like ds000001.',
    'El código del conjunto de datos no es válido. Use la forma de OpenNeuro: "ds" seguido de al menos seis cifras, ' +
      'como ds000001.',
  ],
  'erro.acervo.dataset_nao_encontrado': [
    'O OpenNeuro não tem um conjunto de dados público com o código {dataset}.',
    'OpenNeuro has no public dataset with the accession number {dataset}.',
    'OpenNeuro no tiene ningún conjunto de datos público con el código {dataset}.',
  ],
  'erro.acervo.dataset_sem_versao': [
    'O conjunto de dados {dataset} ainda não tem uma versão publicada.',
    'The dataset {dataset} has no published version yet.',
    'El conjunto de datos {dataset} aún no tiene ninguna versión publicada.',
  ],
  'erro.acervo.diretorio_invalido': [
    'Esta pasta não pode ser aberta: o identificador dela não é válido. Recarregue a página do conjunto de dados.',
    'This folder cannot be opened: its identifier is not valid. Reload the page of the dataset.',
    'Esta carpeta no se puede abrir: su identificador no es válido. Vuelva a cargar la página del conjunto de datos.',
  ],
  'erro.acervo.formato_inesperado': [
    'O OpenNeuro respondeu em um formato inesperado. Uma página de acesso da sua rede pode estar no caminho.',
    'OpenNeuro answered in an unexpected format. A sign-in page of your network may be in the way.',
    'OpenNeuro respondió en un formato inesperado. Puede que se interponga una página de acceso de su red.',
  ],
  'erro.acervo.http': [
    'O OpenNeuro não atendeu ao pedido (código {status}). Tente novamente em alguns minutos.',
    'OpenNeuro did not serve the request (status {status}). Try again in a few minutes.',
    'OpenNeuro no atendió la solicitud (código {status}). Inténtelo de nuevo en unos minutos.',
  ],
  'erro.acervo.modalidade_desconhecida': [
    'O OpenNeuro não conhece a modalidade "{modalidade}". Escolha uma da lista.',
    'OpenNeuro does not know the modality "{modalidade}". Choose one from the list.',
    'OpenNeuro no conoce la modalidad "{modalidade}". Elija una de la lista.',
  ],
  'erro.acervo.resposta_vazia': [
    'O OpenNeuro enviou uma resposta vazia. Tente novamente.',
    'OpenNeuro sent an empty answer. Try again.',
    'OpenNeuro envió una respuesta vacía. Inténtelo de nuevo.',
  ],
  'erro.acervo.sem_contato': [
    'Não foi possível falar com o OpenNeuro. Verifique sua conexão com a internet ({detalhe}).',
    'OpenNeuro could not be reached. Check your internet connection ({detalhe}).',
    'No se pudo contactar con OpenNeuro. Compruebe su conexión a internet ({detalhe}).',
  ],
  'erro.acervo.sem_dados': [
    'A resposta do OpenNeuro veio sem dados. Tente novamente.',
    'The answer of OpenNeuro held no data. Try again.',
    'La respuesta de OpenNeuro llegó sin datos. Inténtelo de nuevo.',
  ],
  'erro.acervo.sem_resultados': [
    'O OpenNeuro não enviou o resultado da busca. Tente novamente.',
    'OpenNeuro did not send the result of the search. Try again.',
    'OpenNeuro no envió el resultado de la búsqueda. Inténtelo de nuevo.',
  ],
  'erro.acervo.sem_versoes': [
    'O conjunto de dados {dataset} não tem nenhuma versão que possa ser baixada.',
    'The dataset {dataset} has no version that can be downloaded.',
    'El conjunto de datos {dataset} no tiene ninguna versión que se pueda descargar.',
  ],
  'erro.acervo.tempo_esgotado': [
    'O OpenNeuro demorou demais para responder. Tente novamente.',
    'OpenNeuro took too long to answer. Try again.',
    'OpenNeuro tardó demasiado en responder. Inténtelo de nuevo.',
  ],
  'erro.acervo.versao_fora_do_acervo': [
    'O conjunto de dados {dataset} não tem a versão {versao}. Versões publicadas: {disponiveis}.',
    'The dataset {dataset} has no version {versao}. Published versions: {disponiveis}.',
    'El conjunto de datos {dataset} no tiene la versión {versao}. Versiones publicadas: {disponiveis}.',
  ],
  'erro.acervo.versao_fora_do_acervo_sem_lista': [
    'O conjunto de dados {dataset} não tem a versão {versao}. A lista das versões publicadas não pôde ser lida: ' +
      '{detalhe}',
    'The dataset {dataset} has no version {versao}. The list of its published versions could not be read: {detalhe}',
    'El conjunto de datos {dataset} no tiene la versión {versao}. No se pudo leer la lista de versiones publicadas: ' +
      '{detalhe}',
  ],
  'erro.acervo.versao_invalida': [
    'A versão não é válida. Use o rótulo como o OpenNeuro o mostra, por exemplo 1.0.0.',
    'The version is not valid. Use its label as OpenNeuro shows it, for example 1.0.0.',
    'La versión no es válida. Use su etiqueta tal como la muestra OpenNeuro, por ejemplo 1.0.0.',
  ],
  'erro.acervo.versao_nao_encontrada': [
    'O conjunto de dados {dataset} não tem a versão {versao}.',
    'The dataset {dataset} has no version {versao}.',
    'El conjunto de datos {dataset} no tiene la versión {versao}.',
  ],
})
