import type { TextKey } from '../../../shared/i18n'
import { t } from '../../app'

export const TS_IMPLICIT_LE = '1.2.840.10008.1.2'
export const TS_EXPLICIT_LE = '1.2.840.10008.1.2.1'
export const TS_DEFLATED_LE = '1.2.840.10008.1.2.1.99'
export const TS_EXPLICIT_BE = '1.2.840.10008.1.2.2'

export type Decoding = 'native' | 'rle' | 'jpeg' | 'jpegls'

/** Each with its own sentence. */
type Refusal = 'refuse' | 'refuse wavelet' | 'refuse deflated'

type Name = TextKey & `dicom.meta.sintaxe.${string}`

const TRANSFER_SYNTAXES = new Map<string, [name: Name, handling: Decoding | Refusal]>([
  [TS_IMPLICIT_LE, ['dicom.meta.sintaxe.implicit_le', 'native']],
  [TS_EXPLICIT_LE, ['dicom.meta.sintaxe.explicit_le', 'native']],
  [TS_DEFLATED_LE, ['dicom.meta.sintaxe.deflated_le', 'refuse deflated']],
  [TS_EXPLICIT_BE, ['dicom.meta.sintaxe.explicit_be', 'native']],
  ['1.2.840.10008.1.2.5', ['dicom.meta.sintaxe.rle', 'rle']],
  ['1.2.840.10008.1.2.4.50', ['dicom.meta.sintaxe.jpeg_baseline', 'jpeg']],
  ['1.2.840.10008.1.2.4.51', ['dicom.meta.sintaxe.jpeg_extended', 'jpeg']],
  ['1.2.840.10008.1.2.4.53', ['dicom.meta.sintaxe.jpeg_full_progression', 'refuse']],
  ['1.2.840.10008.1.2.4.55', ['dicom.meta.sintaxe.jpeg_aritmetico', 'refuse']],
  ['1.2.840.10008.1.2.4.57', ['dicom.meta.sintaxe.jpeg_lossless', 'jpeg']],
  ['1.2.840.10008.1.2.4.70', ['dicom.meta.sintaxe.jpeg_lossless_p1', 'jpeg']],
  ['1.2.840.10008.1.2.4.80', ['dicom.meta.sintaxe.jpegls_lossless', 'jpegls']],
  ['1.2.840.10008.1.2.4.81', ['dicom.meta.sintaxe.jpegls_quase', 'jpegls']],
  ['1.2.840.10008.1.2.4.90', ['dicom.meta.sintaxe.jpeg2000_lossless', 'refuse wavelet']],
  ['1.2.840.10008.1.2.4.91', ['dicom.meta.sintaxe.jpeg2000', 'refuse wavelet']],
  ['1.2.840.10008.1.2.4.92', ['dicom.meta.sintaxe.jpeg2000_multi_lossless', 'refuse wavelet']],
  ['1.2.840.10008.1.2.4.93', ['dicom.meta.sintaxe.jpeg2000_multi', 'refuse wavelet']],
  ['1.2.840.10008.1.2.4.94', ['dicom.meta.sintaxe.jpip', 'refuse']],
  ['1.2.840.10008.1.2.4.95', ['dicom.meta.sintaxe.jpip_deflate', 'refuse']],
  ['1.2.840.10008.1.2.4.100', ['dicom.meta.sintaxe.mpeg2_main', 'refuse']],
  ['1.2.840.10008.1.2.4.101', ['dicom.meta.sintaxe.mpeg2_high', 'refuse']],
  ['1.2.840.10008.1.2.4.102', ['dicom.meta.sintaxe.mpeg4_avc', 'refuse']],
  ['1.2.840.10008.1.2.4.103', ['dicom.meta.sintaxe.mpeg4_avc_estereo', 'refuse']],
  ['1.2.840.10008.1.2.4.201', ['dicom.meta.sintaxe.htj2k_lossless', 'refuse wavelet']],
  ['1.2.840.10008.1.2.4.202', ['dicom.meta.sintaxe.htj2k_rpcl_lossless', 'refuse wavelet']],
  ['1.2.840.10008.1.2.4.203', ['dicom.meta.sintaxe.htj2k', 'refuse wavelet']],
])

/** Null when there is no decoder for the pixels. */
export function decodingOf(uid: string): Decoding | null {
  const handling = TRANSFER_SYNTAXES.get(uid)?.[1]
  return !handling || isRefusal(handling) ? null : handling
}

function isRefusal(handling: Decoding | Refusal): handling is Refusal {
  return handling.startsWith('refuse')
}

export function transferSyntaxName(uid: string): string {
  return t(TRANSFER_SYNTAXES.get(uid)?.[0] ?? 'dicom.meta.sintaxe.nao_catalogada')
}

/** Why the pixels can't be shown. */
export function unsupportedReasonFor(uid: string): string {
  const formato = transferSyntaxName(uid)
  switch (TRANSFER_SYNTAXES.get(uid)?.[1]) {
    case undefined:
      return t('erro.dicom.comprimido_sintaxe', { uid })
    case 'refuse deflated':
      return t('erro.dicom.comprimido_deflate')
    case 'refuse wavelet':
      return t('erro.dicom.comprimido_wavelet', { formato, uid })
    default:
      return t('erro.dicom.comprimido', { formato: `${formato} (${uid})` })
  }
}
