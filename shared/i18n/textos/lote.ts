import { textos } from '../familia'

/** The notes stand in the folder of a batch, and are read years later by people who were not there. */
export default textos({
  'lote.grade.exploratoria': [
    'Este lote é uma das várias combinações de parâmetros que foram comparadas. Escolher a melhor delas depois de ver os resultados é exploração: relate todas, e confirme a escolhida com outros dados.',
    'This batch is one of several parameter combinations that were compared. Picking the best one after seeing the results is exploration: report all of them, and confirm the one you choose with other data.',
    'Este lote es una de las varias combinaciones de parámetros que se compararon. Elegir la mejor después de ver los resultados es exploración: informe de todas, y confirme la elegida con otros datos.',
  ],
  'lote.resumo.nota': [
    'A análise rodou para todos os participantes da coorte, também os excluídos: retire-os da tabela antes da estatística. "tabela-agregada.csv" tem uma linha por participante e sessão; a pasta "tabelas" reúne, uma embaixo da outra, as tabelas com várias linhas; "falhas.csv" diz quem ficou de fora e por quê. Itens reaproveitados vêm de uma execução anterior com o mesmo cartão, os mesmos programas, parâmetros e arquivos.',
    'The analysis ran for every participant of the cohort, excluded ones too: take them out of the table before any statistics. "tabela-agregada.csv" has one row per participant and session; the folder "tabelas" holds the tables with several rows, one below the other; "falhas.csv" says who is missing and why. Reused items come from an earlier run with the same card, software, parameters and files.',
    'El análisis se ejecutó para todos los participantes de la cohorte, también los excluidos: quítelos de la tabla antes de la estadística. "tabela-agregada.csv" tiene una fila por participante y sesión; la carpeta "tabelas" reúne, una debajo de otra, las tablas de varias filas; "falhas.csv" dice quién falta y por qué. Los elementos reutilizados vienen de una ejecución anterior con la misma tarjeta, los mismos programas, parámetros y archivos.',
  ],
  'lote.resumo.teto_admissao': [
    'O teto de memória decide quantas análises rodam ao mesmo tempo. Ele não limita o que cada uma usa.',
    'The memory ceiling decides how many analyses run at once. It does not limit what each of them uses.',
    'El tope de memoria decide cuántos análisis se ejecutan a la vez. No limita lo que usa cada uno.',
  ],
  'lote.rotulo_execucao': [
    '{participante}: {cartao}',
    '{participante}: {cartao}',
    '{participante}: {cartao}',
  ],
})
