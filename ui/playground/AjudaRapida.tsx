import { AUXILIARES } from '../../shared/playground'
import { useI18n } from '../shell'

export function AjudaRapida({ onInserir }: { onInserir: (example: string) => void }) {
  const { t } = useI18n()
  return (
    <section>
      <div className="head">
        <h3>{t('playground.ajuda.titulo')}</h3>
      </div>
      <p className="small faint note">{t('playground.ajuda.texto')}</p>
      {AUXILIARES.map(({ nome, assinatura, exemplo }) => {
        const descricao = t(`playground.auxiliar.${nome}`)
        return (
          <button
            key={nome}
            type="button"
            className="item helper"
            title={`${assinatura} — ${descricao}`}
            onClick={() => onInserir(exemplo)}
          >
            <span className="mono cut">{assinatura}</span>
            <span className="small dim">{descricao}</span>
          </button>
        )
      })}
      <p className="small faint note">{t('playground.ajuda.graficos')}</p>
    </section>
  )
}
