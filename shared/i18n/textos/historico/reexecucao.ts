import { textos } from '../../familia'

/** Running an analysis again, for somebody who has never seen it done. */
export default textos({
  'historico.reexecucao.abrir': ['Abrir a nova execução', 'Open the new run', 'Abrir la nueva ejecución'],
  'historico.reexecucao.abrir_dica': ['Abre em Resultados', 'Opens in Results', 'Abre en Resultados'],
  'historico.reexecucao.acao': ['Repetir', 'Repeat', 'Repetir'],
  'historico.reexecucao.acao_dica': [
    'Roda de novo e compara os dois resultados',
    'Runs it again and compares the two results',
    'La ejecuta de nuevo y compara los dos resultados',
  ],
  'historico.reexecucao.acao_em_curso_dica': [
    'Espere esta execução terminar',
    'Wait until this run has ended',
    'Espere a que termine esta ejecución',
  ],
  'historico.reexecucao.confirmar.acao': ['Repetir e comparar', 'Repeat and compare', 'Repetir y comparar'],
  'historico.reexecucao.confirmar.custo': [
    'Leva mais ou menos o tempo da primeira vez.',
    'It takes about as long as the first time.',
    'Tarda más o menos lo mismo que la primera vez.',
  ],
  'historico.reexecucao.confirmar.mesma_maquina': [
    'A comparação vale para este computador, com o que está instalado nele agora.',
    'The comparison holds for this computer, with what is installed on it now.',
    'La comparación vale para este equipo, con lo que tiene instalado ahora.',
  ],
  'historico.reexecucao.confirmar.texto': [
    '“{analise}” roda de novo com as mesmas entradas e os mesmos parâmetros. Depois, os dois resultados são comparados.',
    '“{analise}” runs again with the same inputs and parameters. Then the two results are compared.',
    '“{analise}” se ejecuta de nuevo con las mismas entradas y parámetros. Después se comparan los dos resultados.',
  ],
  'historico.reexecucao.confirmar.titulo': [
    'Repetir esta análise?',
    'Repeat this analysis?',
    '¿Repetir este análisis?',
  ],
  'historico.reexecucao.erro.titulo': [
    'A análise não pôde ser repetida',
    'The analysis could not be repeated',
    'No se pudo repetir el análisis',
  ],
  'historico.reexecucao.mudou': [
    'O que a comparação notou',
    'What the comparison noted',
    'Lo que notó la comparación',
  ],
  'historico.reexecucao.nova_execucao': [
    'A nova execução está na lista.',
    'The new run is in the list.',
    'La nueva ejecución está en la lista.',
  ],
  'historico.reexecucao.resultado.diferente': ['Diferente', 'Different', 'Distinto'],
  'historico.reexecucao.resultado.diferente_dica': [
    'Uma medida, uma tabela, uma entrada ou o código não é o mesmo',
    'A measure, a table, an input or the code is not the same',
    'Una medida, una tabla, una entrada o el código no es el mismo',
  ],
  'historico.reexecucao.resultado.diferente_texto': [
    'O resultado não se repetiu. Veja abaixo se o código ou uma entrada mudou: isso explica o resto. Uma análise que sorteia números sem semente fixa difere sempre.',
    'The result was not reproduced. See below whether the code or an input has changed: that explains the rest. An analysis that draws random numbers without a fixed seed always differs.',
    'El resultado no se repitió. Vea abajo si cambió el código o una entrada: eso explica lo demás. Un análisis que sortea números sin semilla fija siempre difiere.',
  ],
  'historico.reexecucao.resultado.equivalente': ['Equivalente', 'Equivalent', 'Equivalente'],
  'historico.reexecucao.resultado.equivalente_dica': [
    'Só mudou o que não altera conclusões, como os bytes de uma figura',
    'Only what alters no conclusion has changed, such as the bytes of a figure',
    'Solo cambió lo que no altera conclusiones, como los bytes de una figura',
  ],
  'historico.reexecucao.resultado.equivalente_texto': [
    'O resultado se repetiu: medidas e dados saíram iguais. O que está abaixo não os altera.',
    'The result was reproduced: measures and data came out the same. What stands below does not alter them.',
    'El resultado se repitió: medidas y datos salieron iguales. Lo que sigue no los altera.',
  ],
  'historico.reexecucao.resultado.identico': ['Idêntico', 'Identical', 'Idéntico'],
  'historico.reexecucao.resultado.identico_dica': [
    'Medidas, arquivos, código e versões são os mesmos',
    'Measures, files, code and versions are the same',
    'Medidas, archivos, código y versiones son los mismos',
  ],
  'historico.reexecucao.resultado.identico_texto': [
    'O resultado se repetiu em tudo o que foi comparado.',
    'The result was reproduced in everything that was compared.',
    'El resultado se repitió en todo lo que se comparó.',
  ],
  'historico.reexecucao.resultado.incomparavel': ['Sem comparação', 'Not comparable', 'Sin comparación'],
  'historico.reexecucao.resultado.incomparavel_dica': [
    'Não há medida, texto nem tabela para comparar',
    'There is no measure, text or table to compare',
    'No hay medida, texto ni tabla que comparar',
  ],
  'historico.reexecucao.resultado.incomparavel_texto': [
    'A análise terminou de novo, mas não deixou medida, texto nem tabela em que se veja se o resultado é o mesmo.',
    'The analysis ended again, but left no measure, text or table that tells whether the result is the same.',
    'El análisis terminó de nuevo, pero no dejó medida, texto ni tabla que muestre si el resultado es el mismo.',
  ],
  'historico.reexecucao.resultado.same_results': [
    'O resultado se repetiu: medidas e dados saíram iguais. Mas o código ou uma entrada mudou desde então: veja abaixo.',
    'The result was reproduced: measures and data came out the same. But the code or an input has changed since: see below.',
    'El resultado se repitió: medidas y datos salieron iguales. Pero el código o una entrada cambió desde entonces: vea abajo.',
  ],
  'historico.reexecucao.rodando': ['Rodando de novo', 'Running again', 'Ejecutando de nuevo'],
  'historico.reexecucao.rodando_texto': [
    'O veredito aparece aqui quando a nova execução terminar. Você pode sair desta tela.',
    'The verdict appears here when the new run has ended. You may leave this screen.',
    'El veredicto aparece aquí cuando termine la nueva ejecución. Puede salir de esta pantalla.',
  ],
  'historico.reexecucao.sem_nomear.texto': [
    'Abra as duas execuções em Resultados e compare-as.',
    'Open both runs in Results and compare them.',
    'Abra ambas ejecuciones en Resultados y compárelas.',
  ],
  'historico.reexecucao.sem_nomear.titulo': [
    'A diferença não foi nomeada',
    'The difference was not named',
    'La diferencia no se nombró',
  ],
  'historico.reexecucao.toast.erro': [
    'A análise não pôde ser repetida',
    'The analysis could not be repeated',
    'No se pudo repetir el análisis',
  ],
})
