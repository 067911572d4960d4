/*
 * Lists the objects of the R session, each with its class, size and summary. It keeps no state: a
 * press hands the object's name to one of two callbacks, and the parent decides what inserting or
 * summarising means.
 */
import type { RSessionObject } from '../../shared/session'
import { fileSize, IconButton, number, useI18n } from '../shell'

export interface ListaObjetosProps {
  objetos: RSessionObject[]
  /**
   * When false, both the count and the rows are hidden, even if `objetos` still has entries, and
   * the note speaks of a stopped session instead of an empty one.
   */
  sessaoViva: boolean
  /**
   * Holds back only the summary button; a name can still be inserted while this is true.
   */
  ocupada: boolean
  onInserir: (name: string) => void
  onResumir: (name: string) => void
}

/**
 * The name serves as the React key, so it has to be unique within `objetos`.
 */
export function ListaObjetos({ objetos, sessaoViva, ocupada, onInserir, onResumir }: ListaObjetosProps) {
  const { t } = useI18n()
  return (
    <section>
      <div className="head">
        <h3>{t('playground.objetos.titulo')}</h3>
        {sessaoViva && <span className="small faint">{number(objetos.length)}</span>}
      </div>
      {!sessaoViva || objetos.length === 0 ? (
        <p className="small faint note">
          {t(sessaoViva ? 'playground.objetos.vazio' : 'playground.objetos.sessao_parada')}
        </p>
      ) : (
        objetos.map(({ name, className, summary, sizeBytes }) => (
          <div key={name} className="object">
            <button
              type="button"
              className="item"
              title={t('playground.objetos.inserir.dica', { nome: name, resumo: summary })}
              onClick={() => onInserir(name)}
            >
              <span className="cut">
                <span className="mono">{name}</span> <span className="faint">{className}</span>
              </span>
              <span className="faint size">{fileSize(sizeBytes)}</span>
              <span className="small dim cut summary">{summary}</span>
            </button>
            <IconButton
              className="summarise"
              size="sm"
              title={t('playground.objetos.resumir.dica', { nome: name })}
              disabled={ocupada}
              onClick={() => onResumir(name)}
            >
              🔍
            </IconButton>
          </div>
        ))
      )}
    </section>
  )
}
