import { textos } from '../familia'

/** Read years later, also by people who know nothing of seals: no text claims a proven date. */
export default textos({
  'prereg.relatorio.aviso_exploratorio': [
    'Um resultado exploratório sugere uma hipótese, mas não a testa. Relate-o como exploratório e confirme-o com dados novos.',
    'An exploratory result suggests a hypothesis but does not test it. Report it as exploratory and confirm it with new data.',
    'Un resultado exploratorio sugiere una hipótesis, pero no la pone a prueba. Preséntelo como exploratorio y confírmelo con datos nuevos.',
  ],
  'prereg.relatorio.contagem': [
    'Resultados confirmatórios, isto é, previstos no plano: {confirmatorios}. Resultados exploratórios: {exploratorios}.',
    'Confirmatory results, that is, planned ones: {confirmatorios}. Exploratory results: {exploratorios}.',
    'Resultados confirmatorios, es decir, previstos en el plan: {confirmatorios}. Resultados exploratorios: {exploratorios}.',
  ],
  'prereg.relatorio.emenda': [
    'Emenda {indice}, de {quando} (UTC): {justificativa}',
    'Amendment {indice}, of {quando} (UTC): {justificativa}',
    'Enmienda {indice}, de {quando} (UTC): {justificativa}',
  ],
  'prereg.relatorio.selo': [
    'O plano foi selado em {quando} (UTC), pelo relógio do computador, e desde então só mudou por emendas registradas ({emendas}). O selo mostra que nada mais foi alterado, mas não prova a data, pois um relógio pode ser acertado. Para uma data que outros possam confirmar, deposite o arquivo exportado em um registro público logo depois de selar. Código do selo: {hash}.',
    "The plan was sealed on {quando} (UTC), by the computer's clock, and has since changed only through recorded amendments ({emendas}). The seal shows that nothing else was altered, but it does not prove the date, since a clock can be set. For a date that others can confirm, deposit the exported file with a public registry right after sealing. Seal code: {hash}.",
    'El plan se selló el {quando} (UTC), según el reloj del equipo, y desde entonces solo cambió por enmiendas registradas ({emendas}). El sello muestra que no se alteró nada más, pero no prueba la fecha, pues un reloj se puede ajustar. Para tener una fecha que otros puedan confirmar, deposite el archivo exportado en un registro público justo después de sellar. Código del sello: {hash}.',
  ],
  'prereg.relatorio.selo_quebrado': [
    'Sem um selo íntegro, nada aqui conta como pré-registrado. {detalhe}',
    'Without an intact seal, nothing here counts as pre-registered. {detalhe}',
    'Sin un sello íntegro, nada de esto cuenta como prerregistrado. {detalhe}',
  ],
  'prereg.rotulo.confirmatoria': [
    'Confirmatório: a hipótese {hipotese} está no plano selado desde {registrada} (UTC), pelo relógio do computador, e o que se sabe da análise condiz com o plano.',
    "Confirmatory: hypothesis {hipotese} has been in the sealed plan since {registrada} (UTC), by the computer's clock, and what is known of the analysis agrees with the plan.",
    'Confirmatorio: la hipótesis {hipotese} está en el plan sellado desde {registrada} (UTC), según el reloj del equipo, y lo que se sabe del análisis concuerda con el plan.',
  ],
  'prereg.rotulo.declarada_exploratoria': [
    'Exploratório: o próprio plano declara a hipótese {hipotese} como exploratória.',
    'Exploratory: the plan itself declares hypothesis {hipotese} exploratory.',
    'Exploratorio: el propio plan declara exploratoria la hipótesis {hipotese}.',
  ],
  'prereg.rotulo.nao_previsto': [
    'Exploratório: nenhuma hipótese do plano trata deste resultado.',
    'Exploratory: no hypothesis of the plan covers this result.',
    'Exploratorio: ninguna hipótesis del plan trata de este resultado.',
  ],
  'prereg.rotulo.nao_selado': [
    'Exploratório: o plano não foi selado e ainda podia mudar depois de vistos os resultados.',
    'Exploratory: the plan was not sealed and could still change after the results were seen.',
    'Exploratorio: el plan no se selló y aún podía cambiar después de ver los resultados.',
  ],
  'prereg.rotulo.outra_especificacao': [
    'Exploratório: a análise não usou as escolhas que o plano fixou para testar a hipótese {hipotese}.',
    'Exploratory: the analysis did not use the choices that the plan fixed for testing hypothesis {hipotese}.',
    'Exploratorio: el análisis no usó las opciones que el plan fijó para poner a prueba la hipótesis {hipotese}.',
  ],
  'prereg.rotulo.registrada_depois': [
    'Exploratório: a hipótese {hipotese}, como está escrita hoje, só entrou no plano em {registrada} (UTC), depois deste resultado, de {executada} (UTC).',
    'Exploratory: hypothesis {hipotese}, as it reads now, entered the plan only on {registrada} (UTC), after this result of {executada} (UTC).',
    'Exploratorio: la hipótesis {hipotese}, tal como está escrita hoy, entró en el plan el {registrada} (UTC), después de este resultado, del {executada} (UTC).',
  ],
  'prereg.rotulo.selo_quebrado': [
    'Exploratório: o plano foi alterado por fora depois de selado, e já não se sabe o que estava previsto.',
    'Exploratory: the plan was altered from outside after it was sealed, and what was planned can no longer be told.',
    'Exploratorio: el plan se alteró desde fuera después de sellarlo, y ya no se sabe qué estaba previsto.',
  ],
  'prereg.selo.ausente': [
    'O plano não tem selo: não há como saber se ele mudou.',
    'The plan has no seal: there is no way to tell whether it changed.',
    'El plan no tiene sello: no hay forma de saber si cambió.',
  ],
  'prereg.selo.confere': [
    'Nada mudou no plano desde que foi selado em {quando} (UTC), pelo relógio do computador, nem em suas emendas ({emendas}). Código do selo: {hash}.',
    "Nothing has changed in the plan since it was sealed on {quando} (UTC), by the computer's clock, nor in its amendments ({emendas}). Seal code: {hash}.",
    'Nada cambió en el plan desde que se selló el {quando} (UTC), según el reloj del equipo, ni en sus enmiendas ({emendas}). Código del sello: {hash}.',
  ],
  'prereg.selo.corrente_rompida': [
    'A emenda {indice} não continua o que vem antes dela: deveria trazer o código {esperado} e traz {encontrado}. Uma emenda pode ter sido retirada, trocada ou incluída depois.',
    'Amendment {indice} does not follow what comes before it: it should bear the code {esperado} and bears {encontrado}. An amendment may have been removed, replaced or inserted later.',
    'La enmienda {indice} no continúa lo que la precede: debería llevar el código {esperado} y lleva {encontrado}. Puede que se haya quitado, cambiado o añadido después una enmienda.',
  ],
  'prereg.selo.emenda_sem_selo': [
    'A emenda {indice} não tem selo: não há como saber se ela mudou.',
    'Amendment {indice} has no seal: there is no way to tell whether it changed.',
    'La enmienda {indice} no tiene sello: no hay forma de saber si cambió.',
  ],
  'prereg.selo.hora_trocada': [
    'A hora da emenda {indice} foi alterada: o selo é de {esperado} (UTC), e ao lado dele está {encontrado}.',
    'The time of amendment {indice} was altered: its seal is of {esperado} (UTC), and beside it stands {encontrado}.',
    'La hora de la enmienda {indice} se alteró: el sello es del {esperado} (UTC), y a su lado figura {encontrado}.',
  ],
  'prereg.selo.quebrado_emenda': [
    'A emenda {indice} foi alterada depois de selada: como está, seu código seria {esperado}, e o selo traz {encontrado}.',
    'Amendment {indice} was altered after it was sealed: as it stands its code would be {esperado}, and the seal bears {encontrado}.',
    'La enmienda {indice} se alteró después de sellarla: tal como está, su código sería {esperado}, y el sello lleva {encontrado}.',
  ],
  'prereg.selo.quebrado_plano': [
    'O plano foi alterado depois de selado: como está, seu código seria {esperado}, e o selo traz {encontrado}.',
    'The plan was altered after it was sealed: as it stands its code would be {esperado}, and the seal bears {encontrado}.',
    'El plan se alteró después de sellarlo: tal como está, su código sería {esperado}, y el sello lleva {encontrado}.',
  ],
})
