/*
 * Draws the two dialogs of the assistant: a summary of the folder context that goes with a
 * request, and a proposed card to be checked before it is saved. Both are governed by fields of
 * the useAssistente store, so another component opens one by setting state there, as the panel
 * does with `verEnvio`. ResumoDoEnvio goes through the context from folder to files, tables and
 * sample rows, and CartaoProposto reuses Code and Details from the panel.
 */
import type { AssistantContext, AssistantReply } from '../../../shared/assistant'
import type { ImageKind } from '../../../shared/files'
import { contextTables, detalheDaColuna, nivelDoEnvio, rotuloDoTipo } from '../../assistant'
import {
  Alert,
  Button,
  baseName,
  fileSize,
  Icon,
  kindIcon,
  kindLabel,
  Modal,
  Scroll,
  useI18n,
} from '../../shell'
import { Code, Details } from './PainelAssistente'
import { salvarCartao, useAssistente } from './state'

/** What a request carries, and a card that came back: both want room to be read. */
export function AssistantDialogs() {
  // Both Modals stay mounted and follow `open`. Their contents have a guard of their own, because
  // `contexto` and `cartao` may be null while the dialog is closed.
  const { t } = useI18n()
  const { verEnvio, contexto, cartao, salvandoCartao } = useAssistente()
  // Lowers only the flag and leaves `contexto` in place, so the summary can be opened again
  // without reading the folder anew.
  const closeSummary = () => useAssistente.setState({ verEnvio: false })
  // While the card is being saved, `||` stops at the true flag and nothing is closed. The guard is
  // needed besides the disabled cancel button, because the Modal calls this same handler through
  // its own `onClose`.
  const closeCard = () => salvandoCartao || useAssistente.setState({ cartao: null })
  return (
    <>
      <Modal
        open={verEnvio && contexto !== null}
        width="wide"
        title={t('playground.assistente.privacidade.titulo')}
        onClose={closeSummary}
        footer={
          <Button variant="primary" onClick={closeSummary}>
            {t('acao.fechar')}
          </Button>
        }
      >
        {contexto && <ResumoDoEnvio contexto={contexto} />}
      </Modal>
      <Modal
        open={cartao !== null}
        width="wide"
        title={t('playground.assistente.card.titulo')}
        onClose={closeCard}
        footer={
          <>
            <Button variant="ghost" disabled={salvandoCartao} onClick={closeCard}>
              {t('acao.cancelar')}
            </Button>
            <Button variant="primary" loading={salvandoCartao} onClick={salvarCartao}>
              {t('playground.assistente.card.salvar')}
            </Button>
          </>
        }
      >
        {cartao && <CartaoProposto cartao={cartao} />}
      </Modal>
    </>
  )
}

/**
 * Optional parts pass through `filter(Boolean)` before they are joined, so a file without `resumo`
 * shows its kind and size with no separator left over. `linhas` is compared with null instead, so
 * a table of 0 rows still shows its count.
 */
function ResumoDoEnvio({ contexto }: { contexto: AssistantContext }) {
  const { t, tn } = useI18n()
  const { folderPath, files, amostrado } = contexto
  // The tables are listed in two ways. If the context has a non-empty `tabelas`, each column gets
  // a line with its name, type and detail; otherwise only the column names follow one another,
  // separated by commas.
  const tables = contextTables(contexto)
  // Leaves out tables whose sample is missing or empty. That is what allows `amostra!` further
  // down, and it drops the whole section when no table has rows to show.
  const sampled = tables.filter(({ amostra }) => amostra?.length)
  // Passes no preferred level, unlike the Privacy section of the panel, so the closing note is
  // worked out from this context alone and not from the current setting. Each level that can come
  // back needs its own `rodape` text.
  const nivel = nivelDoEnvio(contexto, undefined)
  return (
    <div className="sent">
      <div>
        <b className="path">{folderPath}</b>
        <div className="small dim">
          {t('playground.assistente.privacidade.pasta', { nome: baseName(folderPath) })} ·{' '}
          {tn('playground.assistente.privacidade.listados', files.length)}
        </div>
      </div>
      {amostrado && <Alert>{t('playground.assistente.pasta.amostrado')}</Alert>}
      <div>
        <h3>{t('playground.assistente.privacidade.arquivos')}</h3>
        <Scroll className="rows">
          {files.map(({ relPath, kind, sizeBytes, resumo }) => (
            <div key={relPath}>
              <Icon>{kindIcon(kind as ImageKind)}</Icon>
              <span className="path">{relPath}</span>
              <span className="dim">
                {[kindLabel(kind as ImageKind), fileSize(sizeBytes), resumo].filter(Boolean).join(' · ')}
              </span>
            </div>
          ))}
        </Scroll>
      </div>
      <div>
        <h3>{t('playground.assistente.privacidade.tabelas')}</h3>
        {tables.length === 0 && <p className="dim">{t('playground.assistente.privacidade.sem_colunas')}</p>}
        {tables.length > 0 && (
          <Scroll className="rows">
            {tables.map(({ relPath, linhas, colunas }) => (
              <div key={relPath} className="columns">
                <span className="path">
                  {relPath}
                  {linhas !== null && ` · ${tn('assistente.estrutura.linhas', linhas)}`}
                </span>
                {contexto.tabelas?.length ? (
                  <ul className="dim">
                    {colunas.map((column) => (
                      <li key={column.nome}>
                        {[column.nome, rotuloDoTipo(t, column.tipo), detalheDaColuna(t, tn, column)]
                          .filter(Boolean)
                          .join(' · ')}
                      </li>
                    ))}
                  </ul>
                ) : (
                  <span className="dim">{colunas.map(({ nome }) => nome).join(', ')}</span>
                )}
              </div>
            ))}
          </Scroll>
        )}
      </div>
      {sampled.length > 0 && (
        <div>
          <h3>{t('playground.assistente.privacidade.amostra')}</h3>
          <p className="small dim">{t('playground.assistente.privacidade.amostra_nota')}</p>
          {sampled.map(({ relPath, amostra }) => (
            <div key={relPath}>
              <p className="path">{relPath}</p>
              <Code text={amostra!.join('\n')} />
            </div>
          ))}
        </div>
      )}
      <Alert>{t(`playground.assistente.privacidade.rodape.${nivel}`)}</Alert>
    </div>
  )
}

/**
 * Nothing can be edited here: the reply is shown as it came, to be saved or cancelled. A missing
 * title or summary gets a dash, so the reader sees that the field is absent.
 */
function CartaoProposto({ cartao }: { cartao: AssistantReply }) {
  const { t } = useI18n()
  return (
    <div className="sent">
      <p className="dim">{t('playground.assistente.card.confira')}</p>
      <dl className="facts">
        <dt>{t('playground.assistente.card.campo_titulo')}</dt>
        <dd>{cartao.titulo ?? '—'}</dd>
        <dt>{t('playground.assistente.card.campo_resumo')}</dt>
        <dd>{cartao.resumo ?? '—'}</dd>
      </dl>
      <Details resposta={cartao} />
      <div>
        <h3>{t('playground.assistente.card.campo_codigo')}</h3>
        <Code text={cartao.code} />
      </div>
    </div>
  )
}
