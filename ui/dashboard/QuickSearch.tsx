/*
 * Holds the text and the modality of a search until the form is sent, then hands both to the
 * explore screen as parameters of the route. No search runs here.
 */
import { useState } from 'react'
import { MODALITIES } from '../../shared/constants'
import { Button, Field, navigate, ROUTES, SearchInput, Select, useI18n } from '../shell'

/** Begins a search of the public datasets, which goes on where they are explored. */
export function QuickSearch() {
  const { t } = useI18n()
  const [text, setText] = useState('')
  // Empty means no restriction; an option with an empty value gets the label "todas".
  const [modality, setModality] = useState('')
  return (
    <form
      className="find"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // Empty choices go as null: "  brain " without a modality gives q "brain" and modality
        // null, and a text of blanks gives null as well.
        navigate(ROUTES.explore, { q: text.trim() || null, modality: modality || null })
      }}
    >
      <Field label={t('painel.busca.rotulo')}>
        <SearchInput
          size="lg"
          value={text}
          onChange={setText}
          label={t('painel.busca.rotulo')}
          placeholder={t('painel.busca.placeholder')}
        />
      </Field>
      <Field label={t('painel.busca.modalidade')}>
        <Select
          className="large"
          label={t('painel.busca.modalidade_aria')}
          value={modality}
          options={MODALITIES.map(({ value }) => [value, t(`painel.modalidade.${value || 'todas'}`)])}
          onChange={setModality}
        />
      </Field>
      <Button type="submit" variant="primary" size="lg" title={t('painel.busca.enviar_titulo')}>
        {t('acao.buscar')}
      </Button>
      <p className="faint small">
        {t('painel.busca.dica_antes')} <kbd>Enter</kbd> {t('painel.busca.dica_depois')}
      </p>
    </form>
  )
}
