/*
 * Derives from the table read, and from two settings in the store, all that the tabs and the map
 * show. The first step settles the contacts and groups them into electrodes, the second screens
 * them and builds the queue. They are apart so that a new tolerance repeats the screening without
 * grouping again.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { agruparEmEletrodos, criteriosDaTela, espacamentoMediano, type ScreeningReason } from './shafts'
import type { Contacts } from './state'
import { aplicarDerivacaoDeNome, type ContactTable } from './table'

/** All that follows from the table and the criteria. */
export interface Analysis {
  leitura: ContactTable
  contatos: ContactTable['contatos']
  semDerivacao: string[]
  grupoDerivado: boolean
  eletrodos: ReturnType<typeof agruparEmEletrodos>
  espacamento: number | null
  /** The contacts to look at, in the order of their electrodes. */
  fila: string[]
  /**
   * The same names as `fila`, for asking whether a contact is in it.
   */
  emRevisao: ReadonlySet<string>
  reasons: ReadonlyMap<string, ScreeningReason[]>
}

/** Each step anew only when what it depends on has changed. */
export function useAnalysis(contacts: Contacts, leitura: ContactTable): Analysis {
  const derive = useStore(contacts, (state) => state.derivarGrupo)
  const tolerancia = useStore(contacts, (state) => state.tolerancia)
  const grouped = useMemo(() => {
    // Tried even before the person agrees to it, so that the names that yield no electrode can be
    // listed beside the offer. The derived contacts are used only once `derivarGrupo` is set.
    const derived = leitura.temEletrodo ? null : aplicarDerivacaoDeNome(leitura.contatos)
    const grupoDerivado = derived !== null && derive
    const contatos = grupoDerivado ? derived.contatos : leitura.contatos
    const eletrodos = agruparEmEletrodos(contatos)
    const espacamento = espacamentoMediano(eletrodos)
    return { contatos, semDerivacao: derived?.semDerivacao ?? [], grupoDerivado, eletrodos, espacamento }
  }, [leitura, derive])
  return useMemo(() => {
    const { eletrodos, espacamento } = grouped
    // Reasons that come with the table replace the criteria: the map stays empty, and the queue
    // then rests on `motivoTabela` and `revisarTabela`.
    const reasons = leitura.temMotivo ? new Map() : criteriosDaTela(eletrodos, tolerancia, espacamento)
    const fila = eletrodos.flatMap(({ contatos }) =>
      contatos
        .filter(({ nome, motivoTabela, revisarTabela }) => motivoTabela || revisarTabela || reasons.has(nome))
        .map(({ nome }) => nome),
    )
    return { ...grouped, leitura, reasons, fila, emRevisao: new Set(fila) }
  }, [leitura, grouped, tolerancia])
}
