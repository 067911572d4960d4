/*
 * Gives the two refusals for names that do not fit a BIDS dataset, an unknown data folder and an
 * unusable file extension, in Portuguese, English and Spanish.
 */
import { textos } from '../../familia'

/**
 * The extension includes its leading point and may have several parts, as `.nii.gz` shows. Both
 * placeholders stand inside quotation marks, so the rejected value is shown exactly where it
 * begins and ends.
 */
export default textos({
  'erro.publicavel.datatipo_desconhecido': [
    '"{datatipo}" não é uma pasta de dados do BIDS.',
    '"{datatipo}" is not a BIDS data folder.',
    '"{datatipo}" no es una carpeta de datos de BIDS.',
  ],
  'erro.publicavel.extensao_invalida': [
    'A extensão "{extensao}" não serve: use um ponto seguido de letras ou números, como .nii.gz.',
    'The extension "{extensao}" cannot be used: write a point followed by letters or digits, like .nii.gz.',
    'La extensión "{extensao}" no sirve: use un punto seguido de letras o números, como .nii.gz.',
  ],
})
