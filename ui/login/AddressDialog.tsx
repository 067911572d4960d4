/*
 * Lets the user edit, test and save the portal's address in a modal. The text lives in local state
 * and reaches the settings only through saveAddress, which normalises it, saves it and then reads
 * the store back to see that it was taken. Testing is a separate path that informs the user and
 * isn't required before saving. On success the toast comes first, then onSaved, then onClose.
 */
import { type KeyboardEvent, useState } from 'react'
import { DEFAULT_PORTAL_URL } from '../../shared/constants'
import {
  Alert,
  addressToSave,
  Button,
  checkPortal,
  Field,
  Modal,
  type PortalState,
  useI18n,
  useStore,
} from '../shell'

export interface AddressDialogProps {
  portalUrl: string
  onClose: () => void
  /**
   * Called after the store holds the new address and before onClose.
   */
  onSaved: () => void
}

export function AddressDialog({ portalUrl, onClose, onSaved }: AddressDialogProps) {
  const { t } = useI18n()
  // The prop is just the starting value: a later change of portalUrl doesn't replace what is being
  // typed.
  const [address, setAddress] = useState(portalUrl)
  const [error, setError] = useState<string | null>(null)
  const [saving, setSaving] = useState(false)
  const [test, setTest] = useState<PortalState>({ state: 'idle' })

  // Typing and the official-address button both come through here, so either one drops the error
  // and the test result on display.
  function edit(text: string) {
    setAddress(text)
    setError(null)
    setTest({ state: 'idle' })
  }

  async function testAddress() {
    if (!address.trim()) return setError(t('login.endereco.erro_vazio'))
    setTest({ state: 'checking' })
    // Tests the trimmed text, not the form that addressToSave would give it.
    setTest(await checkPortal(address.trim()))
  }

  async function saveAddress() {
    // Enter in the field calls this directly, past the disabled state of the button, so a second
    // save has to be stopped here.
    if (saving) return
    if (!address.trim()) return setError(t('login.endereco.erro_vazio'))
    // A falsy result means that the text can't be made into an address; otherwise this is the
    // exact form that is saved and compared below.
    const expected = addressToSave(address)
    if (!expected) return setError(t('login.endereco.erro_invalido'))
    setSaving(true)
    const saved = await useStore.getState().saveSettings({ portalUrl: expected })
    setSaving(false)
    // The dialog stays open with the typed text, and no error is set on the field here.
    if (!saved) return
    // A save can report success while the settings hold another address. Comparing with the store
    // catches that and shows the refusal instead of the success toast.
    if (useStore.getState().settings?.portalUrl !== expected)
      return setError(t('login.endereco.erro_recusado'))
    useStore.getState().toast({ kind: 'success', title: t('login.toast.endereco_salvo'), message: expected })
    onSaved()
    onClose()
  }

  // Does nothing during a save, so the modal can't be closed before the outcome is known.
  const close = () => saving || onClose()
  return (
    <Modal
      open
      title={t('login.endereco.titulo')}
      width="narrow"
      onClose={close}
      footer={
        <>
          <Button variant="ghost" disabled={saving} onClick={close}>
            {t('acao.cancelar')}
          </Button>
          <Button variant="primary" loading={saving} onClick={saveAddress}>
            {t('login.endereco.acao_salvar')}
          </Button>
        </>
      }
    >
      <div className="address-dialog">
        <p className="dim">{t('login.endereco.explicacao')}</p>
        <Field label={t('login.endereco.campo')} hint={t('login.endereco.dica')} error={error}>
          <input
            className="input mono"
            value={address}
            placeholder={DEFAULT_PORTAL_URL}
            aria-label={t('login.endereco.titulo')}
            spellCheck={false}
            // biome-ignore lint/a11y/noAutofocus: the dialog's one field
            autoFocus
            onChange={(event) => edit(event.target.value)}
            onKeyDown={(event: KeyboardEvent) => event.key === 'Enter' && saveAddress()}
          />
        </Field>
        <div className="buttons">
          <Button size="sm" loading={test.state === 'checking'} disabled={saving} onClick={testAddress}>
            {t('login.acao.testar_conexao')}
          </Button>
          <Button size="sm" variant="subtle" disabled={saving} onClick={() => edit(DEFAULT_PORTAL_URL)}>
            {t('login.endereco.usar_oficial')}
          </Button>
        </div>
        {test.state === 'ok' && (
          <Alert kind="success" title={t('login.endereco.ok_titulo')}>
            {test.version
              ? t('login.endereco.ok_versao', { versao: test.version })
              : t('login.endereco.ok_sem_versao')}
          </Alert>
        )}
        {test.state === 'fail' && (
          <Alert kind="error" title={t('login.endereco.falha_titulo')}>
            {test.message}
          </Alert>
        )}
      </div>
    </Modal>
  )
}
