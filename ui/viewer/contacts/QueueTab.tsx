/*
 * Takes a person through the review: their name, the progress, the selected contact with its
 * decisions, and the saving. What is typed or chosen is not held here; it goes to the shared
 * `contacts` store through the functions of `state` and comes back through the selectors. The
 * analysis says which contacts are queued and why, while `selecionado` says which one is shown, so
 * a contact outside the queue can be decided on too. Saving is barred until a contact of this
 * table has a decision.
 */
import { useStore } from 'zustand'
import {
  Alert,
  Button,
  Empty,
  Field,
  Group,
  IconButton,
  number,
  ProgressBar,
  Tag,
  useI18n,
  useOneAtATime,
} from '../../shell'
import type { Analysis } from './analysis'
import { DECISOES } from './review'
import { andar, type Contacts, decide, explain, gravarRevisao, takeName, typeName } from './state'

interface QueueProps {
  contacts: Contacts
  analysis: Analysis
}

/** One contact after the other is confirmed, corrected or given up. */
export function QueueTab({ contacts, analysis }: QueueProps) {
  const { t } = useI18n()
  const { contatos, grupoDerivado, fila } = analysis
  const selecionado = useStore(contacts, (state) => state.selecionado)
  const registros = useStore(contacts, (state) => state.registros)
  const recovered = useStore(contacts, (state) => state.rascunhoRecuperado)
  // Counted over the contacts of this table and not over `registros`, so a decision under a name
  // that the table lacks adds nothing and the bar cannot pass 100. With 3 of 12 decided it stands
  // at 25.
  const decididos = contatos.filter(({ nome }) => registros[nome]).length
  const [saving, save] = useOneAtATime()
  return (
    <div className="pane scrolls">
      <div className="who">
        <ReviewerName contacts={contacts} />
        <div className="small dim">
          {t('ieeg.fila.progresso', { decididos, total: contatos.length, fila: fila.length })}
          <ProgressBar thin value={(100 * decididos) / contatos.length} label={t('ieeg.aba.fila')} />
        </div>
      </div>
      {recovered && <Alert kind="warning">{t('ieeg.rascunho.recuperado')}</Alert>}
      {fila.length === 0 && <Alert title={t('ieeg.fila.vazia.titulo')}>{t('ieeg.fila.vazia.texto')}</Alert>}
      {selecionado === null ? (
        <Empty icon="👆" title={t('ieeg.detalhe.vazio.titulo')}>
          {t('ieeg.detalhe.vazio.texto')}
          <Steps contacts={contacts} fila={fila} />
          <p>{t('ieeg.fila.atalho')}</p>
        </Empty>
      ) : (
        <Contact contacts={contacts} analysis={analysis} nome={selecionado} />
      )}
      <footer>
        <Button
          variant="primary"
          icon="💾"
          loading={saving}
          disabled={decididos === 0}
          onClick={() => save(() => gravarRevisao(contacts, contatos, grupoDerivado))}
        >
          {t('ieeg.gravar')}
        </Button>
        <span className="small faint">{t('ieeg.gravar.dica')}</span>
      </footer>
    </div>
  )
}

/** Through the queue. */
function Steps({ contacts, fila }: { contacts: Contacts; fila: string[] }) {
  // Used both while nothing is selected and in the head of a contact. It hands over -1 or 1 and
  // leaves it to `andar` to find the contact; an empty queue disables both buttons.
  const { t } = useI18n()
  return (
    <Group>
      {(['anterior', 'proximo'] as const).map((to) => (
        <IconButton
          key={to}
          size="sm"
          title={t(`ieeg.fila.${to}`)}
          disabled={fila.length === 0}
          onClick={() => andar(contacts, fila, to === 'anterior' ? -1 : 1)}
        >
          {to === 'anterior' ? '←' : '→'}
        </IconButton>
      ))}
    </Group>
  )
}

/**
 * Each keystroke goes to the store as typed; the name is taken over only when the field loses
 * focus, so a half-typed one is not.
 */
function ReviewerName({ contacts }: { contacts: Contacts }) {
  const { t } = useI18n()
  const name = useStore(contacts, (state) => state.typedName)
  return (
    <Field label={t('ieeg.revisor.rotulo')} hint={t('ieeg.revisor.dica')} onBlur={() => takeName(contacts)}>
      <input
        className="input"
        maxLength={120}
        placeholder={t('ieeg.revisor.exemplo')}
        value={name}
        onChange={({ target }) => typeName(contacts, target.value)}
      />
    </Field>
  )
}

/**
 * The selected contact: where it lies, why it is in question, and what was decided.
 */
function Contact({ contacts, analysis, nome }: QueueProps & { nome: string }) {
  const { t } = useI18n()
  // Undefined as long as nothing was decided. Selecting this one record keeps decisions on other
  // contacts from drawing this one again.
  const decision = useStore(contacts, (state) => state.registros[nome])
  const { contatos, eletrodos, fila, emRevisao, reasons } = analysis
  const contact = contatos.find((each) => each.nome === nome)
  // The selection is only a name, and the table may not have it. The hooks stand above this
  // return, as their order must be the same at each drawing.
  if (!contact) return null
  // With no region name the label stands in for it; the paragraph goes away when both are null.
  const { x, y, z, regiao, rotulo, fracaoRotulo, motivoTabela } = contact
  const shaft = eletrodos.find(({ nome: eletrodo }) => eletrodo === contact.eletrodo)
  // Found by identity, so the electrode must hold the very object that `contatos` holds. An equal
  // copy would give -1, and with it position 0 and no measures. Without an electrode the place is
  // not used.
  const place = shaft?.contatos.indexOf(contact) ?? -1
  // The table's own reason wins over the criteria worked out on screen. Several criteria are
  // joined into one line, and when there are none the text is empty and the alert is left out.
  const why =
    motivoTabela ??
    (reasons.get(nome) ?? [])
      .map(({ chave, valores }) => t(`ieeg.criterio.${chave}`, valores as never))
      .join('; ')
  // Only a decision other than `confirmado` asks for a reason. The decision is already in the
  // store by then; spaces alone count as no reason and keep the error on the field.
  const needsReason = decision && decision.decisao !== 'confirmado'
  return (
    <article>
      <div className="section-head">
        <h2>{nome}</h2>
        {shaft && (
          <Tag>
            {t('ieeg.detalhe.eletrodo', {
              eletrodo: shaft.nome,
              posicao: place + 1,
              total: shaft.contatos.length,
            })}
          </Tag>
        )}
        {emRevisao.has(nome) && <Tag variant="warn">{t('ieeg.detalhe.marcado')}</Tag>}
        <span className="spacer" />
        <Steps contacts={contacts} fila={fila} />
      </div>
      <p>{t('ieeg.detalhe.coordenada', { x: number(x, 2), y: number(y, 2), z: number(z, 2) })}</p>
      {shaft && (
        <p>
          {t('ieeg.detalhe.geometria', {
            desvio: number(contact.distanciaTabela ?? shaft.desvios[place], 2),
            passo: number(contact.espacamentoTabela ?? shaft.passos[place], 2),
          })}
        </p>
      )}
      {(regiao ?? rotulo) !== null && (
        <p>
          {t('ieeg.detalhe.regiao', { regiao: regiao ?? String(rotulo), fracao: number(fracaoRotulo, 2) })}
        </p>
      )}
      {why && (
        <Alert kind="warning" title={t('ieeg.detalhe.motivo')}>
          {why}
        </Alert>
      )}
      <Group className="decisions" label={t('ieeg.decisao')}>
        {DECISOES.map((decisao) => (
          <Button
            key={decisao}
            title={t(`ieeg.decisao.${decisao}.dica`)}
            pressed={decision?.decisao === decisao}
            onClick={() => decide(contacts, nome, decisao)}
          >
            {t(`ieeg.decisao.${decisao}`)}
          </Button>
        ))}
      </Group>
      {needsReason && (
        <Field
          label={t('ieeg.motivo.rotulo')}
          hint={t('ieeg.motivo.dica')}
          error={decision.motivo.trim() ? undefined : t('ieeg.motivo.obrigatorio')}
        >
          <textarea
            className="input"
            rows={3}
            maxLength={2000}
            placeholder={t('ieeg.motivo.exemplo')}
            value={decision.motivo}
            onChange={({ target }) => explain(contacts, nome, target.value)}
          />
        </Field>
      )}
    </article>
  )
}
