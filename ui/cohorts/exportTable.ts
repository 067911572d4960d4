/*
 * Saves an analytic table as tab-separated text and, once that is written, a JSON card beside it.
 */
import { fichaDaConsulta, serializarTabela } from '../../shared/cohort-tables'
import type { AnalyticTable, Cohort } from '../../shared/cohorts'
import { withoutEnding } from '../../shared/files'
import { api, openLab, saveFile, t, unwrap } from '../shell'

/** Writes a table to where the person wants it and, beside it, which query and exclusions made it. */
export async function exportar(coorte: Cohort, tabela: AnalyticTable): Promise<void> {
  // Each run of other characters becomes one underscore: 'Estudo São' in the wide layout gives
  // 'Estudo_S_o_largo.tsv'.
  const name = `${coorte.nome.replace(/[^A-Za-z0-9_-]+/g, '_')}_${tabela.formato}.tsv`
  await saveFile(name, () => serializarTabela(tabela), {
    kind: t('coorte.exportar.filtro'),
    failed: 'coorte.aviso.falhou',
    // The card takes its name from the path that was chosen, so b.tsv gets b.consulta.json. If the
    // card can't be written, unwrap throws and the success notice is never returned.
    async saved(arquivo) {
      const card = `${withoutEnding(arquivo, 'tsv')}.consulta.json`
      unwrap(await api.fs.writeFile(card, fichaDaConsulta(coorte, tabela)))
      return {
        title: t('coorte.tabela.exportou'),
        message: t('coorte.tabela.exportou_detalhe', { arquivo }),
        action: {
          label: t('coorte.tabela.usar_no_laboratorio'),
          run: () => openLab({ files: [arquivo] }),
        },
      }
    },
  })
}
