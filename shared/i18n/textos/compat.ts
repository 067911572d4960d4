import { textos } from '../familia'

/** What a model demands of its files, what was found, and why a demand can't be told or isn't met. */
export default textos({
  'compat.exige.entradas': ['Pelo menos um arquivo', 'At least one file', 'Al menos un archivo'],
  'compat.exige.modalidades': ['Tipo de arquivo: {lista}', 'File type: {lista}', 'Tipo de archivo: {lista}'],
  'compat.exige.sequencias': [
    'Um volume de cada sequência: {lista}',
    'One volume of each sequence: {lista}',
    'Un volumen de cada secuencia: {lista}',
  ],
  'compat.exige.combinacoes': [
    'Uma destas combinações de sequências: {lista}',
    'One of these combinations of sequences: {lista}',
    'Una de estas combinaciones de secuencias: {lista}',
  ],
  'compat.exige.mesmo_espaco': [
    'Todos os volumes na mesma grade e posição',
    'All volumes on the same grid and in the same position',
    'Todos los volúmenes en la misma cuadrícula y posición',
  ],
  'compat.exige.sem_cranio': [
    'Encéfalo já extraído, sem crânio',
    'Brain already extracted, without the skull',
    'Encéfalo ya extraído, sin cráneo',
  ],
  'compat.exige.resolucao_mm': [
    'Voxels de {valor} mm nos três eixos',
    'Voxels of {valor} mm on all three axes',
    'Vóxeles de {valor} mm en los tres ejes',
  ],
  'compat.exige.matriz': [
    'Grade de {valor} voxels',
    'Grid of {valor} voxels',
    'Cuadrícula de {valor} vóxeles',
  ],
  'compat.exige.espaco': [
    'Volumes no espaço {valor}',
    'Volumes in {valor} space',
    'Volúmenes en el espacio {valor}',
  ],
  'compat.exige.canais_volume': [
    'Número de volumes: {valor}',
    'Number of volumes: {valor}',
    'Número de volúmenes: {valor}',
  ],
  'compat.exige.canais_sinal': [
    'Número de canais por registro: {valor}',
    'Number of channels in each recording: {valor}',
    'Número de canales por registro: {valor}',
  ],
  'compat.exige.taxa_hz': [
    'Taxa de amostragem de {valor} Hz',
    'Sampling rate of {valor} Hz',
    'Frecuencia de muestreo de {valor} Hz',
  ],
  'compat.exige.janela_s': [
    'Registro de pelo menos {valor} s',
    'Recording of at least {valor} s',
    'Registro de al menos {valor} s',
  ],
  'compat.exige.montagem': [
    'Eletrodos na montagem que o modelo espera',
    'Electrodes in the montage that the model expects',
    'Electrodos en el montaje que el modelo espera',
  ],
  'compat.exige.ica': [
    'Análise de componentes independentes (ICA) conforme o modelo pede',
    'Independent component analysis (ICA) as the model asks for it',
    'Análisis de componentes independientes (ICA) según pide el modelo',
  ],

  'compat.detectado.nenhum_arquivo': [
    'Nenhum arquivo foi escolhido',
    'No file has been chosen',
    'No se eligió ningún archivo',
  ],
  'compat.detectado.modalidades': ['{lista}', '{lista}', '{lista}'],
  'compat.detectado.precisa_converter': [
    'DICOM, a converter em NIfTI antes de usar: {arquivos}',
    'DICOM, to be converted to NIfTI before use: {arquivos}',
    'DICOM, por convertir a NIfTI antes de usar: {arquivos}',
  ],
  'compat.detectado.modalidade_fora': [
    'O modelo não lê: {arquivos}',
    'The model does not read: {arquivos}',
    'El modelo no lee: {arquivos}',
  ],
  'compat.detectado.sequencias_todas': ['{lista}', '{lista}', '{lista}'],
  'compat.detectado.sequencias_faltam': ['Faltam: {faltando}', 'Missing: {faltando}', 'Faltan: {faltando}'],
  'compat.detectado.combinacao_sobrando': [
    '{lista}, e além dela: {sobrando}',
    '{lista}, and besides it: {sobrando}',
    '{lista}, y además: {sobrando}',
  ],
  'compat.detectado.combinacao_ok': ['{lista}', '{lista}', '{lista}'],
  'compat.detectado.combinacao_perto': [
    'A mais próxima é {lista}; faltam: {faltando}',
    'The nearest is {lista}; missing: {faltando}',
    'La más cercana es {lista}; faltan: {faltando}',
  ],
  'compat.detectado.um_volume': ['Um só volume', 'A single volume', 'Un solo volumen'],
  'compat.detectado.nenhum_volume': ['Nenhum volume', 'No volume', 'Ningún volumen'],
  'compat.detectado.grade_diferente': [
    '{arquivo_a} tem a grade {grade_a}, e {arquivo_b} tem {grade_b}',
    '{arquivo_a} has the grid {grade_a}, and {arquivo_b} has {grade_b}',
    '{arquivo_a} tiene la cuadrícula {grade_a}, y {arquivo_b} tiene {grade_b}',
  ],
  'compat.detectado.voxel_diferente': [
    '{arquivo_a} tem voxels de {voxel_a} mm, e {arquivo_b}, de {voxel_b} mm',
    '{arquivo_a} has voxels of {voxel_a} mm, and {arquivo_b} of {voxel_b} mm',
    '{arquivo_a} tiene vóxeles de {voxel_a} mm, y {arquivo_b}, de {voxel_b} mm',
  ],
  'compat.detectado.afim_diferente': [
    '{arquivo_a} e {arquivo_b} estão em posições diferentes: a matriz difere em {rotacao}, e a translação, em {translacao} mm',
    '{arquivo_a} and {arquivo_b} are in different positions: the matrix differs by {rotacao}, and the translation by {translacao} mm',
    '{arquivo_a} y {arquivo_b} están en posiciones distintas: la matriz difiere en {rotacao}, y la traslación, en {translacao} mm',
  ],
  'compat.detectado.mesmo_espaco': [
    'Grade {grade}, voxels de {voxel} mm',
    'Grid {grade}, voxels of {voxel} mm',
    'Cuadrícula {grade}, vóxeles de {voxel} mm',
  ],
  'compat.detectado.com_cranio': [
    '{arquivo} ainda tem o crânio',
    '{arquivo} still has the skull',
    '{arquivo} todavía tiene el cráneo',
  ],
  'compat.detectado.sem_cranio_card': [
    '{arquivo} saiu do cartão {card}',
    '{arquivo} came out of the card {card}',
    '{arquivo} salió de la tarjeta {card}',
  ],
  'compat.detectado.fracao_nao_nula': [
    '{arquivo}: {percentual}% dos voxels não são zero',
    '{arquivo}: {percentual}% of the voxels are not zero',
    '{arquivo}: el {percentual}% de los vóxeles no es cero',
  ],
  'compat.detectado.resolucao': ['Em mm, {lista}', 'In mm, {lista}', 'En mm, {lista}'],
  'compat.detectado.matriz': ['{lista}', '{lista}', '{lista}'],
  'compat.detectado.espaco': ['{lista}', '{lista}', '{lista}'],
  'compat.detectado.canais_volume': [
    'Volumes escolhidos: {valor}',
    'Chosen volumes: {valor}',
    'Volúmenes elegidos: {valor}',
  ],
  'compat.detectado.canais_sinal': [
    'Canais em {arquivo}: {valor}',
    'Channels in {arquivo}: {valor}',
    'Canales en {arquivo}: {valor}',
  ],
  'compat.detectado.taxa_hz': ['{arquivo}: {valor} Hz', '{arquivo}: {valor} Hz', '{arquivo}: {valor} Hz'],
  'compat.detectado.duracao_s': ['{arquivo}: {valor} s', '{arquivo}: {valor} s', '{arquivo}: {valor} s'],

  'compat.motivo.sem_arquivo': [
    'Escolha um arquivo para que isto possa ser conferido.',
    'Choose a file so that this can be checked.',
    'Elija un archivo para poder comprobarlo.',
  ],
  'compat.motivo.sequencia_sobrando': [
    'Não se sabe a sequência de {arquivos}. Confirme que o modelo não precisa desses arquivos.',
    'The sequence of {arquivos} is not known. Confirm that the model does not need these files.',
    'No se conoce la secuencia de {arquivos}. Confirme que el modelo no necesita esos archivos.',
  ],
  'compat.motivo.sequencia_desconhecida': [
    'Não se sabe a sequência de {arquivos}, onde pode estar o que falta: {faltando}. Informe a sequência de cada arquivo.',
    'The sequence of {arquivos} is not known, and what is missing may be there: {faltando}. Say which sequence each file is.',
    'No se conoce la secuencia de {arquivos}, donde puede estar lo que falta: {faltando}. Indique la secuencia de cada archivo.',
  ],
  'compat.motivo.sequencia_falta': [
    'Acrescente os volumes que faltam: {faltando}.',
    'Add the missing volumes: {faltando}.',
    'Añada los volúmenes que faltan: {faltando}.',
  ],
  'compat.motivo.sem_peso_para_o_conjunto': [
    'O modelo não tem pesos para este conjunto de sequências. Retire {sobrando} ou complete outra combinação.',
    'The model has no weights for this set of sequences. Remove {sobrando} or complete another combination.',
    'El modelo no tiene pesos para este conjunto de secuencias. Quite {sobrando} o complete otra combinación.',
  ],
  'compat.motivo.sem_afim': [
    'Falta a posição ou a grade de {arquivos}. Confirme que todos os volumes estão alinhados.',
    'The position or the grid of {arquivos} is missing. Confirm that all volumes are aligned.',
    'Falta la posición o la cuadrícula de {arquivos}. Confirme que todos los volúmenes están alineados.',
  ],
  'compat.motivo.sem_cranio_sem_card': [
    '{arquivo} é dado como sem crânio, sem registro de como ele foi retirado: confira a imagem.',
    '{arquivo} is said to be without the skull, with no record of how it was removed: look at the image.',
    '{arquivo} figura sin cráneo, sin registro de cómo se retiró: revise la imagen.',
  ],
  'compat.motivo.sem_cranio_fundo_ruidoso': [
    'O ruído no fundo de {arquivo} não deixa medir se o crânio foi retirado: confira a imagem.',
    'Noise in the background of {arquivo} hides whether the skull was removed: look at the image.',
    'El ruido en el fondo de {arquivo} no deja medir si se retiró el cráneo: revise la imagen.',
  ],
  'compat.motivo.sem_cranio_fundo': [
    'Com {percentual}% dos voxels preenchidos, {arquivo} parece ainda ter o crânio: confira a imagem.',
    'With {percentual}% of its voxels filled, {arquivo} seems to still have the skull: look at the image.',
    'Con el {percentual}% de los vóxeles llenos, {arquivo} parece tener todavía el cráneo: revise la imagen.',
  ],
  'compat.motivo.sem_cranio_sem_procedencia': [
    'Nada registra que o crânio foi retirado de {arquivo}: confira a imagem.',
    'Nothing records that the skull was removed from {arquivo}: look at the image.',
    'Nada registra que se retirara el cráneo de {arquivo}: revise la imagen.',
  ],
  'compat.motivo.sem_medida': [
    'Nem todos os arquivos puderam ser medidos. Confira-os antes de continuar.',
    'Not all files could be measured. Check them before you go on.',
    'No se pudieron medir todos los archivos. Revíselos antes de continuar.',
  ],
  'compat.motivo.matriz_ilegivel': [
    'O catálogo pede a grade "{valor}", que não são três números. Confira na documentação do modelo.',
    'The catalogue asks for the grid "{valor}", which is not three numbers. Check the model\'s documentation.',
    'El catálogo pide la cuadrícula "{valor}", que no son tres números. Consulte la documentación del modelo.',
  ],
  'compat.motivo.espaco_ausente': [
    'Nem todos os volumes dizem em que espaço estão. Confirme-o antes de continuar.',
    'Not all volumes say which space they are in. Confirm it before you go on.',
    'No todos los volúmenes indican en qué espacio están. Confírmelo antes de continuar.',
  ],
  'compat.motivo.canais': [
    '{arquivo}: o modelo lê {exigido}, e o registro tem {detectado}. O cartão acha os canais pelo nome, se estiverem lá.',
    '{arquivo}: the model reads {exigido}, and the recording has {detectado}. The card finds the channels by their names if they are there.',
    '{arquivo}: el modelo lee {exigido}, y el registro tiene {detectado}. La tarjeta encuentra los canales por su nombre, si están.',
  ],
  'compat.motivo.montagem': [
    'O arquivo não diz como os eletrodos foram montados. Compare a montagem com a que o modelo espera.',
    'The file does not say how the electrodes were placed. Compare the montage with the one that the model expects.',
    'El archivo no indica cómo se colocaron los electrodos. Compare el montaje con el que espera el modelo.',
  ],
  'compat.motivo.ica': [
    'O arquivo não diz se passou por ICA. Confirme se o tratamento é o que o modelo pede.',
    'The file does not say whether it went through ICA. Confirm that it was treated as the model asks.',
    'El archivo no indica si pasó por ICA. Confirme que el tratamiento es el que pide el modelo.',
  ],

  'compat.sequencia.t1': ['T1', 'T1', 'T1'],
  'compat.sequencia.t1c': ['T1 com contraste', 'T1 with contrast', 'T1 con contraste'],
  'compat.sequencia.t2': ['T2', 'T2', 'T2'],
  'compat.sequencia.flair': ['FLAIR', 'FLAIR', 'FLAIR'],
  'compat.sequencia.t2star': ['T2*', 'T2*', 'T2*'],
  'compat.sequencia.pd': ['Densidade de prótons', 'Proton density', 'Densidad de protones'],
  'compat.sequencia.swi': ['SWI', 'SWI', 'SWI'],
  'compat.sequencia.adc': ['ADC', 'ADC', 'ADC'],
  'compat.sequencia.dwi': ['Difusão (DWI)', 'Diffusion (DWI)', 'Difusión (DWI)'],
  'compat.sequencia.bold': ['BOLD', 'BOLD', 'BOLD'],
  'compat.sequencia.ct': ['TC', 'CT', 'TC'],
  'compat.sequencia.pet': ['PET', 'PET', 'PET'],
})
