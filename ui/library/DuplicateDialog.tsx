/*
 * Turns an existing card or the bundled template into a new card under a title the person chooses.
 * `copyOf` and `copyOfTemplate` only describe the copy, and nothing is written until the dialog is
 * confirmed. Then `make` sends the request, the scripts are reloaded, and the new card opens in
 * the Lab by the id in the answer. A failed request leaves the dialog open with the title as
 * typed.
 */
import { useState } from 'react'
import type { RScriptMeta } from '../../shared/scripts'
import {
  Alert,
  api,
  Button,
  Field,
  Modal,
  openLab,
  type Translate,
  tellFailure,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'

/** A copy that is about to be made. */
export interface Copy {
  /** A card; without one, the copy starts from the smallest whole analysis. */
  sourceId?: string
  /**
   * Only the starting value of the title field, which the person may change before confirming.
   */
  title: string
  /** Told above the title. */
  note?: string
}

export function copyOf(t: Translate, card: RScriptMeta): Copy {
  return { sourceId: card.id, title: t('biblioteca.duplicar.titulo_copia', { titulo: card.title }) }
}

export function copyOfTemplate(t: Translate): Copy {
  const categoria = t('biblioteca.categoria.preparacao')
  return { title: t('biblioteca.modelo.titulo_padrao'), note: t('biblioteca.modelo.nota', { categoria }) }
}

/**
 * Without a source, the template is imported as raw text, only when it is needed, and its first
 * `#' title:` line is rewritten: with the title "Solo", whatever followed the colon becomes "
 * Solo". The replacement is a function so that a `$&` or `$1` in a title is kept as typed and not
 * read as a pattern.
 */
async function make({ sourceId }: Copy, title: string) {
  if (sourceId) return api.scripts.duplicate({ id: sourceId, title })
  const { default: template } = await import('../../r-library/template.R?raw')
  return api.scripts.create({ code: template.replace(/^(#' title:).*/m, (_, name) => `${name} ${title}`) })
}

export interface DuplicateDialogProps {
  copy: Copy
  onClose: () => void
}

/** Asks for the copy's title, makes the copy and opens it in the Lab. */
export function DuplicateDialog({ copy, onClose }: DuplicateDialogProps) {
  const { t } = useI18n()
  const [title, setTitle] = useState(copy.title)
  const [busy, run] = useOneAtATime()
  const ready = title.trim() !== ''
  // While the copy is being made the dialog can't be closed, so its outcome is still told here.
  const close = () => busy || onClose()

  const confirm = () =>
    run(async () => {
      if (!ready) return
      const answer = await make(copy, title.trim())
      if (!answer.ok) return tellFailure('biblioteca.toast.duplicar_erro', answer.error)
      const { reloadScripts, toast } = useStore.getState()
      // Awaited before the Lab is opened, so that the list has been asked for again by the time
      // the new id is used.
      await reloadScripts()
      onClose()
      toast({
        kind: 'success',
        title: t('biblioteca.toast.copia_criada.titulo'),
        message: t('biblioteca.toast.copia_criada.mensagem', { titulo: answer.data.title }),
      })
      openLab({ card: answer.data.id })
    })

  return (
    <Modal
      open
      width="narrow"
      title={t('biblioteca.duplicar.titulo')}
      onClose={close}
      footer={
        <>
          <Button variant="ghost" disabled={busy} onClick={close}>
            {t('acao.cancelar')}
          </Button>
          <Button variant="primary" loading={busy} disabled={!ready} onClick={confirm}>
            {t('biblioteca.duplicar.confirmar')}
          </Button>
        </>
      }
    >
      <div className="duplicate">
        {copy.note && <Alert title={t('biblioteca.duplicar.alerta_modelo')}>{copy.note}</Alert>}
        <Field label={t('biblioteca.duplicar.campo_titulo')} hint={t('biblioteca.duplicar.campo_dica')}>
          <input
            className="input"
            // biome-ignore lint/a11y/noAutofocus: the dialog opens to ask for it
            autoFocus
            value={title}
            maxLength={120}
            placeholder={t('biblioteca.duplicar.campo_placeholder')}
            onChange={({ target }) => setTitle(target.value)}
            onKeyDown={(event) => {
              // With a blank title, Enter is left alone, just as the confirm button is disabled.
              if (event.key !== 'Enter' || !ready) return
              event.preventDefault()
              confirm()
            }}
          />
        </Field>
        {copy.sourceId && <p className="faint small">{t('biblioteca.duplicar.rodape')}</p>}
      </div>
    </Modal>
  )
}
