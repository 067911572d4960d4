import { textos } from '../../familia'

/** The models' weights that this machine keeps. */
export default textos({
  'modelos.config.titulo': ['Modelos guardados', 'Stored models', 'Modelos guardados'],
  'modelos.config.descricao': [
    'O peso de um modelo é baixado uma vez e fica neste computador. Os grandes ocupam alguns gigabytes.',
    'The weight of a model is downloaded once and stays on this computer. Large ones take several gigabytes.',
    'El peso de un modelo se descarga una vez y queda en este equipo. Los grandes ocupan varios gigabytes.',
  ],
  'modelos.config.ocupacao_dica': [
    'Espaço que os modelos ocupam agora',
    'Space that the models take now',
    'Espacio que ocupan los modelos ahora',
  ],
  'modelos.config.lendo': ['Lendo os modelos…', 'Reading the models…', 'Leyendo los modelos…'],
  'modelos.config.erro_titulo': [
    'Os modelos não puderam ser lidos',
    'The models could not be read',
    'No se pudieron leer los modelos',
  ],
  'modelos.config.vazio.titulo': ['Nenhum modelo guardado', 'No stored model', 'Ningún modelo guardado'],
  'modelos.config.vazio.texto': [
    'Os que você baixar aparecem aqui.',
    'The ones that you download appear here.',
    'Los que usted descargue aparecen aquí.',
  ],
  'modelos.config.coluna.modelo': ['Modelo', 'Model', 'Modelo'],
  'modelos.config.coluna.ocupa': ['Ocupa', 'Takes', 'Ocupa'],
  'modelos.config.coluna.licenca': ['Licença', 'Licence', 'Licencia'],
  'modelos.config.baixando': ['{pct}% de {total}', '{pct}% of {total}', '{pct}% de {total}'],
  'modelos.config.abrir_pasta': [
    'Abrir a pasta dos modelos',
    'Open the models folder',
    'Abrir la carpeta de los modelos',
  ],
  'modelos.config.rodape.um': [
    '{n} modelo, {tamanho} no total.',
    '{n} model, {tamanho} in all.',
    '{n} modelo, {tamanho} en total.',
  ],
  'modelos.config.rodape.outros': [
    '{n} modelos, {tamanho} no total.',
    '{n} models, {tamanho} in all.',
    '{n} modelos, {tamanho} en total.',
  ],
  'modelos.config.rodape_vazio': [
    'Os modelos não ocupam espaço neste computador.',
    'Models take no space on this computer.',
    'Los modelos no ocupan espacio en este equipo.',
  ],
  'modelos.config.remover.titulo': ['Remover este modelo?', 'Remove this model?', '¿Quitar este modelo?'],
  'modelos.config.remover.mensagem': [
    '“{titulo}” libera {tamanho}.',
    '“{titulo}” frees {tamanho}.',
    '“{titulo}” libera {tamanho}.',
  ],
  'modelos.config.remover.nota': [
    'As execuções feitas com ele ficam. Para usá-lo de novo, será preciso baixá-lo outra vez.',
    'Runs made with it stay. To use it again, you will have to download it once more.',
    'Las ejecuciones hechas con él quedan. Para volver a usarlo, habrá que descargarlo otra vez.',
  ],
  'modelos.config.remover.removendo': ['Removendo…', 'Removing…', 'Quitando…'],
  'modelos.config.remover_dica': [
    'Apagar o peso e liberar {tamanho}',
    'Delete the weight and free {tamanho}',
    'Borrar el peso y liberar {tamanho}',
  ],
  'modelos.config.remover_erro': [
    'O modelo não foi removido',
    'The model was not removed',
    'El modelo no se quitó',
  ],
  'modelos.config.removido.titulo': ['Modelo removido', 'Model removed', 'Modelo quitado'],
  'modelos.config.removido.mensagem': [
    '“{titulo}” liberou {tamanho}.',
    '“{titulo}” freed {tamanho}.',
    '“{titulo}” liberó {tamanho}.',
  ],
})
