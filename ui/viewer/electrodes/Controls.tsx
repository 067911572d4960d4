/*
 * Builds the side panel for an electrode bench: the electrodes farthest from the scalp, details of
 * the selected one, the display settings, and the figures of the fit when there is a sheet. The
 * bench is both a store and a holder of plain fields such as `electrodes` and `ficha`; only what
 * is read through `useStore` makes a part draw again. The settings write straight into that store,
 * and a press on a listed electrode goes through `lookAt`. `corte` ties the parts together, as it
 * sets the ends of the colour bar and which distances count as far.
 */
import { useStore } from 'zustand'
import { classes, number, Switch, t as translate, useI18n } from '../../shell'
import { corDaDistancia } from './camera'
import type { ElectrodePosition, ElectrodeSheet } from './sheet'
import { type Electrodes, lookAt } from './state'

/**
 * With a limit of 1, the shares 0, 0.5 and 1 hit the three base colours exactly, so the bar needs
 * no new gradient when `corte` changes.
 */
const SCALE = `linear-gradient(90deg, ${[0, 0.5, 1].map((share) => corDaDistancia(share, 1)).join()})`
/**
 * Limits the buttons only; the count above them covers all measured electrodes.
 */
const LISTED = 20

export function Controls({ bench }: { bench: Electrodes }) {
  const selected = useStore(bench, (state) => state.selected)
  return (
    <>
      <Farthest bench={bench} />
      {selected && <Detail position={selected} />}
      <Marks bench={bench} />
      {bench.ficha && <Fit ficha={bench.ficha} />}
    </>
  )
}

/**
 * The number field keeps what was typed, while the store gets a value held between 1 and 60: 90 is
 * stored as 60, and an empty field, which reads as NaN, as 1. A limit of zero would make
 * `corDaDistancia` divide by zero. The last label under the bar carries "≥" because the colour no
 * longer changes from `corte` on.
 */
function Marks({ bench }: { bench: Electrodes }) {
  const { t } = useI18n()
  const rotulos = useStore(bench, (state) => state.rotulos)
  const mostrarMarcos = useStore(bench, (state) => state.mostrarMarcos)
  const corte = useStore(bench, (state) => state.corte)
  return (
    <section>
      <h3>{t('eletrodos.controle.titulo')}</h3>
      <Switch
        label={t('eletrodos.controle.rotulos')}
        checked={rotulos}
        onChange={(on) => bench.setState({ rotulos: on })}
      />
      <Switch
        label={t('eletrodos.controle.marcos', { n: bench.positions.length - bench.electrodes.length })}
        checked={mostrarMarcos}
        onChange={(on) => bench.setState({ mostrarMarcos: on })}
      />
      <label className="measure" title={t('eletrodos.controle.corte_ajuda')}>
        {t('eletrodos.controle.corte')}
        <input
          className="input small"
          type="number"
          min={1}
          max={60}
          defaultValue={corte}
          onChange={({ target }) =>
            bench.setState({ corte: Math.max(1, Math.min(60, target.valueAsNumber || 1)) })
          }
        />
      </label>
      <div className="colorbar" style={{ background: SCALE }} />
      <div className="ends">
        {[0, corte / 2, corte].map((far) => (
          <span key={far}>
            {t('eletrodos.valor.mm', { v: `${far === corte ? '≥ ' : ''}${number(far)}` })}
          </span>
        ))}
      </div>
    </section>
  )
}

/**
 * The pressed button is found by identity, so `selected` must be the very object from the list; a
 * copy with the same name would mark none.
 */
function Farthest({ bench }: { bench: Electrodes }) {
  const { t, tn } = useI18n()
  const corte = useStore(bench, (state) => state.corte)
  const selected = useStore(bench, (state) => state.selected)
  // `filter` makes a new array, so sorting in place leaves the order of `bench.electrodes` alone.
  // It also drops the unmeasured ones, which is what makes the `!` below hold.
  const measured = bench.electrodes
    .filter(({ distanciaEscalpo }) => distanciaEscalpo !== null)
    .sort((a, b) => b.distanciaEscalpo! - a.distanciaEscalpo!)
  // The limit itself counts as far, as it does for the `far` class: with `corte` 10, the distances
  // 12, 10 and 4 give 2.
  const above = measured.filter(({ distanciaEscalpo }) => distanciaEscalpo! >= corte).length
  return (
    <section>
      <h3>{t('eletrodos.lista.titulo')}</h3>
      <p>
        {measured.length
          ? tn('eletrodos.lista.acima', above, { n: number(above), corte: number(corte) })
          : t('eletrodos.lista.sem_distancia')}
      </p>
      <div className="farthest">
        {measured.slice(0, LISTED).map((position) => (
          <button
            key={position.nome}
            type="button"
            aria-pressed={position === selected}
            onClick={() => lookAt(bench, position)}
          >
            <span>{position.nome}</span>
            <span className={classes(position.distanciaEscalpo! >= corte && 'far')}>
              {t('eletrodos.valor.mm', { v: number(position.distanciaEscalpo, 1) })}
            </span>
          </button>
        ))}
      </div>
    </section>
  )
}

/**
 * Only null means not measured; a distance of 0 is written as a number.
 */
function mm(value: number | null): string {
  return value === null
    ? translate('eletrodos.valor.nao_medido')
    : translate('eletrodos.valor.mm', { v: number(value, 2) })
}

/**
 * Roles that have a text of their own. Any other falls back to `eletrodo`, so no key is built from
 * an unknown role.
 */
const PAPEIS = ['nasio', 'esquerdo', 'direito'] as const

function Detail({ position }: { position: ElectrodePosition }) {
  const { t } = useI18n()
  const { nome, papel, x, y, z, distanciaEscalpo, distanciaAntes, assentamento, residuoFiducial } = position
  const [dx, dy, dz] = [x, y, z].map((part) => number(part, 1))
  // These lines are left out when null, whereas the distance to the scalp is shown even when it
  // was not measured.
  const rows = [
    ['eletrodos.detalhe.antes', distanciaAntes],
    ['eletrodos.detalhe.assentamento', assentamento],
    ['eletrodos.detalhe.residuo', residuoFiducial],
  ] as const
  return (
    <section>
      <h3>
        {nome}{' '}
        <span className="faint">
          {t(`eletrodos.papel.${PAPEIS.find((one) => one === papel) ?? 'eletrodo'}`)}
        </span>
      </h3>
      <p>{t('eletrodos.detalhe.coordenada', { x: dx!, y: dy!, z: dz! })}</p>
      <p>
        {t('eletrodos.detalhe.escalpo')}: {mm(distanciaEscalpo)}
      </p>
      {rows.map(
        ([key, value]) =>
          value !== null && (
            <p key={key}>
              {t(key)}: {mm(value)}
            </p>
          ),
      )}
    </section>
  )
}

function Fit({ ficha }: { ficha: ElectrodeSheet }) {
  const { t } = useI18n()
  const none = t('eletrodos.valor.nao_medido')
  const { formato, unidadeLida, unidadeInferida, residuoRms, rotacaoGraus, escala } = ficha
  // A unit that was read and inferred gives "mm · " and the note; without a unit, a dash takes its
  // place.
  const unit = `${unidadeLida ?? '—'}${unidadeInferida ? ` · ${t('eletrodos.ficha.unidade_inferida')}` : ''}`
  // The tests are for null and not for falsy values, so a rotation of 0 degrees still appears as a
  // measurement. The translated names serve as keys below and have to differ from each other.
  const rows = [
    [t('eletrodos.ficha.formato'), formato ?? '—'],
    [t('eletrodos.ficha.unidade'), unit],
    [t('eletrodos.ficha.residuo'), mm(residuoRms)],
    [
      t('eletrodos.ficha.rotacao'),
      rotacaoGraus === null ? none : t('eletrodos.valor.graus', { v: number(rotacaoGraus, 1) }),
    ],
    [t('eletrodos.ficha.escala'), escala === null ? none : number(escala, 4)],
    [t('eletrodos.ficha.antes'), mm(ficha.distanciaAntesMediana)],
    [t('eletrodos.ficha.depois'), mm(ficha.distanciaDepoisMediana)],
  ]
  return (
    <section>
      <h3>{t('eletrodos.ficha.titulo')}</h3>
      <dl className="fit">
        {rows.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
