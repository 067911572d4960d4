import { textos } from '../../familia'

/** What stands on both sides of the editor: objects, files, quick help, plots and the last result. */
export default textos({
  'playground.objetos.titulo': ['Objetos', 'Objects', 'Objetos'],
  'playground.objetos.sessao_parada': [
    'Aparecem aqui quando a sessão estiver aberta.',
    'They appear here once the session is open.',
    'Aparecen aquí cuando la sesión esté abierta.',
  ],
  'playground.objetos.vazio': [
    'Nenhum ainda. Carregue um arquivo ou crie um com <-.',
    'None yet. Load a file or create one with <-.',
    'Ninguno aún. Cargue un archivo o cree uno con <-.',
  ],
  'playground.objetos.inserir.dica': [
    'Põe “{nome}” no editor · {resumo}',
    'Puts “{nome}” into the editor · {resumo}',
    'Pone “{nome}” en el editor · {resumo}',
  ],
  'playground.objetos.resumir.dica': ['Resumir {nome}', 'Summarise {nome}', 'Resumir {nome}'],

  'playground.ajuda.titulo': ['Ajuda rápida', 'Quick help', 'Ayuda rápida'],
  'playground.ajuda.texto': [
    'Clique para pôr um exemplo no editor.',
    'Click to put an example into the editor.',
    'Haga clic para poner un ejemplo en el editor.',
  ],
  'playground.ajuda.graficos': [
    'Execute juntas as linhas que desenham um mesmo gráfico.',
    'Run the lines that draw one plot together.',
    'Ejecute juntas las líneas que dibujan un mismo gráfico.',
  ],
  'playground.auxiliar.pg_ajuda': [
    'Mostra esta lista no console',
    'Shows this list in the console',
    'Muestra esta lista en la consola',
  ],
  'playground.auxiliar.pg_ler': [
    'Lê um arquivo para um objeto',
    'Reads a file into an object',
    'Lee un archivo en un objeto',
  ],
  'playground.auxiliar.pg_resumo': [
    'Diz o que há em um objeto',
    'Says what an object holds',
    'Dice qué hay en un objeto',
  ],
  'playground.auxiliar.pg_corte': [
    'Tira um corte de um volume',
    'Takes a slice out of a volume',
    'Extrae un corte de un volumen',
  ],
  'playground.auxiliar.pg_mostrar': [
    'Desenha um corte ou uma matriz',
    'Draws a slice or a matrix',
    'Dibuja un corte o una matriz',
  ],
  'playground.auxiliar.pg_hist': [
    'Conta as intensidades em um histograma',
    'Counts the intensities in a histogram',
    'Cuenta las intensidades en un histograma',
  ],
  'playground.auxiliar.pg_mascara': [
    'Separa o que passa de um limiar',
    'Separates what lies above a threshold',
    'Separa lo que supera un umbral',
  ],
  'playground.auxiliar.pg_estatisticas': [
    'Média, desvio, extremos e quartis',
    'Mean, deviation, extremes and quartiles',
    'Media, desviación, extremos y cuartiles',
  ],
  'playground.auxiliar.pg_salvar_nifti': [
    'Grava um volume como NIfTI',
    'Saves a volume as NIfTI',
    'Guarda un volumen como NIfTI',
  ],

  'playground.aba.nome': ['O que resultou', 'What came of it', 'Lo que resultó'],
  'playground.aba.graficos': ['Gráficos', 'Plots', 'Gráficos'],
  'playground.aba.resultado': ['Resultado', 'Result', 'Resultado'],
  'playground.assistente.aba': ['Assistente', 'Assistant', 'Asistente'],

  'playground.galeria.gerados.um': ['{n} gráfico', '{n} plot', '{n} gráfico'],
  'playground.galeria.gerados.outros': ['{n} gráficos', '{n} plots', '{n} gráficos'],
  'playground.galeria.limpar': ['Limpar', 'Clear', 'Limpiar'],
  'playground.galeria.vazia.titulo': ['Nenhum gráfico ainda', 'No plots yet', 'Aún no hay gráficos'],
  'playground.galeria.vazia.texto_inicio': ['O que', 'What', 'Lo que'],
  'playground.galeria.vazia.texto_fim': [
    'e outras funções desenharem aparece aqui.',
    'and other functions draw appears here.',
    'y otras funciones dibujen aparece aquí.',
  ],
  'playground.galeria.mostrar_pasta.dica': ['Mostrar na pasta', 'Show in folder', 'Mostrar en la carpeta'],
  'playground.galeria.alt': ['Gráfico de {comando}', 'Plot of {comando}', 'Gráfico de {comando}'],
  'playground.galeria.ampliar': ['Ampliar', 'Enlarge', 'Ampliar'],
  'playground.grafico.titulo': ['Gráfico', 'Plot', 'Gráfico'],
  'playground.grafico.sessao': ['Sessão R', 'R session', 'Sesión de R'],

  'playground.resultado.vazio.titulo': ['Nenhum resultado ainda', 'No result yet', 'Aún no hay resultado'],
  'playground.resultado.vazio.texto': [
    'Aqui fica a resposta do último comando, inteira e sem quebras de linha.',
    'The answer to the last command stands here, whole and without broken lines.',
    'Aquí queda la respuesta del último comando, completa y sin cortes de línea.',
  ],
  'playground.resultado.ok': ['Sem erro', 'No error', 'Sin error'],
  'playground.resultado.erro': ['Com erro', 'With an error', 'Con error'],
  'playground.resultado.graficos.um': ['{n} gráfico', '{n} plot', '{n} gráfico'],
  'playground.resultado.graficos.outros': ['{n} gráficos', '{n} plots', '{n} gráficos'],
  'playground.resultado.erro_r': [
    'O R respondeu com um erro',
    'R answered with an error',
    'R respondió con un error',
  ],
  'playground.resultado.sem_saida': [
    'O comando não escreveu nada.',
    'The command printed nothing.',
    'El comando no escribió nada.',
  ],
})
