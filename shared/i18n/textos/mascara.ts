import { textos } from '../familia'

/** Masks and what models say of them. */
export default textos({
  'mascara.aviso.arredondados.outros': [
    '{n} voxels do arquivo não têm um número inteiro e foram arredondados: talvez não sejam rótulos.',
    '{n} voxels of the file hold no whole number and were rounded: they may be no labels.',
    '{n} vóxeles del archivo no tienen un número entero y se redondearon: quizá no sean etiquetas.',
  ],
  'mascara.aviso.arredondados.um': [
    '1 voxel do arquivo não tem um número inteiro e foi arredondado: talvez não seja um rótulo.',
    '1 voxel of the file holds no whole number and was rounded: it may be no label.',
    '1 vóxel del archivo no tiene un número entero y se redondeó: quizá no sea una etiqueta.',
  ],
  'mascara.aviso.descartados': [
    'Uma máscara guarda no máximo 255 rótulos, de 1 a 16.777.216. Ficaram de fora {quantos}, com {voxels} ao todo: {valores}.',
    'A mask holds at most 255 labels, from 1 to 16,777,216. Left out were {quantos}, with {voxels} in all: {valores}.',
    'Una máscara guarda como máximo 255 etiquetas, de 1 a 16.777.216. Quedaron fuera {quantos}, con {voxels} en total: {valores}.',
  ],
  'mascara.aviso.lados': [
    'A máscara diz onde fica o alto dela, e o exame não diz: um dos dois pode estar de cabeça para baixo. Confira se ela está sobre a estrutura certa.',
    'The mask says which way is up, and the scan doesn’t: one of them may be upside down. Check that the mask lies on the right structure.',
    'La máscara dice dónde está su parte de arriba, y el examen no: uno de los dos puede estar al revés. Compruebe que la máscara esté sobre la estructura correcta.',
  ],
  'mascara.aviso.desconhecidos': [
    'Valores fora da tabela do modelo ({quantos}): {valores}',
    'Values that the model’s table lacks ({quantos}): {valores}',
    'Valores fuera de la tabla del modelo ({quantos}): {valores}',
  ],
  'mascara.aviso.lesoes_agrupadas.outros': [
    '{n} lesões menores ficaram juntas no segmento da sua classe.',
    '{n} smaller lesions stay together in the segment of their class.',
    '{n} lesiones menores quedaron juntas en el segmento de su clase.',
  ],
  'mascara.aviso.lesoes_agrupadas.um': [
    '1 lesão menor ficou no segmento da sua classe.',
    '1 smaller lesion stays in the segment of its class.',
    '1 lesión menor quedó en el segmento de su clase.',
  ],
  'mascara.aviso.so_primeiro.outros': [
    'Só o primeiro volume do arquivo foi aberto. Ficaram de fora os outros {n}.',
    'Only the file’s first volume was opened. The other {n} were left out.',
    'Solo se abrió el primer volumen del archivo. Quedaron fuera los otros {n}.',
  ],
  'mascara.aviso.so_primeiro.um': [
    'Só o primeiro volume do arquivo foi aberto. O outro ficou de fora.',
    'Only the file’s first volume was opened. The other one was left out.',
    'Solo se abrió el primer volumen del archivo. El otro quedó fuera.',
  ],
  'mascara.decisao.pendente': ['pendente', 'pending', 'pendiente'],
  'mascara.editar.bloqueada': [
    'Chega travada, para nada mudar sem querer.',
    'It arrives locked, so that nothing changes by accident.',
    'Llega bloqueada, para que nada cambie sin querer.',
  ],
  'mascara.editar.botao': ['Editar como segmentos', 'Edit as segments', 'Editar como segmentos'],
  'mascara.editar.dica': [
    'Faz de cada rótulo um segmento, que se pode corrigir',
    'Makes each label a segment, which can be corrected',
    'Convierte cada etiqueta en un segmento, que se puede corregir',
  ],
  'mascara.editar.erro': [
    'Não foi possível abrir a proposta',
    'The proposal could not be opened',
    'No se pudo abrir la propuesta',
  ],
  'mascara.editar.motivo_continuo': [
    'Voxels com valores que não são inteiros: {quantos}. Rótulos são números inteiros.',
    'Voxels whose values are not whole numbers: {quantos}. Labels are whole numbers.',
    'Vóxeles con valores que no son enteros: {quantos}. Las etiquetas son números enteros.',
  ],
  'mascara.editar.motivo_muitos': [
    'O volume tem {quantos} valores diferentes. Uma máscara guarda no máximo 255 rótulos.',
    'The volume has {quantos} different values. A mask holds at most 255 labels.',
    'El volumen tiene {quantos} valores distintos. Una máscara guarda como máximo 255 etiquetas.',
  ],
  'mascara.editar.motivo_vazio': [
    'Nenhum voxel tem um rótulo.',
    'No voxel has a label.',
    'Ningún vóxel tiene una etiqueta.',
  ],
  'mascara.editar.pronta.outros': [
    '{n} segmentos de {arquivo}',
    '{n} segments from {arquivo}',
    '{n} segmentos de {arquivo}',
  ],
  'mascara.editar.pronta.um': [
    '1 segmento de {arquivo}',
    '1 segment from {arquivo}',
    '1 segmento de {arquivo}',
  ],
  'mascara.editar.recusa': [
    'A sobreposição não é um volume de rótulos',
    'The overlay is not a volume of labels',
    'La superposición no es un volumen de etiquetas',
  ],
  'mascara.gravar.derivado': [
    'A máscara corrigida será gravada como',
    'The corrected mask will be saved as',
    'La máscara corregida se guardará como',
  ],
  'mascara.gravar.lugar_confirmar': ['Gravar assim', 'Save it so', 'Guardar así'],
  'mascara.gravar.lugar_texto': [
    'Pelo cabeçalho, “{arquivo}” fica em outro lugar do corpo do que o volume. A máscara é gravada como se vê aqui, cada voxel sobre o mesmo voxel do volume. Confira antes se ela cobre o que deve.',
    'By its header, “{arquivo}” lies in another place of the body than the volume. The mask is saved as it is seen here, each voxel over the same voxel of the volume. Check first that it covers what it should.',
    'Según su encabezado, “{arquivo}” está en otro lugar del cuerpo que el volumen. La máscara se guarda como se ve aquí, cada vóxel sobre el mismo vóxel del volumen. Compruebe antes que cubre lo que debe.',
  ],
  'mascara.gravar.lugar_titulo': [
    'A máscara está no lugar certo?',
    'Is the mask in the right place?',
    '¿Está la máscara en el lugar correcto?',
  ],
  'mascara.gravar.proibida': [
    'Só em um projeto se pode gravar uma revisão. Importe esta pasta em “Meus dados”.',
    'A review can only be saved in a project. Import this folder in “My data”.',
    'Una revisión solo se puede guardar en un proyecto. Importe esta carpeta en “Mis datos”.',
  ],
  'mascara.gravar.protegida': [
    '{arquivo} é a proposta do modelo e fica como está. Escolha outro nome.',
    '{arquivo} is the model’s proposal and stays as it is. Choose another name.',
    '{arquivo} es la propuesta del modelo y se queda como está. Elija otro nombre.',
  ],
  'mascara.origem.manual': ['manual', 'manual', 'manual'],
  'mascara.origem.modelo': ['modelo', 'model', 'modelo'],
  'mascara.probabilidade.abrir': [
    'Abrir o mapa de probabilidade',
    'Open the probability map',
    'Abrir el mapa de probabilidad',
  ],
  'mascara.probabilidade.ajuda': [
    'Cada voxel diz quanto o modelo confia no que marcou, não a que parte pertence.',
    'Each voxel says how sure the model is of what it marked, not which part it belongs to.',
    'Cada vóxel indica cuánto confía el modelo en lo que marcó, no a qué parte pertenece.',
  ],
  'mascara.probabilidade.ausente': [
    'Não há mapa de probabilidade ao lado deste arquivo.',
    'There is no probability map beside this file.',
    'No hay mapa de probabilidad junto a este archivo.',
  ],
  'mascara.probabilidade.rotulo': ['Probabilidade', 'Probability', 'Probabilidad'],
  'mascara.proposta.arquivo': ['{arquivo}', '{arquivo}', '{arquivo}'],
  'mascara.proposta.sem_tabela': [
    'O nome do arquivo não é o de um modelo conhecido: os segmentos levam os valores como nomes.',
    'The file’s name is not that of a known model: the segments are named by their values.',
    'El nombre del archivo no es el de un modelo conocido: los segmentos llevan los valores como nombres.',
  ],
  'mascara.proposta.titulo': ['Proposta de {modelo}', 'Proposal by {modelo}', 'Propuesta de {modelo}'],
  'mascara.revisao.ausente': [
    'Aqui se revisa o que um modelo de IA propôs.',
    'This is where the proposals of AI models are reviewed.',
    'Aquí se revisa lo que propuso un modelo de IA.',
  ],
  'mascara.revisao.ausente.como': [
    'Para começar, escolha “Revisar” em um resultado, ou “Editar como segmentos” em uma sobreposição.',
    'To begin, choose “Review” in a result, or “Edit as segments” in an overlay.',
    'Para empezar, elija “Revisar” en un resultado, o “Editar como segmentos” en una superposición.',
  ],
  'mascara.revisao.sem_modelo.texto': [
    'Uma revisão registra qual modelo fez a proposta, e o nome deste arquivo não diz. Os segmentos podem ser corrigidos e gravados como máscara.',
    'A review records which model made the proposal, and the name of this file doesn’t say. The segments can be corrected and saved as a mask.',
    'Una revisión registra qué modelo hizo la propuesta, y el nombre de este archivo no lo dice. Los segmentos se pueden corregir y guardar como máscara.',
  ],
  'mascara.revisao.sem_modelo.titulo': [
    'De que modelo é, não se sabe',
    'Which model it is by is not known',
    'No se sabe de qué modelo es',
  ],
  'mascara.segmento.lesao': ['Lesão {n}', 'Lesion {n}', 'Lesión {n}'],
  'mascara.segmento.sobreposto': ['sobreposta', 'overlapping', 'solapada'],
  'mascara.segmento.sobreposto_dica': [
    'Contém outras estruturas ou está dentro de outra: os seus voxels contam em mais de uma linha',
    'Contains other structures or lies within another: its voxels count in more than one row',
    'Contiene otras estructuras o está dentro de otra: sus vóxeles cuentan en más de una fila',
  ],
  'mascara.tabela.decisao': ['Decisão', 'Decision', 'Decisión'],
  'mascara.tabela.origem': ['Origem', 'Origin', 'Origen'],
  'mascara.tabela.segmento': ['Estrutura', 'Structure', 'Estructura'],
  'mascara.tabela.sem_total': [
    'Há linhas que já somam outras: não some a coluna.',
    'Some rows already include others: don’t add up the column.',
    'Hay filas que ya incluyen otras: no sume la columna.',
  ],
  'mascara.tabela.titulo': [
    'Estruturas da proposta',
    'Structures of the proposal',
    'Estructuras de la propuesta',
  ],
  'mascara.tabela.volume': ['mL', 'mL', 'mL'],
  'mascara.tabela.voxels': ['Voxels', 'Voxels', 'Vóxeles'],
  'mascara.voxels.outros': ['{n} voxels', '{n} voxels', '{n} vóxeles'],
  'mascara.voxels.um': ['{n} voxel', '{n} voxel', '{n} vóxel'],
})
