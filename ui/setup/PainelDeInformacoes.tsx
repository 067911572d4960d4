/*
 * Shows one information card at a time, with buttons to turn them. While the set-up runs, a timer
 * moves them on, until the person turns one or the system asks for reduced motion. These
 * conditions meet in one flag, and the effect starts or clears the timer when that flag changes.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { IconButton, useI18n } from '../shell'

const INTERVALO_CARTAO_MS = 8000
/**
 * Each name completes the text keys of a card's title and text. The wrap-around and the total
 * shown follow the length of this list.
 */
const CARTOES = [
  'analises',
  'segmentacao',
  'tresd',
  'marcacoes',
  'modelos',
  'registro',
  'idiomas',
  'limite',
] as const

interface InfoProps {
  /** The set-up is at work: the cards go on by themselves. */
  rodando: boolean
  concluido: boolean
}

/** What the application offers, to be read while there is nothing to do. */
export function PainelDeInformacoes({ rodando, concluido }: InfoProps) {
  const { t } = useI18n()
  const [indice, setIndice] = useState(0)
  /** The person has turned the cards; from then on they wait. */
  const [assumido, setAssumido] = useState(false)
  // Follows the system's setting, so changing it while the panel is open stops or restarts the
  // timer.
  const reduzirMovimento = useSyncExternalStore(followMotion, () => stillness.matches)
  const goesOn = rodando && !assumido && !reduzirMovimento

  useEffect(() => {
    if (!goesOn) return
    // The updater form is needed because the effect doesn't run again when indice changes: a
    // captured value would set the same card each time.
    const timer = setInterval(() => setIndice((i) => (i + 1) % CARTOES.length), INTERVALO_CARTAO_MS)
    return () => clearInterval(timer)
  }, [goesOn])

  function turn(by: number) {
    setAssumido(true)
    // Adding the length keeps the remainder from going negative: back from the first of 8 cards is
    // (0 - 1 + 8) % 8 = 7, the last one.
    setIndice((indice + by + CARTOES.length) % CARTOES.length)
  }

  const cartao = CARTOES[indice]!
  return (
    <section className="offer">
      <h2>{t(concluido ? 'preparo.info.titulo.pronto' : 'preparo.info.titulo')}</h2>
      <article>
        <h3>{t(`preparo.info.${cartao}.titulo`)}</h3>
        <p className="dim">{t(`preparo.info.${cartao}.texto`)}</p>
      </article>
      <div className="turn">
        <IconButton size="sm" title={t('preparo.info.anterior')} onClick={() => turn(-1)}>
          ←
        </IconButton>
        <span className="small faint">
          {t('preparo.info.indicador', { n: indice + 1, total: CARTOES.length })}
        </span>
        <IconButton size="sm" title={t('preparo.info.proximo')} onClick={() => turn(1)}>
          →
        </IconButton>
      </div>
    </section>
  )
}

/**
 * Made once when the module loads, so importing it needs a window with matchMedia.
 */
const stillness = matchMedia('(prefers-reduced-motion: reduce)')

function followMotion(listener: () => void) {
  stillness.addEventListener('change', listener)
  return () => stillness.removeEventListener('change', listener)
}
