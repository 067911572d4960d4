import { textos } from '../familia'

export default textos({
  'acervo.citacao.demais': ['e outros', 'and others', 'y otros'],
  'acervo.citacao.formato': [
    '{autores} ({ano}). {titulo}. OpenNeuro. [Conjunto de dados] doi:{doi}',
    '{autores} ({ano}). {titulo}. OpenNeuro. [Dataset] doi:{doi}',
    '{autores} ({ano}). {titulo}. OpenNeuro. [Conjunto de datos] doi:{doi}',
  ],
  'acervo.citacao.formato_sem_doi': [
    '{autores} ({ano}). {titulo}. OpenNeuro. [Conjunto de dados] — versão {versao}, sem DOI declarado pela fonte.',
    '{autores} ({ano}). {titulo}. OpenNeuro. [Dataset] — version {versao}, no DOI declared by the source.',
    '{autores} ({ano}). {titulo}. OpenNeuro. [Conjunto de datos] — versión {versao}, sin DOI declarado por la fuente.',
  ],
  'acervo.pendencia.sem_ano': [
    'A versão fixada não informa a data de publicação. A citação fica vazia.',
    'The pinned version does not state its publication date. The citation stays empty.',
    'La versión fijada no indica la fecha de publicación. La cita queda vacía.',
  ],
  'acervo.pendencia.sem_autores': [
    'A versão fixada não declara autores. A citação fica vazia — citação montada sem autor seria invenção.',
    'The pinned version declares no authors. The citation stays empty — one without authors would be invented.',
    'La versión fijada no declara autores. La cita queda vacía — una cita sin autor sería una invención.',
  ],
  'acervo.pendencia.sem_doi': [
    'A versão fixada não declara DOI. A citação sai com o nome do conjunto de dados e o rótulo da versão, sem ' +
      'identificador persistente.',
    'The pinned version declares no DOI. The citation gives the name of the dataset and the label of the version, ' +
      'without a persistent identifier.',
    'La versión fijada no declara DOI. La cita lleva el nombre del conjunto de datos y la etiqueta de la versión, ' +
      'sin identificador persistente.',
  ],
  'acervo.pendencia.sem_licenca': [
    'A versão fixada não declara licença no dataset_description.json. O campo fica vazio: a licença é registro da ' +
      'proveniência e precisa ser preenchida à mão a partir da página do dataset.',
    'The pinned version declares no licence in dataset_description.json. The field stays empty: the licence is part ' +
      "of the provenance record and has to be filled in by hand from the dataset's page.",
    'La versión fijada no declara licencia en dataset_description.json. El campo queda vacío: la licencia forma parte ' +
      'del registro de procedencia y debe completarse a mano a partir de la página del conjunto de datos.',
  ],
  'acervo.pendencia.sem_titulo': [
    'A versão fixada não declara o nome do conjunto de dados. A citação fica vazia.',
    'The pinned version does not declare the name of the dataset. The citation stays empty.',
    'La versión fijada no declara el nombre del conjunto de datos. La cita queda vacía.',
  ],
  'acervo.pendencia.versoes_nao_listadas': [
    'A lista de versões publicadas não pôde ser lida ({detalhe}). A versão fixada continua valendo; o que falta é a ' +
      'lista de alternativas.',
    'The list of published versions could not be read ({detalhe}). The pinned version still holds; what is missing ' +
      'is the list of alternatives.',
    'No se pudo leer la lista de versiones publicadas ({detalhe}). La versión fijada sigue siendo válida; lo que falta ' +
      'es la lista de alternativas.',
  ],
})
