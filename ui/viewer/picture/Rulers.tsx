import { Button, Icon, IconButton, number, useI18n } from '../../shell'
import type { Point } from '../kit'
import { distanciaPx, type Ruler } from './ruler'

interface RulersProps {
  rulers: Ruler[]
  onChange(rulers: Ruler[]): void
}

/** What was measured, in the order of measuring. */
export function Rulers({ rulers, onChange }: RulersProps) {
  const { t } = useI18n()
  return (
    <aside className="rulers">
      <div className="head">
        <h3>{t('raster.regua.titulo')}</h3>
        <span className="faint small">{rulers.length}</span>
      </div>
      {rulers.length === 0 && <p className="dim">{t('raster.regua.vazia')}</p>}
      <ol>
        {rulers.map((ruler, index) => {
          const { id, a, b } = ruler
          return (
            <li key={id}>
              <Icon>📏</Icon>
              <b>{number(distanciaPx(ruler), 2)} px</b>
              <IconButton
                size="sm"
                title={t('raster.regua.remover')}
                aria-label={t('raster.regua.remover_aria', { n: index + 1 })}
                onClick={() => onChange(rulers.filter((other) => other !== ruler))}
              >
                ✕
              </IconButton>
              <span>
                {t('raster.regua.delta', {
                  dx: number(Math.abs(b.x - a.x), 1),
                  dy: number(Math.abs(b.y - a.y), 1),
                })}
              </span>
              <span className="faint">
                {place(a)} → {place(b)}
              </span>
            </li>
          )
        })}
      </ol>
      {rulers.length > 0 && (
        <Button size="sm" onClick={() => onChange([])}>
          {t('raster.regua.limpar')}
        </Button>
      )}
    </aside>
  )
}

function place({ x, y }: Point): string {
  return `(${Math.round(x)}, ${Math.round(y)})`
}
