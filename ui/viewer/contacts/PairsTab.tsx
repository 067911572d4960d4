/*
 * Shows two lists of pairs: those a person types, checked, and those formed from neighbours along
 * each electrode. The typed text goes to the `contacts` store, the parent checks it against the
 * electrodes, and the outcome comes back as `pairs`, so that refusals and accepted pairs follow
 * each keystroke. The automatic list depends on the electrodes alone and is untouched by typing.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { Alert, DataTable, Field, number, useI18n } from '../../shell'
import type { Analysis } from './analysis'
import { type conferirPares, montarBipolarPorEixo, type PairRefusal } from './pairs'
import type { Contacts } from './state'

const mm = (value: number) => number(value, 2)

interface PairsProps {
  contacts: Contacts
  analysis: Analysis
  /**
   * Worked out by the parent from the text in the same store, since it also counts the refusals
   * for the badge on the tab. Checking again in here would do the work twice.
   */
  pairs: ReturnType<typeof conferirPares>
}

/** Differences between contacts: those of neighbours, and what a person types. */
export function PairsTab({ contacts, analysis: { eletrodos }, pairs: { aceitos, recusados } }: PairsProps) {
  const { t } = useI18n()
  const text = useStore(contacts, (state) => state.paresTexto)
  // Plain rows for the table, in the order of its three columns. The memo spares forming the pairs
  // again at each keystroke in the text field.
  const automatic = useMemo(
    () => montarBipolarPorEixo(eletrodos).map(({ par, eletrodo, distancia }) => [par, eletrodo, distancia]),
    [eletrodos],
  )
  // Whether the two contacts are neighbours becomes a word here. Pairs that are not neighbours
  // stay in the list, and one of them is enough to bring up the warning below the table.
  const accepted = useMemo(
    () =>
      aceitos.map(({ par, eletrodo, vizinhos, distancia }) => [
        ...[par, eletrodo, t(vizinhos ? 'ieeg.sim' : 'ieeg.nao'), distancia],
      ]),
    [aceitos, t],
  )
  return (
    <div className="pane scrolls">
      <Alert quiet title={t('ieeg.bipolar.regra.titulo')}>
        {t('ieeg.bipolar.regra.texto')}
      </Alert>
      <Field label={t('ieeg.bipolar.conferir.rotulo')} hint={t('ieeg.bipolar.conferir.dica')}>
        <textarea
          className="input"
          rows={2}
          maxLength={4000}
          placeholder={t('ieeg.bipolar.conferir.exemplo')}
          value={text}
          onChange={({ target }) => contacts.setState({ paresTexto: target.value })}
        />
      </Field>
      {recusados.length > 0 && <h3>{t('ieeg.bipolar.recusados.titulo')}</h3>}
      {recusados.map((refusal, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a pair may be typed twice
        <Refused key={i} refusal={refusal} />
      ))}
      {accepted.length > 0 && (
        <>
          <h3>{t('ieeg.bipolar.aceitos.titulo')}</h3>
          <DataTable
            maxHeight={200}
            columns={[
              t('ieeg.coluna.par'),
              t('ieeg.coluna.eletrodo'),
              t('ieeg.coluna.vizinhos'),
              t('ieeg.coluna.distancia'),
            ]}
            rows={accepted}
            writers={[mm, mm, mm, mm]}
          />
          {aceitos.some(({ vizinhos }) => !vizinhos) && (
            <p className="small warn">{t('ieeg.bipolar.nao_vizinhos')}</p>
          )}
        </>
      )}
      <h3>{t('ieeg.bipolar.automatica.titulo')}</h3>
      <p className="small dim">{t('ieeg.bipolar.automatica.texto', { n: automatic.length })}</p>
      <DataTable
        maxHeight={260}
        columns={[t('ieeg.coluna.par'), t('ieeg.coluna.eletrodo'), t('ieeg.coluna.distancia')]}
        rows={automatic}
        writers={[mm, mm, mm]}
      />
    </div>
  )
}

/**
 * One refused pair, with the reason in words.
 */
function Refused({ refusal }: { refusal: PairRefusal }) {
  const { t } = useI18n()
  const { par, tipo } = refusal
  // Asking for `tipo` first lets the compiler know which fields the refusal has: `a` and `b` for
  // different electrodes, `contato` for a contact that does not exist. The other kinds need the
  // pair alone, and `tipo` itself ends the key of their text, so a new kind needs a text under
  // that key.
  const text =
    tipo === 'eixos_diferentes'
      ? t('ieeg.bipolar.recusa.eixos_diferentes', { par, a: refusal.a, b: refusal.b })
      : tipo === 'inexistente'
        ? t('ieeg.bipolar.recusa.inexistente', { par, contato: refusal.contato })
        : t(`ieeg.bipolar.recusa.${tipo}`, { par })
  return (
    <Alert kind="error" title={t('ieeg.bipolar.recusa.titulo', { par })}>
      {text}
    </Alert>
  )
}
