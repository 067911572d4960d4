import { useEffect, useMemo } from 'react'
import {
  Alert,
  Button,
  Icon,
  navigate,
  openLab,
  ROUTES,
  resumoDoScript,
  scriptTime,
  Tag,
  tituloDoScript,
  useI18n,
  useStore,
} from '../shell'
import { categoryIcon, categoryLabel, suggestScripts } from './suggestions'

const toLibrary = () => navigate(ROUTES.library)

/** The analyses of the library that suit a dataset. */
export function Analyses({ modalities }: { modalities: string[] }) {
  const { t } = useI18n()
  const scripts = useStore((state) => state.scripts)
  const cards = useMemo(() => suggestScripts(scripts, modalities), [scripts, modalities])
  useEffect(() => {
    const { scripts, reloadScripts } = useStore.getState()
    if (scripts.length === 0) reloadScripts()
  }, [])
  return (
    <section>
      <div className="section-head">
        <Icon>⚗️</Icon>
        <h2>{t('dataset.analise.titulo')}</h2>
        <span className="small faint cut">
          {modalities.length > 0
            ? t('dataset.analise.com_modalidades', { modalidades: modalities.join(', ') })
            : t('dataset.analise.sem_modalidades')}
        </span>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          title={t('dataset.analise.ver_biblioteca_titulo')}
          onClick={toLibrary}
        >
          {t('dataset.analise.ver_biblioteca')}
        </Button>
        <Button size="sm" title={t('dataset.analise.abrir_lab_titulo')} onClick={() => openLab()}>
          {t('dataset.analise.abrir_lab')}
        </Button>
      </div>
      {cards.length === 0 ? (
        <Alert
          title={t('dataset.analise.sem_biblioteca_titulo')}
          action={
            <Button size="sm" onClick={toLibrary}>
              {t('dataset.analise.sem_biblioteca_acao')}
            </Button>
          }
        >
          {t('dataset.analise.sem_biblioteca_texto')}
        </Alert>
      ) : (
        <div className="tiles analyses">
          {cards.map((card) => {
            const titulo = tituloDoScript(t, card)
            return (
              <button
                key={card.id}
                type="button"
                className="tile"
                title={t('dataset.analise.script_titulo', { titulo })}
                onClick={() => openLab({ card: card.id })}
              >
                <h3>
                  <Icon>{categoryIcon(card.category)}</Icon>
                  <span className="cut">{titulo}</span>
                </h3>
                <span className="summary">{resumoDoScript(t, card)}</span>
                <span className="tags">
                  <Tag>{categoryLabel(card.category, t)}</Tag>
                  {card.estimatedTime && (
                    <Tag title={t('dataset.analise.tempo_titulo')}>
                      <Icon>⏱</Icon>
                      {scriptTime(t, card)}
                    </Tag>
                  )}
                </span>
              </button>
            )
          })}
        </div>
      )}
    </section>
  )
}
