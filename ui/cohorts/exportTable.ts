import { fichaDaConsulta, serializarTabela } from '../../shared/cohort-tables'
import type { AnalyticTable, Cohort } from '../../shared/cohorts'
import { api, t, tellFailure, unwrap, useStore } from '../shell'

/** Writes a table to where the person wants it and, beside it, which query and exclusions made it. */
export async function exportar(coorte: Cohort, tabela: AnalyticTable): Promise<void> {
  try {
    const name = `${coorte.nome.replace(/[^A-Za-z0-9_-]+/g, '_')}_${tabela.formato}.tsv`
    const filter = { name: t('coorte.exportar.filtro'), extensions: ['tsv'] }
    const path = await api.fs.saveDialog(name, [filter])
    if (!path) return
    const card = `${path.replace(/\.tsv$/i, '')}.consulta.json`
    const written = await api.fs.writeFile(path, serializarTabela(tabela))
    const cardWritten = await api.fs.writeFile(card, fichaDaConsulta(coorte, tabela))
    unwrap(written)
    unwrap(cardWritten)
    useStore.getState().toast({
      kind: 'success',
      title: t('coorte.tabela.exportou'),
      message: t('coorte.tabela.exportou_detalhe', { arquivo: path }),
    })
  } catch (error) {
    tellFailure('coorte.aviso.falhou', error)
  }
}
