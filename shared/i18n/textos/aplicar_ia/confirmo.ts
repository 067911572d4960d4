import { textos } from '../../familia'

/** What a person affirms of files where nothing could be read. */
export default textos({
  'aplicar_ia.confirmo.entradas': [
    'Confirmo que os arquivos escolhidos são os que devem entrar.',
    'I confirm that the chosen files are the ones that should go in.',
    'Confirmo que los archivos elegidos son los que deben entrar.',
  ],
  'aplicar_ia.confirmo.modalidades': [
    'Confirmo que este arquivo é do tipo que o modelo lê.',
    'I confirm that this file is of the kind that the model reads.',
    'Confirmo que este archivo es del tipo que lee el modelo.',
  ],
  'aplicar_ia.confirmo.sequencias': [
    'Confirmo que cada arquivo escolhido é a sequência indicada ao lado dele.',
    'I confirm that each chosen file is the sequence stated beside it.',
    'Confirmo que cada archivo elegido es la secuencia indicada a su lado.',
  ],
  'aplicar_ia.confirmo.combinacoes': [
    'Confirmo que os arquivos escolhidos formam uma das combinações aceitas.',
    'I confirm that the chosen files form one of the accepted combinations.',
    'Confirmo que los archivos elegidos forman una de las combinaciones aceptadas.',
  ],
  'aplicar_ia.confirmo.mesmo_espaco': [
    'Confirmo que estes volumes estão na mesma grade, voxel a voxel.',
    'I confirm that these volumes lie on the same grid, voxel by voxel.',
    'Confirmo que estos volúmenes están en la misma cuadrícula, vóxel a vóxel.',
  ],
  'aplicar_ia.confirmo.sem_cranio': [
    'Confirmo que este volume está sem crânio.',
    'I confirm that this volume is without the skull.',
    'Confirmo que este volumen está sin cráneo.',
  ],
  'aplicar_ia.confirmo.resolucao_mm': [
    'Confirmo que o tamanho de voxel destes volumes é o exigido.',
    'I confirm that the voxel size of these volumes is the demanded one.',
    'Confirmo que el tamaño de vóxel de estos volúmenes es el exigido.',
  ],
  'aplicar_ia.confirmo.matriz': [
    'Confirmo que a matriz destes volumes é a exigida.',
    'I confirm that the matrix of these volumes is the demanded one.',
    'Confirmo que la matriz de estos volúmenes es la exigida.',
  ],
  'aplicar_ia.confirmo.espaco': [
    'Confirmo que estes volumes estão no espaço de referência exigido.',
    'I confirm that these volumes are in the demanded reference space.',
    'Confirmo que estos volúmenes están en el espacio de referencia exigido.',
  ],
  'aplicar_ia.confirmo.canais': [
    'Confirmo que este registro tem os canais que o modelo espera.',
    'I confirm that this recording has the channels that the model expects.',
    'Confirmo que este registro tiene los canales que el modelo espera.',
  ],
  'aplicar_ia.confirmo.taxa_hz': [
    'Confirmo que a taxa de amostragem deste registro é a exigida.',
    'I confirm that the sampling rate of this recording is the demanded one.',
    'Confirmo que la frecuencia de muestreo de este registro es la exigida.',
  ],
  'aplicar_ia.confirmo.janela_s': [
    'Confirmo que a duração do trecho é a que o modelo espera.',
    'I confirm that the stretch is as long as the model expects.',
    'Confirmo que la duración del tramo es la que el modelo espera.',
  ],
  'aplicar_ia.confirmo.montagem': [
    'Confirmo que a montagem de eletrodos deste registro é a exigida.',
    'I confirm that the electrode montage of this recording is the demanded one.',
    'Confirmo que el montaje de electrodos de este registro es el exigido.',
  ],
  'aplicar_ia.confirmo.ica': [
    'Confirmo que a decomposição por ICA já foi calculada para este registro.',
    'I confirm that the ICA decomposition of this recording has been computed.',
    'Confirmo que la descomposición por ICA ya se calculó para este registro.',
  ],
})
