/*
 * Words the panel that chooses streamlines by the regions they run through, in Portuguese, English
 * and Spanish. The texts follow the work in order: regions come from a volume being painted or
 * from a NIfTI file of labels, each region gets a role, the streamlines that meet all the
 * conditions are counted, and the chosen ones are exported as TCK. Other entries explain why a
 * step cannot go on, such as a volume with no known place in the body or a file with missing
 * voxels. Counts and exports have separate wordings for a sample and for the whole file, so that a
 * number from a sample is not read as a total.
 */
import { textos } from '../../familia'

/**
 * The endings of papel and papel_dica name the same roles: excluir, incluir and terminar have both
 * a label and a hint, while nenhum has a label only, so code that looks up a hint by role must
 * leave nenhum out. Roles combine with “and”: if 120 streamlines run through one included region
 * and 80 through another, at most 80 can stay, which is why sozinha gives a region's count by
 * itself. In escopo_amostra, {desenhados} is the number drawn, {total} the number in the file and
 * {passo} the sampling step: 100,000 streamlines with a step of 10 leave about 10,000 drawn.
 */
export default textos({
  'tratos.regioes.abrindo': ['Abrindo', 'Opening', 'Abriendo'],
  'tratos.regioes.abrir': ['Abrir rótulos', 'Open labels', 'Abrir etiquetas'],
  'tratos.regioes.abrir_dica': [
    'Usar as regiões de um arquivo NIfTI de rótulos',
    'Use the regions of a NIfTI file of labels',
    'Usar las regiones de un archivo NIfTI de etiquetas',
  ],
  'tratos.regioes.ao_vivo': [
    'Ao vivo: acompanha o que é pintado nesse volume.',
    'Live: follows what is painted in that volume.',
    'En vivo: sigue lo que se pinta en ese volumen.',
  ],
  'tratos.regioes.construindo': [
    'Vendo por onde cada feixe passa',
    'Seeing where each streamline runs',
    'Viendo por dónde pasa cada trayecto',
  ],
  'tratos.regioes.contagem': [
    '{selecionados} de {total} feixes',
    '{selecionados} of {total} streamlines',
    '{selecionados} de {total} trayectos',
  ],
  'tratos.regioes.contexto': [
    'Mostrar os outros, em cinza',
    'Show the others, in grey',
    'Mostrar los demás, en gris',
  ],
  'tratos.regioes.contexto_dica': [
    'Os feixes que as regiões deixam de fora dão uma ideia do lugar',
    'The streamlines that the regions leave out give an idea of the place',
    'Los trayectos que las regiones dejan fuera dan una idea del lugar',
  ],
  'tratos.regioes.custo': [
    '{voxels} voxels · {mb} MB · índice {indice} ms · escolha {gesto} ms',
    '{voxels} voxels · {mb} MB · index {indice} ms · choice {gesto} ms',
    '{voxels} vóxeles · {mb} MB · índice {indice} ms · selección {gesto} ms',
  ],
  'tratos.regioes.de_arquivo': [
    'De um arquivo de rótulos.',
    'From a file of labels.',
    'De un archivo de etiquetas.',
  ],
  'tratos.regioes.erro_sem_rotulos': [
    'O arquivo não tem nenhum rótulo de 1 a 255.',
    'The file has no label from 1 to 255.',
    'El archivo no tiene ninguna etiqueta de 1 a 255.',
  ],
  'tratos.regioes.erro_tamanho': [
    'Faltam voxels: o arquivo tem menos do que o cabeçalho anuncia.',
    'Voxels are missing: the file holds fewer than its header says.',
    'Faltan vóxeles: el archivo tiene menos de los que anuncia la cabecera.',
  ],
  'tratos.regioes.erro_titulo': [
    'As regiões não puderam ser usadas',
    'The regions could not be used',
    'No se pudieron usar las regiones',
  ],
  'tratos.regioes.escopo_amostra': [
    'Só na amostra: {desenhados} dos {total} feixes do arquivo, 1 em cada {passo}. São trajetos calculados: o número não conta fibras.',
    'Of the sample only: {desenhados} of the {total} streamlines in the file, 1 in {passo}. They are computed paths: their number does not count fibres.',
    'Solo en la muestra: {desenhados} de los {total} trayectos del archivo, 1 de cada {passo}. Son trayectos calculados: su número no cuenta fibras.',
  ],
  'tratos.regioes.escopo_completo': [
    'De todos os {total} feixes do arquivo. São trajetos calculados: o número não conta fibras.',
    'Of all {total} streamlines in the file. They are computed paths: their number does not count fibres.',
    'De los {total} trayectos del archivo. Son trayectos calculados: su número no cuenta fibras.',
  ],
  'tratos.regioes.explicacao': [
    'Dê um papel a cada região: todas as condições valem juntas.',
    'Give each region a role: all conditions hold together.',
    'Dé un papel a cada región: todas las condiciones valen juntas.',
  ],
  'tratos.regioes.exportado': ['Feixes exportados', 'Streamlines exported', 'Trayectos exportados'],
  'tratos.regioes.exportado_amostra': [
    '{feixes} feixes de uma amostra: 1 em cada {passo} do arquivo',
    '{feixes} streamlines of a sample: 1 in {passo} of the file',
    '{feixes} trayectos de una muestra: 1 de cada {passo} del archivo',
  ],
  'tratos.regioes.exportado_texto': [
    '{feixes} feixes do arquivo inteiro',
    '{feixes} streamlines of the whole file',
    '{feixes} trayectos del archivo entero',
  ],
  'tratos.regioes.exportando': ['Exportando', 'Exporting', 'Exportando'],
  'tratos.regioes.exportar': ['Exportar TCK', 'Export TCK', 'Exportar TCK'],
  'tratos.regioes.exportar_dica': [
    'Gravar só os feixes escolhidos, no formato do MRtrix',
    'Save the chosen streamlines only, in the MRtrix format',
    'Guardar solo los trayectos elegidos, en el formato de MRtrix',
  ],
  'tratos.regioes.exportar_erro': [
    'Os feixes não foram exportados',
    'The streamlines were not exported',
    'No se exportaron los trayectos',
  ],
  'tratos.regioes.exportar_vazio': [
    'Nenhum feixe para exportar',
    'No streamlines to export',
    'Ningún trayecto que exportar',
  ],
  'tratos.regioes.filtro_nifti': ['Rótulos em NIfTI', 'Labels in NIfTI', 'Etiquetas en NIfTI'],
  'tratos.regioes.filtro_tck': ['Tractografia do MRtrix', 'MRtrix tractogram', 'Tractografía de MRtrix'],
  'tratos.regioes.fora_do_volume': [
    'Feixes que não passam por este volume: {n}',
    'Streamlines that do not run through this volume: {n}',
    'Trayectos que no pasan por este volumen: {n}',
  ],
  'tratos.regioes.limpar': ['Limpar papéis', 'Clear roles', 'Borrar papeles'],
  'tratos.regioes.mascara': [
    'De onde vêm as regiões',
    'Where the regions come from',
    'De dónde vienen las regiones',
  ],
  'tratos.regioes.palco_amostra': ['só na amostra', 'of the sample only', 'solo en la muestra'],
  'tratos.regioes.papel.excluir': ['Excluir', 'Exclude', 'Excluir'],
  'tratos.regioes.papel.incluir': ['Incluir', 'Include', 'Incluir'],
  'tratos.regioes.papel.nenhum': ['Não usar', 'Not used', 'No usar'],
  'tratos.regioes.papel.terminar': ['Terminar', 'End in', 'Terminar'],
  'tratos.regioes.papel_de': ['Papel de {regiao}', 'Role of {regiao}', 'Papel de {regiao}'],
  'tratos.regioes.papel_dica.excluir': [
    'ficam de fora os que passam por ela',
    'those that run through it are left out',
    'quedan fuera los que pasan por ella',
  ],
  'tratos.regioes.papel_dica.incluir': [
    'ficam só os que passam por ela',
    'only those that run through it stay',
    'quedan solo los que pasan por ella',
  ],
  'tratos.regioes.papel_dica.terminar': [
    'ficam só os que começam ou terminam nela',
    'only those that begin or end in it stay',
    'quedan solo los que empiezan o terminan en ella',
  ],
  'tratos.regioes.rotulo': ['Rótulo {id}', 'Label {id}', 'Etiqueta {id}'],
  'tratos.regioes.sem_geometria': [
    'O arquivo não diz onde o volume fica no corpo, e por isso nenhum feixe pode ser posto nele.',
    'The file does not say where the volume lies in the body, so no streamline can be placed in it.',
    'El archivo no dice dónde está el volumen en el cuerpo, así que ningún trayecto puede situarse en él.',
  ],
  'tratos.regioes.sem_geometria_titulo': [
    'Estas regiões não têm lugar',
    'These regions have no place',
    'Estas regiones no tienen lugar',
  ],
  'tratos.regioes.sem_papel': [
    'Nenhuma região escolhe feixes ainda',
    'No region chooses streamlines yet',
    'Ninguna región elige trayectos todavía',
  ],
  'tratos.regioes.sem_segmentos': [
    'Este volume ainda não tem regiões.',
    'This volume has no regions yet.',
    'Este volumen todavía no tiene regiones.',
  ],
  'tratos.regioes.sozinha': ['sozinha: {n} feixes', 'by itself: {n} streamlines', 'sola: {n} trayectos'],
  'tratos.regioes.titulo': ['Regiões', 'Regions', 'Regiones'],
  'tratos.regioes.vazia': [
    'nenhum feixe chega a ela',
    'no streamline comes near it',
    'ningún trayecto llega a ella',
  ],
  'tratos.regioes.vazio': [
    'Pinte regiões num volume aberto, ou abra um arquivo de rótulos, para escolher os feixes que passam por elas.',
    'Paint regions in an open volume, or open a file of labels, to choose the streamlines that run through them.',
    'Pinte regiones en un volumen abierto, o abra un archivo de etiquetas, para elegir los trayectos que pasan por ellas.',
  ],
})
