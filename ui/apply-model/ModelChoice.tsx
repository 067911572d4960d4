/*
 * Sorts the catalogue's models into three groups for the active document: those that serve now,
 * those that need preparation, and the others. The open documents of the same participant are
 * gathered first, because classificar weighs the active document and that set together. A chosen
 * item goes up through onChoose, and nothing is run here. If the catalogue reports an error, the
 * models already held stay listed below the warning.
 */
import { useMemo } from 'react'
import { rotuloSequencia } from '../../shared/compat'
import { useModelos, useModelStatuses } from '../models'
import { useJobs } from '../runs'
import { Alert, Button, kindLabel, Loading, Modal, Tag, useI18n } from '../shell'
import { LinhaDeModelo } from './LinhaDeModelo'
import { type ApplyAiDocument, conjuntoDoParticipante } from './participants'
import { byPreference, classificar, entradaDe, type ModelRankItem } from './ranking'
import { useChooser } from './state'
import { weightsOf } from './weights'

interface ModelChoiceProps {
  documentos: ApplyAiDocument[]
  ativo: ApplyAiDocument
  /**
   * Gets the whole item with its entries, since the next dialog chooses among them again.
   */
  onChoose: (item: ModelRankItem) => void
  onClose: () => void
}

/** The models, by what they could do with the active document or with all that is open of its participant. */
export function ModelChoice({ documentos, ativo, onChoose, onClose }: ModelChoiceProps) {
  const { t } = useI18n()
  const { catalogo, carregando, erro, recarregar } = useModelos()
  // The jobs take part in finding the participant, so a change in their list gathers the documents
  // anew.
  const runs = useJobs(({ jobs }) => jobs)
  const { participante, conjunto } = useMemo(
    () => conjuntoDoParticipante(documentos, ativo, runs),
    [documentos, ativo, runs],
  )
  // classificar gets the active document by itself and the set in the order of byPreference, as a
  // model may take one file or several. The function t is a dependency because the items carry
  // finished texts, such as faltas, which must follow the language.
  const { serveAgora, preparo, outros } = useMemo(
    () => classificar(catalogo, entradaDe(ativo), byPreference(conjunto, ativo).map(entradaDe), t),
    [catalogo, conjunto, ativo, t],
  )
  // Only the two groups whose rows show the weights count here; the others have no such tag for
  // the note to explain. One hook looks up the status of many models, since calling useModelStatus
  // in a loop over a list that changes would break React's rule that hooks run in the same number
  // and order.
  const someUnknown = useModelStatuses((estadoDe) =>
    [...serveAgora, ...preparo].some(({ modelo }) => weightsOf(modelo, estadoDe(modelo)) === 'sem_origem'),
  )
  // A document without a name is called by its path.
  const arquivo = ativo.name ?? ativo.path
  return (
    <Modal
      open
      width="wide"
      title={t('aplicar_ia.titulo')}
      onClose={onClose}
      footer={
        <>
          <span title={t('aplicar_ia.acao.pasta_dica')}>
            <Button variant="ghost" disabled>
              {t('aplicar_ia.acao.pasta')}
            </Button>
          </span>
          <Button variant="ghost" onClick={onClose}>
            {t('acao.fechar')}
          </Button>
        </>
      }
    >
      <div className="parts apply-model">
        <p className="dim">{t('aplicar_ia.subtitulo', { arquivo, tipo: kindLabel(ativo.kind) })}</p>
        {participante && conjunto.length > 1 && (
          <DocumentSet conjunto={conjunto} participante={participante} />
        )}
        {erro && (
          <Alert kind="warning" onRetry={recarregar}>
            {erro}
          </Alert>
        )}
        {catalogo.length > 0 ? (
          <>
            <Group
              title={t('aplicar_ia.secao.serve')}
              empty={t('aplicar_ia.secao.serve_vazio')}
              items={serveAgora}
              onChoose={onChoose}
            />
            <Group
              title={t('aplicar_ia.secao.preparo')}
              empty={t('aplicar_ia.secao.preparo_vazio')}
              items={preparo}
              onChoose={onChoose}
            />
            {someUnknown && <p className="faint small">{t('aplicar_ia.peso.sem_origem_nota')}</p>}
            <Others items={outros} />
          </>
        ) : (
          carregando && <Loading />
        )}
      </div>
    </Modal>
  )
}

/** What else is open of the same participant. */
function DocumentSet({ conjunto, participante }: { conjunto: ApplyAiDocument[]; participante: string }) {
  const { t, tn } = useI18n()
  // Each document gives one label, also when its sequence is unknown, so labels and count agree:
  // three documents, one of them not recognised, give three labels and the number 3 in the
  // sentence below.
  const sequencias = conjunto
    .map(entradaDe)
    .map(({ sequencia }) => (sequencia ? rotuloSequencia(sequencia, t) : t('aplicar_ia.conjunto.sem_nome')))
    .join(' · ')
  return (
    <Alert title={t('aplicar_ia.conjunto.titulo')}>
      {tn('aplicar_ia.conjunto.texto', conjunto.length, { participante, sequencias })}
    </Alert>
  )
}

interface GroupProps {
  title: string
  /** What is said when there is no model. */
  empty: string
  items: ModelRankItem[]
  onChoose: (item: ModelRankItem) => void
}

/**
 * The heading stays when there are no models, with a sentence in their place, so a person sees
 * that the group was considered. Rows are keyed by the model's id, so a model may stand in a group
 * only once.
 */
function Group({ title, empty, items, onChoose }: GroupProps) {
  return (
    <section>
      <h3>{title}</h3>
      {items.length > 0 ? (
        <div className="rows">
          {items.map((item) => (
            <LinhaDeModelo key={item.modelo.id} item={item} onChoose={() => onChoose(item)} />
          ))}
        </div>
      ) : (
        <p className="faint">{empty}</p>
      )}
    </section>
  )
}

/** Models that can't be chosen here. */
function Others({ items }: { items: ModelRankItem[] }) {
  const { t, tn } = useI18n()
  // Kept in the store because choosing a model unmounts this dialog: on the way back from the next
  // one, state of the component's own would be lost and the list folded again.
  const unfolded = useChooser((state) => state.othersShown)
  return (
    <section>
      <div className="section-head">
        <h3>{t('aplicar_ia.secao.outros')}</h3>
        <Button
          size="sm"
          variant="subtle"
          aria-expanded={unfolded}
          onClick={() => useChooser.setState({ othersShown: !unfolded })}
        >
          {unfolded
            ? t('aplicar_ia.secao.outros_recolher')
            : tn('aplicar_ia.secao.outros_expandir', items.length)}
        </Button>
      </div>
      {unfolded && (
        <>
          <p className="faint small">
            {t(items.length > 0 ? 'aplicar_ia.secao.outros_dica' : 'aplicar_ia.secao.outros_vazio')}
          </p>
          {items.length > 0 && (
            <div className="rows">
              {items.map(({ modelo }) => (
                <div key={modelo.id}>
                  {modelo.titulo}
                  <Tag variant="mod exact">{modelo.modalidades.map(kindLabel).join(' · ')}</Tag>
                </div>
              ))}
            </div>
          )}
        </>
      )}
    </section>
  )
}
