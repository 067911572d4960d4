/*
 * Asks for a folder and a name and creates a project from them. The folder comes from the system's
 * chooser, which also suggests a name, and the button and the Enter key share one confirm
 * function. Errors stay in the dialog as long as it is open; a failure after it was closed is
 * reported outside it.
 */
import { useEffect, useRef, useState } from 'react'
import { MAX_PROJECT_NAME } from '../../shared/workspace'
import { Alert, api, Button, errorMessage, Field, Modal, tellFailure, useI18n, useOneAtATime } from '../shell'
import { createProject } from './projects'

/** Registers a folder as a project, under a name. */
export function NewProjectDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  // Null until a folder is chosen. The text box for it is read-only, so the chooser is the only
  // way to set it.
  const [newFolder, setNewFolder] = useState<string | null>(null)
  const [newName, setNewName] = useState('')
  const [newError, setNewError] = useState<string | null>(null)
  const [creating, run] = useOneAtATime()
  // The trimmed text is what gets checked and sent, while the box keeps the raw one; otherwise a
  // space typed between two words would vanish at once.
  const name = newName.trim()
  const nameBox = useRef<HTMLInputElement>(null)
  // Tells code that resumes after an await whether the dialog is still there. It is set in the
  // effect and not just at the start, because React's StrictMode runs the cleanup and the effect
  // once more in development, which would leave it false.
  const isOpen = useRef(false)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function chooseNewFolder() {
    try {
      const folder = await api.settings.chooseFolder(t('trabalho.novo.seletor_titulo'))
      // Closing the chooser without a choice changes nothing, so an earlier folder, name and error
      // all stay.
      if (!folder) return
      setNewFolder(folder)
      setNewError(null)
      // Fills in a name only when the box is blank, so typed text is kept. The updater form reads
      // the text as it is now, not as it was before the chooser opened. A folder without a usable
      // last part, such as "/", gives an empty name.
      setNewName((before) => (before.trim() ? before : (lastNameOf(folder) ?? '')))
      nameBox.current?.focus()
    } catch (error) {
      setNewError(errorMessage(error))
    }
  }

  const confirmCreate = () =>
    run(async () => {
      if (!newFolder) return setNewError(t('trabalho.novo.sem_pasta'))
      if (!name) return setNewError(t('trabalho.novo.sem_nome'))
      setNewError(null)
      try {
        await createProject(name, newFolder)
        // The dialog can be cancelled while the project is being created. The creation still goes
        // on, but the parent isn't told to close a second time.
        if (isOpen.current) onClose()
      } catch (error) {
        // An alert set on a closed dialog would never be seen, hence the other way of telling.
        if (isOpen.current) setNewError(errorMessage(error))
        else tellFailure('trabalho.novo.erro_titulo', error)
      }
    })

  return (
    <Modal
      open
      width="narrow"
      title={t('trabalho.acao.nova_pasta')}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {t('acao.cancelar')}
          </Button>
          <Button variant="primary" disabled={!newFolder || !name} loading={creating} onClick={confirmCreate}>
            {t('trabalho.novo.criar')}
          </Button>
        </>
      }
    >
      <div className="new-project">
        {newError ? (
          <Alert kind="error" title={t('trabalho.novo.erro_titulo')}>
            {newError}
          </Alert>
        ) : (
          <Alert>{t('trabalho.novo.aviso')}</Alert>
        )}
        <Field label={t('trabalho.novo.pasta_rotulo')} hint={t('trabalho.novo.pasta_dica')}>
          <span className="pick">
            <input
              className="input"
              readOnly
              value={newFolder ?? ''}
              title={newFolder ?? undefined}
              placeholder={t('trabalho.novo.pasta_placeholder')}
            />
            <Button onClick={chooseNewFolder}>{t('trabalho.novo.escolher')}</Button>
          </span>
        </Field>
        <Field label={t('trabalho.novo.nome_rotulo')} hint={t('trabalho.novo.nome_dica')}>
          <input
            ref={nameBox}
            className="input"
            // biome-ignore lint/a11y/noAutofocus: the dialog was opened to fill it in
            autoFocus
            maxLength={MAX_PROJECT_NAME}
            value={newName}
            placeholder={t('trabalho.novo.nome_placeholder')}
            aria-invalid={(newError !== null && !name) || undefined}
            onChange={({ target }) => setNewName(target.value)}
            onKeyDown={({ key }) => key === 'Enter' && newFolder && name && confirmCreate()}
          />
        </Field>
      </div>
    </Modal>
  )
}

/** "C:\\dados\\piloto\\" → "piloto" */
function lastNameOf(folder: string): string | undefined {
  // A separator at the end leaves an empty last part, which findLast skips. Both kinds of slash
  // count, and several in a row count as one.
  return folder.split(/[\\/]+/).findLast((name) => name !== '')
}
