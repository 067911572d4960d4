/*
 * Renders one field for each parameter of the card and joins it with its value, its error and the
 * columns of the chosen table. Values live in the Lab's store: a field reports a change through
 * changeValue, the store updates, and the errors are worked out anew from there.
 */
import { useMemo } from 'react'
import { type RScriptMeta, secretParameter } from '../../shared/scripts'
import { Button, traduzirParam, useI18n } from '../shell'
import { CampoParametro } from './CampoParametro'
import { changeValue, restoreParameters } from './cards'
import { filledOf } from './drafts'
import { accepts, mostInputs, useTableColumns } from './inputs'
import { validarParams, valorInicial } from './params'
import { useLab } from './state'

export function Parameters({ meta }: { meta: RScriptMeta }) {
  const { t } = useI18n()
  // Keyed by parameter name. A null or undefined entry falls back to valorInicial below, whereas
  // 0, false and '' count as values and are kept.
  const valores = useLab((state) => state.valores)
  const colunas = useTableColumns()
  // True while a table could still be added: with room for 2 files and 1 chosen, 1 < 2 holds; with
  // 2 chosen it no longer does.
  const takesTable = useLab(
    ({ entradas }) => accepts(meta.inputs, 'table') && entradas.length < mostInputs(meta.inputs),
  )
  const params = useMemo(() => meta.params.map((param) => traduzirParam(t, meta.id, param)), [t, meta])
  // Checks the card's own meta, not the translated params; the result is looked up by parameter
  // name, so a field without an entry has no error.
  const errors = useMemo(() => validarParams(t, meta, valores, filledOf(meta.id)), [t, meta, valores])

  return (
    <section>
      <div className="section-head">
        <h2>{t('laboratorio.parametros.titulo')}</h2>
        <span className="spacer" />
        {params.length > 0 && (
          <Button
            size="sm"
            variant="subtle"
            title={t('laboratorio.parametros.restaurar.dica')}
            onClick={restoreParameters}
          >
            {t('laboratorio.parametros.restaurar')}
          </Button>
        )}
      </div>
      {params.length === 0 ? (
        <p className="dim">{t('laboratorio.parametros.nenhum')}</p>
      ) : (
        <div className="fields" key={meta.id}>
          {params.map((param) => (
            <CampoParametro
              key={param.name}
              param={param}
              valor={valores[param.name] ?? valorInicial(param)}
              isSecret={param.name === secretParameter(meta)}
              erro={errors[param.name]}
              colunas={colunas.nomes}
              colunasCarregando={colunas.carregando}
              colunasErro={colunas.erro}
              temTabela={colunas.temTabela}
              takesTable={takesTable}
              onChange={(value) => changeValue(param.name, value)}
            />
          ))}
        </div>
      )}
    </section>
  )
}
