/*
 * Edits the reviewer's name and e-mail and keeps them in local storage through the shell's
 * helpers. The fields and a saved flag share one state object: it is filled from storage at first,
 * any typing clears the flag, and a successful save sets it again. The warning and the confirming
 * tag both hang on that flag together with a name that isn't blank.
 */
import { useState } from 'react'
import {
  Alert,
  armazem,
  Button,
  emailPlausivel,
  Field,
  forgetReviewer,
  gravarRevisor,
  lerRevisor,
  Section,
  Tag,
  tellFailure,
  useI18n,
  useStore,
} from '../shell'

/**
 * Bounds what can be typed or pasted into either field; the browser doesn't cut a longer value
 * that comes from the state.
 */
const MAX_LENGTH = 200

/** Edits the name that this machine's mask reviews carry. */
export function RevisorCard() {
  const { t } = useI18n()
  // The function form reads storage once, on the first render, and not at each keystroke. With no
  // reviewer stored, both fields start empty and unsaved.
  const [{ nome, email, saved }, setState] = useState(() => {
    const revisor = lerRevisor(armazem())
    return { nome: revisor?.nome ?? '', email: revisor?.email ?? '', saved: revisor !== null }
  })
  // A name of spaces alone counts as none, which disables saving and keeps the warning up.
  const named = nome.trim() !== ''
  const plausible = emailPlausivel(email)

  function save() {
    // On failure the state is left alone, so the typed text remains and still shows as unsaved.
    if (!gravarRevisor(armazem(), { nome, email }))
      return tellFailure('config.revisor.erro.titulo', t('config.revisor.erro.texto'))
    // Replaces the whole object, since this setter doesn't merge; every caller must pass all three
    // values.
    setState({ nome, email, saved: true })
    useStore.getState().toast({
      kind: 'success',
      title: t('config.revisor.toast.titulo'),
      message: t('config.revisor.toast.texto', { nome: nome.trim() }),
    })
  }

  // Acts at once on storage and fields alike, without asking. The flag falls too, so the warning
  // returns.
  function clear() {
    forgetReviewer(armazem())
    setState({ nome: '', email: '', saved: false })
  }

  return (
    <Section icon="✍️" title={t('config.revisor.titulo')}>
      <p className="dim">{t('config.revisor.texto')}</p>
      {!(saved && named) && (
        <Alert kind="warning" title={t('config.revisor.falta.titulo')}>
          {t('config.revisor.falta.texto')}
        </Alert>
      )}
      <div className="fields">
        <Field label={t('config.revisor.nome')} hint={t('config.revisor.nome_dica')}>
          <input
            className="input"
            maxLength={MAX_LENGTH}
            value={nome}
            onChange={(event) => setState({ nome: event.target.value, email, saved: false })}
          />
        </Field>
        <Field
          label={t('config.revisor.email')}
          hint={t('config.revisor.email_dica')}
          error={plausible ? null : t('config.revisor.email_invalido')}
        >
          <input
            className="input"
            type="email"
            maxLength={MAX_LENGTH}
            value={email}
            onChange={(event) => setState({ nome, email: event.target.value, saved: false })}
          />
        </Field>
      </div>
      <div className="actions">
        <Button variant="primary" disabled={!named || !plausible} onClick={save}>
          {t('config.revisor.gravar')}
        </Button>
        <Button variant="subtle" onClick={clear}>
          {t('config.revisor.limpar')}
        </Button>
        {saved && named && <Tag variant="ok">{t('config.revisor.gravado')}</Tag>}
      </div>
      <p className="small faint">{t('config.revisor.onde')}</p>
    </Section>
  )
}
