import { textos } from '../../familia'

/** Volumes that cannot be read. */
export default textos({
  'erro.nifti.cifti': [
    '"{nome}" é um arquivo CIFTI: traz valores por vértice do córtex e por região, não um volume. Separe-o em volume (NIfTI) e superfícies (GIFTI) e abra um deles.',
    '"{nome}" is a CIFTI file: it holds values by cortical vertex and by region, not a volume. Separate it into a volume (NIfTI) and surfaces (GIFTI), and open one of them.',
    '"{nome}" es un archivo CIFTI: contiene valores por vértice de la corteza y por región, no un volumen. Sepárelo en volumen (NIfTI) y superficies (GIFTI) y abra uno de ellos.',
  ],
  'erro.nifti.eixo_negativo': [
    'O cabeçalho de "{nome}" está danificado: declara {tamanho} voxels no eixo {eixo}. Copie o arquivo de novo da origem.',
    'The header of "{nome}" is damaged: it declares {tamanho} voxels along axis {eixo}. Copy the file again from its source.',
    'El encabezado de "{nome}" está dañado: declara {tamanho} vóxeles en el eje {eixo}. Copie el archivo de nuevo desde su origen.',
  ],
})
