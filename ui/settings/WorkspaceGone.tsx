/*
 * Watches the workspace path and opens a dialog when its folder can't be read. The check runs when
 * the path changes and again on request; the dialog offers to look again, choose another folder or
 * put it off.
 */
import { useEffect, useState } from 'react'
import { api, Button, Modal, useI18n, useOneAtATime, useStore } from '../shell'
import { CodeBox } from './parts'
import { changeWorkspace } from './workspace'

/**
 * Asks what to do when the workspace folder isn't there, as when its drive is unplugged. Nothing is created in its
 * place unless the person chooses that.
 */
export function WorkspaceGone() {
  const { t } = useI18n()
  const path = useStore(({ settings }) => settings?.workspacePath)
  const [gone, setGone] = useState(false)
  const [looking, run] = useOneAtATime()
  useEffect(() => {
    // Putting it off only closes the dialog; this check doesn't run again until the path changes.
    isGone(path).then(setGone)
  }, [path])
  // Reads the path from the store, because the one in this closure is still the old one just after
  // a change.
  const look = async () => setGone(await isGone(useStore.getState().settings?.workspacePath))
  const chooseAnother = async () => {
    await changeWorkspace()
    // Looking again closes the dialog only if the folder now set is there, so a choice that
    // changed nothing leaves it open.
    await look()
  }

  return (
    <Modal
      open={gone}
      width="narrow"
      title={t('config.pastas.sumiu.titulo')}
      onClose={() => setGone(false)}
      footer={
        <>
          <Button variant="ghost" onClick={() => setGone(false)}>
            {t('config.pastas.sumiu.depois')}
          </Button>
          <Button disabled={looking} onClick={() => run(chooseAnother)}>
            {t('config.pastas.sumiu.escolher')}
          </Button>
          <Button variant="primary" loading={looking} onClick={() => run(look)}>
            {t('config.pastas.sumiu.procurar')}
          </Button>
        </>
      }
    >
      <p>{t('config.pastas.sumiu.texto')}</p>
      <CodeBox code={path ?? ''} />
      <p>{t('config.pastas.sumiu.conselho')}</p>
    </Modal>
  )
}

async function isGone(path: string | undefined): Promise<boolean> {
  if (!path) return false
  const answer = await api.fs.stat(path)
  // Only this code counts as gone; other failures don't raise the dialog, nor does an unset path.
  return !answer.ok && answer.code === 'EREAD'
}
