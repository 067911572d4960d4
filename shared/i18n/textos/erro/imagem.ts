import { textos } from '../../familia'

/** Pictures that cannot be opened. */
export default textos({
  'erro.imagem.arquivo_grande': [
    'A imagem tem {tamanho}, e o limite para abrir é de {limite}. Reduza a imagem ou salve-a com mais compressão.',
    'The picture has {tamanho}, and the limit for opening one is {limite}. Make it smaller or save it with more compression.',
    'La imagen tiene {tamanho} y el límite para abrirla es de {limite}. Redúzcala o guárdela con más compresión.',
  ],
  'erro.imagem.arquivo_inacessivel': [
    'Não foi possível acessar "{arquivo}". Confira se o arquivo ainda existe e se você pode lê-lo.',
    'Could not reach "{arquivo}". Check that the file still exists and that you may read it.',
    'No se pudo acceder a "{arquivo}". Compruebe que el archivo aún existe y que puede leerlo.',
  ],
  'erro.imagem.arquivo_vazio': [
    'O arquivo da imagem está vazio.',
    "The picture's file is empty.",
    'El archivo de la imagen está vacío.',
  ],
  'erro.imagem.caminho_invalido': [
    'O caminho da imagem não é válido.',
    "The picture's path is not valid.",
    'La ruta de la imagen no es válida.',
  ],
  'erro.imagem.conteudo_tiff': [
    'O conteúdo do arquivo é TIFF, que precisa ser convertido antes de abrir. Converta-o para PNG ou JPEG.',
    'The file contains TIFF, which has to be converted before opening. Convert it to PNG or JPEG.',
    'El contenido del archivo es TIFF, que debe convertirse antes de abrirlo. Conviértalo a PNG o JPEG.',
  ],
  'erro.imagem.formato_nao_suportado': [
    'O formato ".{extensao}" não é aberto como imagem. Use PNG, JPEG, GIF, BMP, WebP ou SVG.',
    'The format ".{extensao}" does not open as a picture. Use PNG, JPEG, GIF, BMP, WebP or SVG.',
    'El formato ".{extensao}" no se abre como imagen. Use PNG, JPEG, GIF, BMP, WebP o SVG.',
  ],
  'erro.imagem.formato_ico': ['Ícone do Windows (.ico)', 'Windows icon (.ico)', 'Icono de Windows (.ico)'],
  'erro.imagem.formato_svgz': ['SVG compactado (.svgz)', 'Compressed SVG (.svgz)', 'SVG comprimido (.svgz)'],
  'erro.imagem.leitura_falhou': [
    'Não foi possível ler a imagem: {detalhe}',
    'Could not read the picture: {detalhe}',
    'No se pudo leer la imagen: {detalhe}',
  ],
  'erro.imagem.nao_e_arquivo': [
    'O caminho indicado não é um arquivo de imagem.',
    'The given path is not a picture file.',
    'La ruta indicada no es un archivo de imagen.',
  ],
  'erro.imagem.precisa_conversao': [
    'Imagens {formato} precisam ser convertidas antes de abrir. Converta o arquivo para PNG ou JPEG.',
    'Pictures of the type {formato} have to be converted before opening. Convert the file to PNG or JPEG.',
    'Las imágenes {formato} deben convertirse antes de abrirlas. Convierta el archivo a PNG o JPEG.',
  ],
  'erro.imagem.sem_extensao': [
    'O arquivo não tem extensão, e por isso não se sabe que tipo de imagem é. Use PNG, JPEG, GIF, BMP, WebP ou SVG.',
    'The file has no extension, so the type of picture is unknown. Use PNG, JPEG, GIF, BMP, WebP or SVG.',
    'El archivo no tiene extensión, por lo que no se sabe qué tipo de imagen es. Use PNG, JPEG, GIF, BMP, WebP o SVG.',
  ],
})
