/*
 * Shows two brain images, one over the other's place in the same box, with a list of features
 * beneath. Each pointer move over the box calls openWindow, which writes the position and radius
 * as CSS custom properties on it, without touching React state. If an image fails to load, a
 * placeholder takes the box's place and the hint goes too.
 */
import { type PointerEvent, useState } from 'react'
import { brainFibersUrl, brainUrl, Empty, Icon, useI18n } from '../shell'

/** A glass brain; where the pointer passes, its fibres show. */
export function Illustration() {
  const { t } = useI18n()
  // One flag serves both images: a single failure replaces the pair, and nothing here sets it
  // back.
  const [broken, setBroken] = useState(false)
  return (
    <aside className="picture">
      {broken ? (
        <Empty icon="🧠" title={t('login.ilustracao.indisponivel')} />
      ) : (
        <div className="brain" onPointerMove={openWindow}>
          <img src={brainUrl} alt="" onError={() => setBroken(true)} />
          <img src={brainFibersUrl} alt="" onError={() => setBroken(true)} />
        </div>
      )}
      <ul className="seals">
        <li>
          <Icon>🗂️</Icon>
          {t('login.selo.datasets')}
        </li>
        <li>
          <Icon>📈</Icon>
          {t('login.selo.analises')}
        </li>
        <li>
          <Icon>🧠</Icon>
          {t('login.selo.visualizador')}
        </li>
      </ul>
      {!broken && <p>{t('login.ilustracao.dica')}</p>}
    </aside>
  )
}

// Straight to the style: the pointer moves more often than React should draw.
function openWindow({ currentTarget, clientX, clientY }: PointerEvent<HTMLDivElement>) {
  // clientX and clientY count from the viewport, so the box's own corner is subtracted to get a
  // position inside it.
  const { left, top, width } = currentTarget.getBoundingClientRect()
  // 27% of the width, held between 110 and 260 pixels: a width of 600 gives 162, 300 gives 110 and
  // 1200 gives 260.
  const radius = Math.min(260, Math.max(110, width * 0.27))
  currentTarget.style.setProperty('--x', `${clientX - left}px`)
  currentTarget.style.setProperty('--y', `${clientY - top}px`)
  currentTarget.style.setProperty('--radius', `${radius}px`)
}
