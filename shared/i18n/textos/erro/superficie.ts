import { textos } from '../../familia'

/** Surfaces, and maps on them, that cannot be read. */
export default textos({
  'erro.superficie.bloco_ausente': [
    'Falta o arquivo "{nome}" ao lado da malha. Copie a pasta inteira da malha.',
    'The file "{nome}" is missing beside the mesh. Copy the whole folder of the mesh.',
    'Falta el archivo "{nome}" junto a la malla. Copie la carpeta completa de la malla.',
  ],
  'erro.superficie.bloco_grande': [
    'O arquivo "{nome}" tem {bytes} bytes, mais do que cabe numa malha. Use uma superfície com menos vértices.',
    'The file "{nome}" has {bytes} bytes, more than a mesh may have. Use a surface with fewer vertices.',
    'El archivo "{nome}" tiene {bytes} bytes, más de lo que admite una malla. Use una superficie con menos vértices.',
  ],
  'erro.superficie.bloco_leitura_falhou': [
    'Não foi possível ler o arquivo "{nome}" da malha: {detalhe}',
    'Could not read the file "{nome}" of the mesh: {detalhe}',
    'No se pudo leer el archivo "{nome}" de la malla: {detalhe}',
  ],
  'erro.superficie.bloco_nome_invalido': [
    'A malha aponta para um arquivo fora da própria pasta: "{nome}".',
    'The mesh points to a file outside its own folder: "{nome}".',
    'La malla apunta a un archivo fuera de su propia carpeta: "{nome}".',
  ],
  'erro.superficie.caminho_invalido': [
    'O caminho da superfície não é válido.',
    "The surface's path is not valid.",
    'La ruta de la superficie no es válida.',
  ],
  'erro.superficie.faces_demais': [
    'A malha tem {triangulos} triângulos, e o limite é de {limite}. Simplifique a superfície antes de abri-la.',
    'The mesh has {triangulos} triangles, and the limit is {limite}. Simplify the surface before opening it.',
    'La malla tiene {triangulos} triángulos y el límite es de {limite}. Simplifique la superficie antes de abrirla.',
  ],
  'erro.superficie.faces_incompletas': [
    'A malha está incompleta: para {triangulos} triângulos são esperados {esperados} índices, e há {indices}. Gere ou copie a malha de novo.',
    'The mesh is incomplete: {triangulos} triangles need {esperados} indices, and there are {indices}. Create or copy the mesh again.',
    'La malla está incompleta: para {triangulos} triángulos se esperan {esperados} índices y hay {indices}. Genere o copie la malla de nuevo.',
  ],
  'erro.superficie.indice_invalido': [
    'A malha está danificada: um triângulo usa o vértice {indice}, e o último é o {maximo}. Gere ou copie a malha de novo.',
    'The mesh is damaged: a triangle uses vertex {indice}, and the last one is {maximo}. Create or copy the mesh again.',
    'La malla está dañada: un triángulo usa el vértice {indice} y el último es el {maximo}. Genere o copie la malla de nuevo.',
  ],
  'erro.superficie.leitura_falhou': [
    'Não foi possível ler a superfície: {detalhe}',
    'Could not read the surface: {detalhe}',
    'No se pudo leer la superficie: {detalhe}',
  ],
  'erro.superficie.manifesto_ausente': [
    'O arquivo "malha.json", que descreve a malha, não foi encontrado.',
    'The file "malha.json", which describes the mesh, was not found.',
    'No se encontró el archivo "malha.json", que describe la malla.',
  ],
  'erro.superficie.manifesto_grande': [
    'O arquivo "malha.json" é grande demais para descrever uma malha.',
    'The file "malha.json" is too large to describe a mesh.',
    'El archivo "malha.json" es demasiado grande para describir una malla.',
  ],
  'erro.superficie.manifesto_ilegivel': [
    'Não foi possível ler o arquivo "malha.json": {detalhe}',
    'Could not read the file "malha.json": {detalhe}',
    'No se pudo leer el archivo "malha.json": {detalhe}',
  ],
  'erro.superficie.manifesto_nao_json': [
    'O arquivo "malha.json" não descreve uma malha.',
    'The file "malha.json" does not describe a mesh.',
    'El archivo "malha.json" no describe una malla.',
  ],
  'erro.superficie.overlay_ausente': [
    'O arquivo "{arquivo}" não traz nenhum mapa por vértice.',
    'The file "{arquivo}" holds no map with a value for each vertex.',
    'El archivo "{arquivo}" no contiene ningún mapa por vértice.',
  ],
  'erro.superficie.overlay_caminho_invalido': [
    'O caminho do mapa por vértice não é válido.',
    "The vertex map's path is not valid.",
    'La ruta del mapa por vértice no es válida.',
  ],
  'erro.superficie.overlay_grande': [
    'O mapa tem {valores} valores, e o limite é de {limite}.',
    'The map has {valores} values, and the limit is {limite}.',
    'El mapa tiene {valores} valores y el límite es de {limite}.',
  ],
  'erro.superficie.overlay_incompativel': [
    'O mapa "{nome}" tem {valores} valores, e a superfície tem {vertices} vértices. Escolha um mapa feito para esta superfície.',
    'The map "{nome}" has {valores} values, and the surface has {vertices} vertices. Choose a map made for this surface.',
    'El mapa "{nome}" tiene {valores} valores y la superficie tiene {vertices} vértices. Elija un mapa hecho para esta superficie.',
  ],
  'erro.superficie.overlay_leitura_falhou': [
    'Não foi possível ler o mapa por vértice: {detalhe}',
    'Could not read the vertex map: {detalhe}',
    'No se pudo leer el mapa por vértice: {detalhe}',
  ],
  'erro.superficie.sem_faces': [
    'O arquivo "malha.json" não diz quantos triângulos a malha tem.',
    'The file "malha.json" does not say how many triangles the mesh has.',
    'El archivo "malha.json" no indica cuántos triángulos tiene la malla.',
  ],
  'erro.superficie.sem_vertices': [
    'O arquivo "malha.json" não diz quantos vértices a malha tem.',
    'The file "malha.json" does not say how many vertices the mesh has.',
    'El archivo "malha.json" no indica cuántos vértices tiene la malla.',
  ],
  'erro.superficie.tipo_inesperado': [
    'O arquivo "{arquivo}" não é uma superfície: a conversão dele deu outro tipo de dado ({tipo}).',
    'The file "{arquivo}" is not a surface: its conversion gave another kind of data ({tipo}).',
    'El archivo "{arquivo}" no es una superficie: su conversión dio otro tipo de dato ({tipo}).',
  ],
  'erro.superficie.vertices_demais': [
    'A malha tem {vertices} vértices, e o limite é de {limite}. Simplifique a superfície antes de abri-la.',
    'The mesh has {vertices} vertices, and the limit is {limite}. Simplify the surface before opening it.',
    'La malla tiene {vertices} vértices y el límite es de {limite}. Simplifique la superficie antes de abrirla.',
  ],
  'erro.superficie.vertices_incompletos': [
    'A malha está incompleta: para {vertices} vértices são esperadas {esperados} coordenadas, e há {valores}. Gere ou copie a malha de novo.',
    'The mesh is incomplete: {vertices} vertices need {esperados} coordinates, and there are {valores}. Create or copy the mesh again.',
    'La malla está incompleta: para {vertices} vértices se esperan {esperados} coordenadas y hay {valores}. Genere o copie la malla de nuevo.',
  ],
})
