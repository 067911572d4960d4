import { textos } from '../../familia'

/** The list of analyses and what a chosen one may say of itself. */
export default textos({
  'laboratorio.catalogo.busca': ['Buscar análise', 'Search analyses', 'Buscar análisis'],
  'laboratorio.catalogo.filtrar_categoria': [
    'Filtrar por categoria',
    'Filter by category',
    'Filtrar por categoría',
  ],
  'laboratorio.catalogo.limpar_filtros': ['Limpar filtros', 'Clear filters', 'Limpiar filtros'],
  'laboratorio.catalogo.recarregar': [
    'Recarregar o catálogo',
    'Reload the catalogue',
    'Recargar el catálogo',
  ],
  'laboratorio.catalogo.sem_resultado.titulo': [
    'Nenhuma análise encontrada',
    'No analysis found',
    'Ningún análisis encontrado',
  ],
  'laboratorio.catalogo.sem_resultado.texto': [
    'Nada no catálogo corresponde a “{termo}”.',
    'Nothing in the catalogue matches “{termo}”.',
    'Nada en el catálogo corresponde a “{termo}”.',
  ],
  'laboratorio.catalogo.sem_resultado.texto_categoria': [
    'Nada nesta categoria corresponde a “{termo}”.',
    'Nothing in this category matches “{termo}”.',
    'Nada en esta categoría corresponde a “{termo}”.',
  ],
  'laboratorio.catalogo.titulo': ['Análises', 'Analyses', 'Análisis'],
  'laboratorio.catalogo.todas_categorias': ['Todas as categorias', 'All categories', 'Todas las categorías'],
  'laboratorio.catalogo.vazia.titulo': [
    'O catálogo está vazio',
    'The catalogue is empty',
    'El catálogo está vacío',
  ],
  'laboratorio.catalogo.vazia.texto': [
    'Recarregue o catálogo. Se ele continuar vazio, reinstale o aplicativo.',
    'Reload the catalogue. If it stays empty, reinstall the application.',
    'Recargue el catálogo. Si sigue vacío, reinstale la aplicación.',
  ],
  'laboratorio.categoria.outros': ['Outros', 'Others', 'Otros'],
  'laboratorio.categoria.outros.descricao': [
    'Análises de uma categoria que este catálogo não conhece.',
    'Analyses of a category that this catalogue does not know.',
    'Análisis de una categoría que este catálogo no conoce.',
  ],
  'laboratorio.script.carregando': ['Abrindo a análise…', 'Opening the analysis…', 'Abriendo el análisis…'],
  'laboratorio.script.erro.titulo': [
    'Não foi possível abrir a análise',
    'The analysis could not be opened',
    'No se pudo abrir el análisis',
  ],
  'laboratorio.script.escolha.titulo': ['Escolha uma análise', 'Choose an analysis', 'Elija un análisis'],
  'laboratorio.script.escolha.texto': [
    'Na lista ao lado, escolha o que fazer com os seus dados. Depois indique os arquivos e execute.',
    'In the list beside, choose what to do with your data. Then name the files and run it.',
    'En la lista de al lado, elija qué hacer con sus datos. Después indique los archivos y ejecute.',
  ],
  'laboratorio.script.escolha.com_entradas.um': [
    '{n} arquivo está pronto para ser analisado. Na lista ao lado, escolha o que fazer com ele.',
    '{n} file is ready to be analysed. In the list beside, choose what to do with it.',
    '{n} archivo está listo para analizarse. En la lista de al lado, elija qué hacer con él.',
  ],
  'laboratorio.script.escolha.com_entradas.outros': [
    '{n} arquivos estão prontos para ser analisados. Na lista ao lado, escolha o que fazer com eles.',
    '{n} files are ready to be analysed. In the list beside, choose what to do with them.',
    '{n} archivos están listos para analizarse. En la lista de al lado, elija qué hacer con ellos.',
  ],
  'laboratorio.script.minha_copia': ['Minha cópia', 'My copy', 'Mi copia'],
  'laboratorio.script.pacote_exigido': [
    'Usa o pacote R {pacote}',
    'Uses the R package {pacote}',
    'Usa el paquete R {pacote}',
  ],
})
