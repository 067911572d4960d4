/*
 * Lays out the contacts of all electrodes as one table, a row for each, with a field for the
 * tolerance above it when the table read brings no reasons of its own. Tolerance and selection
 * live in the shared `contacts` store: a click on a row is seen by whatever else reads the store,
 * and a new tolerance has the analysis, and then these rows, worked out again.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { DataTable, number, useI18n } from '../../shell'
import { NumberField } from '../kit'
import type { Analysis } from './analysis'
import type { Contacts } from './state'

const mm = (value: number) => number(value, 2)

/** All contacts, with what was measured of each. */
export function ContactsTab({ contacts, analysis }: { contacts: Contacts; analysis: Analysis }) {
  const { t } = useI18n()
  const { leitura, eletrodos, emRevisao } = analysis
  // The field commits values above 0 only; with 0 or less the store keeps the tolerance it had.
  const tolerancia = useStore(contacts, (state) => state.tolerancia)
  const selecionado = useStore(contacts, (state) => state.selecionado)
  // Ten cells, in the order of the column titles below. The name must stay first, for the selected
  // row is found by it and a click reads it back. Distance and spacing from the table win over the
  // computed ones, which go by index: `desvios[i]` belongs to `contatos[i]`. A contact without a
  // number shows its place, so the third one shows 3.
  const rows = useMemo(
    () =>
      eletrodos.flatMap(({ nome: eletrodo, contatos, desvios, passos }) =>
        contatos.map(({ nome, numero, x, y, z, regiao, distanciaTabela, espacamentoTabela }, i) => [
          ...[nome, eletrodo, numero ?? i + 1, x, y, z, distanciaTabela ?? desvios[i]!],
          ...[espacamentoTabela ?? passos[i]!, regiao, t(emRevisao.has(nome) ? 'ieeg.sim' : 'ieeg.nao')],
        ]),
      ),
    [eletrodos, emRevisao, t],
  )
  return (
    <div className="pane">
      {!leitura.temMotivo && (
        <div className="measure">
          {t('ieeg.tolerancia.rotulo')}
          <NumberField
            small
            label={t('ieeg.tolerancia.rotulo')}
            value={tolerancia}
            onCommit={(value) => value > 0 && contacts.setState({ tolerancia: value })}
          />
        </div>
      )}
      <DataTable
        flush
        columns={[
          t('ieeg.coluna.nome'),
          t('ieeg.coluna.eletrodo'),
          t('ieeg.coluna.numero'),
          t('ieeg.coluna.x'),
          t('ieeg.coluna.y'),
          t('ieeg.coluna.z'),
          t('ieeg.coluna.desvio'),
          t('ieeg.coluna.passo'),
          t('ieeg.coluna.regiao'),
          t('ieeg.coluna.revisar'),
        ]}
        rows={rows}
        writers={[mm, mm, number, mm, mm, mm, mm, mm, mm, mm]}
        selectedRow={selecionado === null ? null : rows.findIndex(([nome]) => nome === selecionado)}
        onRowClick={(row) => contacts.setState({ selecionado: String(rows[row]![0]) })}
      />
      <p className="small faint">
        {t(leitura.temDistancia ? 'ieeg.coluna.origem.cartao' : 'ieeg.coluna.origem.tela')}
      </p>
    </div>
  )
}
