import type { TextKey } from '../../../shared/i18n'
import { copyText, t, useStore } from '../../shell'

/** Copies a text and says so; when the system refuses, it says that. */
export async function copy(text: string, title: TextKey, message: TextKey) {
  const { toast } = useStore.getState()
  const { ok } = await copyText(text)
  if (ok) toast({ kind: 'success', title: t(title), message: t(message) })
  else toast({ kind: 'error', title: t('dicom.copiar.falha'), message: t('dicom.copiar.falha_msg') })
}
