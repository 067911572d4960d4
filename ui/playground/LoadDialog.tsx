/*
 * Asks under which name each queued file is to be loaded into the R session, one file at a time.
 * The queue, the name, its error and the loading flag live in the useLoading store; the dialog
 * shows the head of the queue and leaves the work to `carregar` and `cancelLoading`.
 */
import { MAX_OBJECT_NAME } from '../../shared/session'
import { Alert, Button, baseName, Field, Modal, useI18n } from '../shell'
import { cancelLoading, carregar, originalOf, useLoading } from './load'
import { isAlive, usePlayground } from './state'

/** Asks for the name of the object that a file is to become. */
export function LoadDialog() {
  // The input is keyed by path, so the next file in the queue gets a new element and autoFocus
  // takes effect again. Typing also clears the error left by the previous name.
  const { t, tn } = useI18n()
  const { queue, name, nameError, loading } = useLoading()
  // A session that is not alive blocks both ways to load, the button and the Enter key, but the
  // name stays editable.
  const alive = usePlayground(isAlive)
  // Trimmed before comparing, so " dados " matches an object called "dados". A match only brings
  // up a warning; it does not disable loading.
  const taken = usePlayground(({ session }) => session.objects.some((object) => object.name === name.trim()))
  // A file that waits for the command in execution must not keep anybody from interrupting that.
  const waits = usePlayground(({ runningSince }) => loading && runningSince !== null)
  // With three queued paths, `path` is the first and `others` holds two, so the notice counts two
  // more files and the cancel button takes its label for the remaining ones.
  const [path, ...others] = queue
  if (path === undefined || waits) return null
  return (
    <Modal
      open
      width="narrow"
      title={t('playground.carga.titulo')}
      onClose={cancelLoading}
      footer={
        <>
          <Button variant="ghost" disabled={loading} onClick={cancelLoading}>
            {t(others.length > 0 ? 'playground.carga.cancelar_restantes' : 'acao.cancelar')}
          </Button>
          <Button variant="primary" loading={loading} disabled={!alive} onClick={carregar}>
            {t('playground.carga.carregar')}
          </Button>
        </>
      }
    >
      <div className="load">
        <div>
          <b>{baseName(originalOf(path))}</b>
          <div className="small dim path">{originalOf(path)}</div>
        </div>
        {others.length > 0 && <Alert>{tn('playground.carga.restantes', others.length)}</Alert>}
        {!alive && (
          <Alert kind="warning" title={t('playground.carga.sessao_parada.titulo')}>
            {t('playground.carga.sessao_parada.texto')}
          </Alert>
        )}
        <Field label={t('playground.carga.nome')} hint={t('playground.carga.nome.dica')} error={nameError}>
          <input
            key={path}
            className="input mono"
            // biome-ignore lint/a11y/noAutofocus: the dialog asks for nothing else
            autoFocus
            spellCheck={false}
            maxLength={MAX_OBJECT_NAME}
            value={name}
            onChange={(event) => useLoading.setState({ name: event.target.value, nameError: null })}
            onKeyDown={(event) => event.key === 'Enter' && alive && carregar()}
          />
        </Field>
        {taken && !loading && (
          <Alert kind="warning">
            {t('playground.carga.nome_existe.antes')} <span className="mono">{name.trim()}</span>
            {t('playground.carga.nome_existe.depois')}
          </Alert>
        )}
      </div>
    </Modal>
  )
}
