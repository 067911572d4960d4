/*
 * Supplies the trilingual wording of the command palette: its search field, result groups, footer
 * hints, and the messages for an empty or failed list. As in the dashboard's table, a single
 * object goes through textos at load time and becomes the default export, with the strings of an
 * entry ordered Portuguese, English, Spanish. The second part of many keys sorts them by role:
 * grupo for headings over kinds of result, tela for screens, acao for actions, rodape for the
 * verbs in the footer.
 */
import { textos } from '../familia'

/**
 * Keys are flat strings, not paths: 'paleta.abrir' has a text of its own and is also the beginning
 * of 'paleta.abrir.dica', so nesting them as objects would make the two collide. A .dica entry
 * holds the longer explanation that goes with a label. The singular contagem.um has its digit
 * written out and takes no {n}, so it is right for a count of exactly 1; 0 or 12 need
 * contagem.outros, which gives “12 results”. In paleta.erro the {motivo} closes the sentence after
 * a colon and no full stop follows it, while paleta.vazio puts quotation marks around {consulta}
 * itself, so the query is passed without them.
 */
export default textos({
  'paleta.abrir': ['Buscar ou ir para…', 'Search or go to…', 'Buscar o ir a…'],
  'paleta.abrir.dica': [
    'Ir a qualquer tela, análise, modelo ou ação',
    'Go to any screen, analysis, model or action',
    'Ir a cualquier pantalla, análisis, modelo o acción',
  ],
  'paleta.acao.abrir_arquivos.dica': [
    'Escolher arquivos deste computador e vê-los no Visualizador',
    'Choose files on this computer and see them in the Viewer',
    'Elegir archivos de este equipo y verlos en el Visor',
  ],
  'paleta.acao.aplicar_ia': [
    'Rodar um modelo treinado no arquivo aberto',
    'Run a trained model on the open file',
    'Ejecutar un modelo entrenado en el archivo abierto',
  ],
  'paleta.atalho': ['Ctrl {tecla}', 'Ctrl {tecla}', 'Ctrl {tecla}'],
  'paleta.busca.aria': ['O que procurar', 'What to search for', 'Qué buscar'],
  'paleta.busca.placeholder': [
    'Tela, análise, modelo ou ação',
    'Screen, analysis, model or action',
    'Pantalla, análisis, modelo o acción',
  ],
  'paleta.contagem.um': ['1 resultado', '1 result', '1 resultado'],
  'paleta.contagem.outros': ['{n} resultados', '{n} results', '{n} resultados'],
  'paleta.erro': [
    'A lista não pôde ser carregada: {motivo}',
    'The list could not be loaded: {motivo}',
    'No se pudo cargar la lista: {motivo}',
  ],
  'paleta.exige_arquivo': [
    'Abra um arquivo no visualizador para usar',
    'Open a file in the viewer to use it',
    'Abra un archivo en el visor para usarlo',
  ],
  'paleta.ficha.dica': ['Ctrl Enter: ficha', 'Ctrl Enter: sheet', 'Ctrl Enter: ficha'],
  'paleta.grupo.acao': ['Ações', 'Actions', 'Acciones'],
  'paleta.grupo.card': ['Análises', 'Analyses', 'Análisis'],
  'paleta.grupo.ferramenta': [
    'Ferramentas de segmentação',
    'Segmentation tools',
    'Herramientas de segmentación',
  ],
  'paleta.grupo.modelo': ['Modelos de IA', 'AI models', 'Modelos de IA'],
  'paleta.grupo.tela': ['Telas', 'Screens', 'Pantallas'],
  'paleta.recentes': ['Usados há pouco', 'Recently used', 'Usados hace poco'],
  'paleta.rodape.executar': ['abrir', 'open', 'abrir'],
  'paleta.rodape.fechar': ['fechar', 'close', 'cerrar'],
  'paleta.rodape.ficha': ['ver a ficha', 'see the sheet', 'ver la ficha'],
  'paleta.rodape.navegar': ['navegar', 'move', 'navegar'],
  'paleta.sem_recentes': [
    'Escreva para procurar. O que você usar fica guardado aqui.',
    'Type to search. What you use is kept here.',
    'Escriba para buscar. Lo que use queda guardado aquí.',
  ],
  'paleta.tela.coortes': ['Grupos de participantes', 'Groups of participants', 'Grupos de participantes'],
  'paleta.tela.coortes.dica': [
    'Exclusões com motivo, dicionário de variáveis, revisão às cegas e a tabela da análise',
    'Exclusions with reasons, dictionary of variables, blind review and the table to analyse',
    'Exclusiones con motivo, diccionario de variables, revisión a ciegas y la tabla del análisis',
  ],
  'paleta.tela.modelos': ['Galeria de modelos', 'Model gallery', 'Galería de modelos'],
  'paleta.tela.modelos.dica': [
    'Inteligência artificial: redes neurais prontas para usar',
    'Artificial intelligence: neural networks ready to use',
    'Inteligencia artificial: redes neuronales listas para usar',
  ],
  'paleta.titulo': ['Paleta de comandos', 'Command palette', 'Paleta de comandos'],
  'paleta.vazio': [
    'Nada corresponde a “{consulta}”.',
    'Nothing matches “{consulta}”.',
    'Nada corresponde a “{consulta}”.',
  ],
})
