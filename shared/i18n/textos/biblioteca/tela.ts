import { textos } from '../../familia'

/** The Library's screen and its dialogs. */
export default textos({
  'biblioteca.titulo': ['Biblioteca de scripts', 'Script library', 'Biblioteca de scripts'],
  'biblioteca.subtitulo.base': [
    'Scripts em R prontos para uso, escritos para neuroimagem clínica. Todos são editáveis e rodam no R instalado neste computador — nada é enviado para fora.',
    'R scripts ready to use, written for clinical neuroimaging. All of them can be edited and run in the R installed on this computer — nothing is sent out.',
    'Scripts en R listos para usar, escritos para neuroimagen clínica. Todos son editables y se ejecutan en el R instalado en este equipo — nada se envía afuera.',
  ],
  'biblioteca.subtitulo.disponiveis.um': [
    '1 análise disponível',
    '1 analysis available',
    '1 análisis disponible',
  ],
  'biblioteca.subtitulo.disponiveis.outros': [
    '{n} análises disponíveis',
    '{n} analyses available',
    '{n} análisis disponibles',
  ],
  'biblioteca.subtitulo.prontas': [
    '{quantidade} prontas para executar agora',
    '{quantidade} ready to run now',
    '{quantidade} listos para ejecutar ahora',
  ],
  'biblioteca.subtitulo.minhas.um': ['1 cópia sua', '1 copy of yours', '1 copia suya'],
  'biblioteca.subtitulo.minhas.outros': ['{n} cópias suas', '{n} copies of yours', '{n} copias suyas'],

  'biblioteca.busca.placeholder': [
    'Buscar por título, resumo ou etiqueta — ex.: volumetria, ROC, EEG…',
    'Search by title, summary or tag — e.g. volumetry, ROC, EEG…',
    'Buscar por título, resumen o etiqueta — ej.: volumetría, ROC, EEG…',
  ],
  'biblioteca.filtro.executaveis': [
    'Somente as que posso executar agora',
    'Only those I can run now',
    'Solo los que puedo ejecutar ahora',
  ],
  'biblioteca.filtro.executaveis_sem_verificacao': [
    'Somente as que posso executar agora (pacotes não verificados)',
    'Only those I can run now (packages not checked)',
    'Solo los que puedo ejecutar ahora (paquetes no verificados)',
  ],
  'biblioteca.filtro.limpar': ['Limpar filtros', 'Clear filters', 'Quitar filtros'],
  'biblioteca.filtro.limpar_dica': [
    'Remover busca, categorias e o filtro de pacotes',
    'Remove the search, the categories and the package filter',
    'Quitar la búsqueda, las categorías y el filtro de paquetes',
  ],
  'biblioteca.acao.verificar_pacotes': ['Verificar pacotes', 'Check packages', 'Verificar paquetes'],
  'biblioteca.acao.verificar_pacotes_dica': [
    'Consultar de novo quais pacotes R estão instalados',
    'Ask again which R packages are installed',
    'Consultar de nuevo qué paquetes de R están instalados',
  ],
  'biblioteca.acao.recarregar_catalogo': ['Recarregar catálogo', 'Reload catalogue', 'Recargar catálogo'],
  'biblioteca.acao.recarregar_catalogo_dica': [
    'Recarregar o catálogo de scripts do disco',
    'Read the script catalogue from disk again',
    'Recargar del disco el catálogo de scripts',
  ],

  'biblioteca.alerta.r_ausente.titulo': [
    'O R não foi localizado neste computador',
    'R was not found on this computer',
    'No se encontró R en este equipo',
  ],
  'biblioteca.alerta.r_ausente.texto': [
    'Você pode ler as fichas e duplicar scripts. Para rodar uma análise, instale o R.',
    'You can read the sheets and duplicate scripts. To run an analysis, install R.',
    'Puede leer las fichas y duplicar scripts. Para ejecutar un análisis, instale R.',
  ],
  'biblioteca.alerta.pacotes.titulo': [
    'Pacotes R não verificados',
    'R packages not checked',
    'Paquetes de R no verificados',
  ],
  'biblioteca.alerta.pacotes.nota': [
    'Sem essa verificação, os cartões não mostram quais pacotes já estão instalados e o filtro “somente as que posso executar agora” fica indisponível.',
    'Without this check, the cards do not show which packages are already installed and the filter “only those I can run now” is unavailable.',
    'Sin esta verificación, las tarjetas no muestran qué paquetes ya están instalados y el filtro “solo los que puedo ejecutar ahora” no está disponible.',
  ],
  'biblioteca.carregando': [
    'Carregando o catálogo de análises…',
    'Loading the analysis catalogue…',
    'Cargando el catálogo de análisis…',
  ],
  'biblioteca.vazio.catalogo.titulo': [
    'O catálogo de análises não pôde ser carregado',
    'The analysis catalogue could not be loaded',
    'No se pudo cargar el catálogo de análisis',
  ],
  'biblioteca.vazio.catalogo.texto': [
    'Os scripts do Lumacrest ficam em uma pasta do aplicativo, junto com as suas cópias. Se o problema continuar, verifique as permissões da pasta de trabalho nas configurações.',
    "Lumacrest's scripts are in a folder of the application, beside your copies. If the problem goes on, check the permissions of the workspace folder in the settings.",
    'Los scripts de Lumacrest están en una carpeta de la aplicación, junto con sus copias. Si el problema continúa, verifique los permisos de la carpeta de trabajo en la configuración.',
  ],
  'biblioteca.vazio.catalogo.acao': ['Recarregar', 'Reload', 'Recargar'],
  'biblioteca.vazio.filtros.titulo': [
    'Nenhuma análise corresponde aos filtros',
    'No analysis matches the filters',
    'Ningún análisis coincide con los filtros',
  ],
  'biblioteca.vazio.filtros.texto': [
    'Tente outras palavras-chave, escolha outra categoria ou desligue o filtro de pacotes instalados para ver o catálogo inteiro.',
    'Try other keywords, choose another category or switch off the filter of installed packages to see the whole catalogue.',
    'Pruebe otras palabras clave, elija otra categoría o desactive el filtro de paquetes instalados para ver el catálogo entero.',
  ],
  'biblioteca.grupo.contagem.um': ['1 análise', '1 analysis', '1 análisis'],
  'biblioteca.grupo.contagem.outros': ['{n} análises', '{n} analyses', '{n} análisis'],

  'biblioteca.modelos.faixa_titulo': ['Modelos de IA', 'AI models', 'Modelos de IA'],
  'biblioteca.modelos.contagem.um': [
    '1 modelo no catálogo',
    '1 model in the catalogue',
    '1 modelo en el catálogo',
  ],
  'biblioteca.modelos.contagem.outros': [
    '{n} modelos no catálogo',
    '{n} models in the catalogue',
    '{n} modelos en el catálogo',
  ],
  'biblioteca.modelos.prontos': [
    '{quantidade} prontos neste computador',
    '{quantidade} ready on this computer',
    '{quantidade} listos en este equipo',
  ],
  'biblioteca.modelos.faixa_texto': [
    'A galeria mostra o que cada modelo entrega, o que ele exige do dado, o que se sabe sobre o desempenho e sob que licença ele vem.',
    'The gallery shows what each model delivers, what it requires of the data, what is known of its performance and under which license it comes.',
    'La galería muestra lo que entrega cada modelo, lo que exige del dato, lo que se sabe de su desempeño y con qué licencia viene.',
  ],
  'biblioteca.modelos.faixa_acao': ['Abrir a galeria', 'Open the gallery', 'Abrir la galería'],
  'biblioteca.modelos.faixa_dica': [
    'Ver todos os modelos de IA, com ficha, licença e estado do download',
    'See all the AI models, with their sheet, license and download state',
    'Ver todos los modelos de IA, con ficha, licencia y estado de la descarga',
  ],

  'biblioteca.zero.titulo': ['Começar do zero', 'Start from scratch', 'Empezar de cero'],
  'biblioteca.zero.texto': [
    'Quando nenhuma análise pronta serve, o Laboratório aceita qualquer código em R.',
    'When no ready analysis will do, the Lab takes any R code.',
    'Cuando ningún análisis listo sirve, el Laboratorio acepta cualquier código en R.',
  ],
  'biblioteca.zero.cartao.titulo': [
    'Criar meu próprio script',
    'Create my own script',
    'Crear mi propio script',
  ],
  'biblioteca.zero.cartao.subtitulo': [
    'Modelo mínimo, pronto para editar',
    'Minimal template, ready to edit',
    'Plantilla mínima, lista para editar',
  ],
  'biblioteca.zero.cartao.texto': [
    'Um script curto da categoria “Preparação de dados”, que lê uma tabela e desenha um gráfico. O Laboratório abre em seguida com o código pronto para ser reescrito.',
    'A short script of the category “Data preparation” that reads a table and draws a plot. The Lab then opens with the code ready to be rewritten.',
    'Un script corto de la categoría “Preparación de datos” que lee una tabla y dibuja un gráfico. Después se abre el Laboratorio con el código listo para reescribirlo.',
  ],
  'biblioteca.zero.cartao.dica': [
    'Criar uma cópia editável a partir de um modelo mínimo',
    'Create an editable copy from a minimal template',
    'Crear una copia editable a partir de una plantilla mínima',
  ],
  'biblioteca.zero.cartao.etiqueta_r': ['R editável', 'Editable R', 'R editable'],

  'biblioteca.duplicar.titulo': ['Duplicar para editar', 'Duplicate to edit', 'Duplicar para editar'],
  'biblioteca.duplicar.titulo_copia': ['{titulo} (minha cópia)', '{titulo} (my copy)', '{titulo} (mi copia)'],
  'biblioteca.duplicar.alerta_modelo': [
    'A cópia parte de um modelo',
    'The copy starts from a template',
    'La copia parte de una plantilla',
  ],
  'biblioteca.duplicar.campo_titulo': ['Título da minha cópia', 'Title of my copy', 'Título de mi copia'],
  'biblioteca.duplicar.campo_dica': [
    'O título vira o nome do arquivo .R salvo na sua pasta de scripts.',
    'The title becomes the name of the .R file saved in your scripts folder.',
    'El título se convierte en el nombre del archivo .R guardado en su carpeta de scripts.',
  ],
  'biblioteca.duplicar.campo_placeholder': [
    'Ex.: Volumetria hipocampal — coorte Vostra',
    'E.g. Hippocampal volumetry — Vostra cohort',
    'Ej.: Volumetría hipocampal — cohorte Vostra',
  ],
  'biblioteca.duplicar.rodape': [
    'O script original do catálogo continua intacto: você edita apenas a sua cópia.',
    'The original script of the catalogue stays as it is: you edit only your copy.',
    'El script original del catálogo queda intacto: usted edita solo su copia.',
  ],
  'biblioteca.duplicar.confirmar': [
    'Duplicar e abrir no Laboratório',
    'Duplicate and open in the Lab',
    'Duplicar y abrir en el Laboratorio',
  ],
  'biblioteca.modelo.titulo_padrao': ['Minha análise', 'My analysis', 'Mi análisis'],
  'biblioteca.modelo.nota': [
    'O modelo mínimo é da categoria “{categoria}”: lê uma tabela, desenha um gráfico e já funciona como está. Troque o miolo pela sua análise no Laboratório.',
    'The minimal template is of the category “{categoria}”: it reads a table, draws a plot and works as it is. Put your own analysis in its middle in the Lab.',
    'La plantilla mínima es de la categoría “{categoria}”: lee una tabla, dibuja un gráfico y ya funciona como está. Ponga su análisis en el centro, en el Laboratorio.',
  ],

  'biblioteca.excluir.titulo': ['Excluir esta cópia?', 'Delete this copy?', '¿Eliminar esta copia?'],
  'biblioteca.excluir.mensagem_antes': ['O arquivo ', 'The file ', 'El archivo '],
  'biblioteca.excluir.mensagem_depois': [
    ' será apagado do seu computador. As execuções já feitas com ele continuam no histórico de resultados, mas não será mais possível abri-lo no Laboratório.',
    ' will be deleted from your computer. The runs already made with it stay in the history of results, but it can no longer be opened in the Lab.',
    ' se borrará de su equipo. Las ejecuciones ya hechas con él siguen en el historial de resultados, pero ya no se podrá abrir en el Laboratorio.',
  ],
  'biblioteca.excluir.confirmar': ['Excluir cópia', 'Delete copy', 'Eliminar copia'],
  'biblioteca.excluir.excluindo': ['Excluindo…', 'Deleting…', 'Eliminando…'],

  'biblioteca.toast.copia_criada.titulo': ['Cópia criada', 'Copy created', 'Copia creada'],
  'biblioteca.toast.copia_criada.mensagem': [
    '“{titulo}” já é sua e pode ser editada no Laboratório.',
    '“{titulo}” is yours now and can be edited in the Lab.',
    '“{titulo}” ya es suya y se puede editar en el Laboratorio.',
  ],
  'biblioteca.toast.duplicar_erro': [
    'Não foi possível duplicar',
    'It could not be duplicated',
    'No se pudo duplicar',
  ],
  'biblioteca.toast.copia_excluida.titulo': ['Cópia excluída', 'Copy deleted', 'Copia eliminada'],
  'biblioteca.toast.copia_excluida.mensagem': [
    'O script foi apagado do seu computador.',
    'The script was deleted from your computer.',
    'El script se borró de su equipo.',
  ],
  'biblioteca.toast.excluir_erro': [
    'Não foi possível excluir',
    'It could not be deleted',
    'No se pudo eliminar',
  ],
  'biblioteca.toast.link_erro': [
    'Não foi possível abrir o link',
    'The link could not be opened',
    'No se pudo abrir el enlace',
  ],
})
