/*
 * Shows an assistant's answer as a proposed card and offers three ways on: save it, copy its code
 * or discard it. The answer comes in as a prop, while the saving flag is read from the assistant's
 * store, so the buttons follow a save while it runs. Saving and discarding act on that store;
 * copying touches the clipboard and a local flag that changes the button's label for a moment.
 */
import { useState } from 'react'
import type { AssistantReply } from '../../../shared/assistant'
import { Alert, Button, copyText, Scroll, Tag, tellFailure, useI18n } from '../../shell'
import { salvarComoCard, useAssistente } from './state'

const COPIED_MS = 1600

/** The answered card, to be read before anything is done with it. */
export function Proposal({ resposta }: { resposta: AssistantReply }) {
  const { t } = useI18n()
  const isSaving = useAssistente((state) => state.salvandoCartao)
  const [copied, setCopied] = useState(false)
  const { titulo, resumo, avisos, explicacao, pacotes, code, provider, model } = resposta

  async function copy() {
    const answer = await copyText(code)
    // copyText reports a failure in its result, so a failed copy ends here and the label never
    // claims success.
    if (!answer.ok) return tellFailure('laboratorio.assistente.resposta.copiar_erro', answer.error)
    setCopied(true)
    setTimeout(() => setCopied(false), COPIED_MS)
  }

  // Summary, warnings, explanation and packages leave out their headings too when they are empty.
  // The explanation is cut at blank lines, so a single line break stays inside its paragraph.
  // Discarding is disabled during a save, which clears cartao itself once the new card has been
  // opened.
  return (
    <section>
      <div className="section-head">
        <h2>{t('laboratorio.assistente.resposta.titulo')}</h2>
        <span className="spacer" />
        <Tag variant="violet" title={t('laboratorio.assistente.resposta.gerado_por')}>
          {model ? `${provider} · ${model}` : provider}
        </Tag>
      </div>
      <h3 className="proposed">{titulo}</h3>
      {resumo && <p>{resumo}</p>}
      {avisos.length > 0 && (
        <Alert kind="warning" title={t('laboratorio.assistente.resposta.avisos')}>
          <ul className="bullets">
            {avisos.map((aviso) => (
              <li key={aviso}>{aviso}</li>
            ))}
          </ul>
        </Alert>
      )}
      {explicacao && (
        <>
          <h3>{t('laboratorio.assistente.resposta.explicacao')}</h3>
          {explicacao.split(/\n{2,}/).map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </>
      )}
      {pacotes.length > 0 && (
        <>
          <h3>{t('laboratorio.assistente.resposta.pacotes')}</h3>
          <div className="tags">
            {pacotes.map((pacote) => (
              <Tag key={pacote}>{pacote}</Tag>
            ))}
          </div>
        </>
      )}
      <h3>{t('laboratorio.assistente.resposta.codigo')}</h3>
      <Scroll as="pre" className="block">
        {code}
      </Scroll>
      <p className="small faint">{t('laboratorio.assistente.resposta.nota')}</p>
      <div className="actions">
        <Button
          variant="primary"
          icon="💾"
          loading={isSaving}
          title={t('laboratorio.assistente.resposta.salvar.dica')}
          onClick={salvarComoCard}
        >
          {t('laboratorio.assistente.resposta.salvar')}
        </Button>
        <Button icon="📋" onClick={copy}>
          {t(copied ? 'laboratorio.assistente.resposta.copiado' : 'laboratorio.assistente.resposta.copiar')}
        </Button>
        <Button variant="subtle" disabled={isSaving} onClick={() => useAssistente.setState({ cartao: null })}>
          {t('laboratorio.assistente.resposta.descartar')}
        </Button>
      </div>
    </section>
  )
}
