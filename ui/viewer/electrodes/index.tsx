import { type PointerEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { Triple } from '../../../shared/imaging'
import {
  Alert,
  api,
  Button,
  baseName,
  classes,
  Group,
  IconButton,
  Loading,
  listenToKeys,
  number,
  Switch,
  siblingPath,
  Tag,
  tellFailure,
  t as translate,
  unwrap,
  useI18n,
  useOneAtATime,
  useReading,
  useStore,
} from '../../shell'
import { VISTAS } from '../gpu'
import { Bench, blobParaBytes, Choice, NotOpened, useCanvas, useWheel } from '../kit'
import { type BenchMesh, createMeshPainter, packColour, prepararMalha } from '../painted'
import type { ViewerProps } from '../panel'
import { Sides } from '../solid/Sides'
import { ELETRODOS_MINIMOS } from '../sources/warnings'
import {
  ANGLES,
  anglesTowards,
  corDaDistancia,
  eletrodoNoPonto,
  limitarElevacao,
  matrizDaCamera,
  projetarEletrodos,
  type ScreenElectrode,
} from './camera'
import { type ElectrodePosition, type ElectrodeSheet, lerFichaDeEletrodos } from './sheet'
import './electrodes.css'

const ARQUIVO_FICHA = 'eletrodos.json'
const SHEET_BYTES = 4_000_000
const LIGHT = { ambient: 0.32, facing: 0.68 }
const GREY = [57, 65, 79] as const
const COR_MARCO = '#f59e0b'
const COR_SELECAO = '#f43f5e'
const RAIO_ELETRODO = 5
const SCALE = `linear-gradient(90deg, ${[0, 0.5, 1].map((share) => corDaDistancia(share, 1)).join()})`
const LISTED = 20
/** Around the head, and upwards. */
const KEYS: Record<string, readonly [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
}

interface Head {
  malha: BenchMesh
  ficha: ElectrodeSheet | null
}

async function carregarBancada(path: string): Promise<Head> {
  const malha = prepararMalha(unwrap(await api.img.surface(path)))
  const text = await api.fs.readText(siblingPath(path, ARQUIVO_FICHA), SHEET_BYTES)
  try {
    return {
      malha,
      ficha: text.ok ? lerFichaDeEletrodos(JSON.parse(text.data.replace(/^\uFEFF/, ''))) : null,
    }
  } catch {
    // The bench says that there is no usable one.
    return { malha, ficha: null }
  }
}

/** Whether the electrodes sit on the head. */
export function EletrodosBench({ path, inUse }: ViewerProps) {
  const { t } = useI18n()
  const [reading, again] = useReading(path, carregarBancada)
  if (reading.state === 'reading') return <Loading text={t('eletrodos.carregando')} />
  if (reading.state === 'failed') {
    return (
      <NotOpened title={t('eletrodos.erro.titulo')} reason={reading.reason} path={path} onRetry={again} />
    )
  }
  return <Opened path={path} head={reading.data} inUse={inUse} />
}

function Opened({ path, head, inUse }: { path: string; head: Head; inUse: boolean }) {
  const { t, tn } = useI18n()
  const { malha, ficha } = head
  const [angles, setAngles] = useState(ANGLES.esquerda)
  const [zoom, setZoom] = useState(1)
  const [rotulos, setRotulos] = useState(true)
  const [mostrarMarcos, setMostrarMarcos] = useState(true)
  const [corte, setCorte] = useState(10)
  const [selected, setSelected] = useState<ElectrodePosition | null>(null)
  const positions = ficha?.posicoes ?? []
  const electrodes = positions.filter(({ papel }) => papel === 'eletrodo')
  const headCentre = ficha?.centro ?? malha.centro
  const canvas = useRef<HTMLCanvasElement>(null)
  const scale = (factor: number) => setZoom((now) => Math.max(0.4, Math.min(6, now * factor)))
  const lookAt = (position: ElectrodePosition) => {
    setSelected(position)
    setAngles((now) => anglesTowards(position, headCentre) ?? now)
  }
  useEffect(() => {
    if (!inUse) return
    return listenToKeys(({ key, shiftKey }) => {
      const direction = KEYS[key]
      const step = shiftKey ? 0.3 : 0.08
      return (
        direction &&
        (() =>
          setAngles(({ azimute, elevacao }) => ({
            azimute: azimute + direction[0] * step,
            elevacao: limitarElevacao(elevacao + direction[1] * step),
          })))
      )
    })
  }, [inUse])
  const scene = { head, angles, zoom, rotulos, corte, selected, headCentre }
  return (
    <div className="electrodes">
      <div className="tools">
        <div>
          <span className="heading" title={path}>
            {t('eletrodos.barra.malha', {
              arquivo: baseName(path),
              vertices: number(malha.nVertices),
              posicoes: number(positions.length),
            })}
          </span>
          <Tag variant={electrodes.length < ELETRODOS_MINIMOS ? 'err' : 'mod exact'}>
            {tn('eletrodos.barra.eletrodos', electrodes.length)}
          </Tag>
          <Tag variant={ficha?.correregistrado ? 'ok' : 'warn'}>
            {t(ficha?.correregistrado ? 'eletrodos.barra.correregistrado' : 'eletrodos.barra.so_importado')}
          </Tag>
          {ficha?.refinoIcp && <Tag>{t('eletrodos.barra.icp')}</Tag>}
          <span className="spacer" />
          <FigureButton path={path} canvas={canvas} />
        </div>
        <div className="wrap">
          <Group label={t('eletrodos.vista')}>
            {VISTAS.map((vista) => (
              <Choice key={vista} chosen={angles === ANGLES[vista]} onClick={() => setAngles(ANGLES[vista])}>
                {t(`eletrodos.vista.${vista}`)}
              </Choice>
            ))}
          </Group>
          <span className="divider" />
          <IconButton size="sm" title={t('eletrodos.acao.reduzir')} onClick={() => scale(1 / 1.15)}>
            −
          </IconButton>
          <IconButton size="sm" title={t('eletrodos.acao.ampliar')} onClick={() => scale(1.15)}>
            +
          </IconButton>
        </div>
      </div>
      <Notes ficha={ficha} count={electrodes.length} />
      <Bench
        title={t('eletrodos.titulo')}
        width={330}
        controls={
          <>
            <Farthest electrodes={electrodes} corte={corte} selected={selected} onChoose={lookAt} />
            {selected && <Detail position={selected} />}
            <section>
              <h3>{t('eletrodos.controle.titulo')}</h3>
              <Switch label={t('eletrodos.controle.rotulos')} checked={rotulos} onChange={setRotulos} />
              <Switch
                label={t('eletrodos.controle.marcos', { n: positions.length - electrodes.length })}
                checked={mostrarMarcos}
                onChange={setMostrarMarcos}
              />
              <label className="measure" title={t('eletrodos.controle.corte_ajuda')}>
                {t('eletrodos.controle.corte')}
                <input
                  className="input small"
                  type="number"
                  min={1}
                  max={60}
                  defaultValue={corte}
                  onChange={({ target }) => setCorte(Math.max(1, Math.min(60, target.valueAsNumber || 1)))}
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
            {ficha && <Fit ficha={ficha} />}
          </>
        }
      >
        <Stage
          {...scene}
          canvas={canvas}
          shown={mostrarMarcos ? positions : electrodes}
          onSelect={setSelected}
          onTurn={(dx, dy) =>
            setAngles(({ azimute, elevacao }) => ({
              azimute: azimute - 0.01 * dx,
              elevacao: limitarElevacao(elevacao + 0.01 * dy),
            }))
          }
          onZoom={scale}
        />
      </Bench>
    </div>
  )
}

function Notes({ ficha, count }: { ficha: ElectrodeSheet | null; count: number }) {
  const { t } = useI18n()
  return (
    <div className="notes">
      {!ficha && (
        <Alert kind="warning" title={t('eletrodos.sem_ficha.titulo')}>
          {t('eletrodos.sem_ficha.texto', { arquivo: ARQUIVO_FICHA })}
        </Alert>
      )}
      {ficha && !ficha.correregistrado && (
        <Alert kind="warning" title={t('eletrodos.aviso.sem_correg_titulo')}>
          {t('eletrodos.aviso.sem_correg_texto')}
        </Alert>
      )}
      {count > 0 && count < ELETRODOS_MINIMOS && (
        <Alert kind="warning" title={t('eletrodos.aviso.esparsa_titulo')}>
          {t('eletrodos.aviso.esparsa_texto', { n: count, minimo: ELETRODOS_MINIMOS })}
        </Alert>
      )}
      <ul>
        <li>{t('eletrodos.limite.residuo_e_consistencia')}</li>
        <li>{t('eletrodos.limite.espelho')}</li>
        <li>{t('eletrodos.limite.erro_vira_fonte')}</li>
        <li>{t('eletrodos.limite.malha_estrelada')}</li>
      </ul>
    </div>
  )
}

interface StageProps {
  head: Head
  angles: typeof ANGLES.esquerda
  zoom: number
  rotulos: boolean
  corte: number
  selected: ElectrodePosition | null
  headCentre: Triple
  shown: ElectrodePosition[]
  canvas: React.RefObject<HTMLCanvasElement | null>
  onSelect(position: ElectrodePosition | null): void
  onTurn(dx: number, dy: number): void
  onZoom(factor: number): void
}

function Stage(props: StageProps) {
  const {
    head,
    angles,
    zoom,
    rotulos,
    corte,
    selected,
    headCentre,
    shown,
    canvas,
    onSelect,
    onTurn,
    onZoom,
  } = props
  const { t } = useI18n()
  const { malha, ficha } = head
  const painter = useMemo(() => createMeshPainter(malha, LIGHT), [malha])
  const camera = useMemo(() => matrizDaCamera(angles), [angles])
  const radius = useMemo(() => {
    const [cx, cy, cz] = malha.centro
    return Math.max(
      malha.raio,
      ...(ficha?.posicoes ?? []).map(({ x, y, z }) => Math.hypot(x - cx, y - cy, z - cz)),
    )
  }, [malha, ficha])
  const seen = useRef<ScreenElectrode[]>([])
  const paint = useCanvas(
    (context, width, height) => {
      const scale = (Math.min(width, height) / (2 * radius * 1.1)) * zoom
      const pixels = context.getTransform().a
      context.save()
      context.setTransform(1, 0, 0, 1, 0, 0)
      const framing = { width: context.canvas.width, height: context.canvas.height, scale: scale * pixels }
      painter.paint(context, camera, framing, '#070b14', paintGrey)
      context.restore()
      seen.current = projetarEletrodos(shown, malha.centro, headCentre, camera, { width, height, scale })
      for (const mark of [...seen.current].sort((a, b) => a.z - b.z)) {
        drawMark(context, mark, { corte, rotulos, isSelected: mark.position === selected })
      }
    },
    [painter, camera, radius, zoom, shown.length, rotulos, corte, selected],
  )
  const wheel = useWheel((event) => {
    event.preventDefault()
    onZoom(event.deltaY > 0 ? 1 / 1.12 : 1.12)
  })
  const drag = useRef<{ x: number; y: number; moved: boolean } | null>(null)
  const [dragging, setDragging] = useState(false)
  const press = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { x: event.clientX, y: event.clientY, moved: false }
    setDragging(true)
  }
  const move = (event: PointerEvent) => {
    if (!drag.current) return
    const [dx, dy] = [event.clientX - drag.current.x, event.clientY - drag.current.y]
    const moved = drag.current.moved || Math.abs(dx) + Math.abs(dy) > 2
    // A hand that only clicks trembles, too.
    if (!moved) return
    drag.current = { x: event.clientX, y: event.clientY, moved }
    onTurn(dx, dy)
  }
  const release = (event: PointerEvent<HTMLElement>) => {
    const wasClick = drag.current?.moved === false
    drag.current = null
    setDragging(false)
    if (!wasClick) return
    const { left, top } = event.currentTarget.getBoundingClientRect()
    onSelect(eletrodoNoPonto(seen.current, event.clientX - left, event.clientY - top, RAIO_ELETRODO + 4))
  }
  return (
    <div
      ref={wheel}
      className={classes('scene', dragging && 'dragged')}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => {
        drag.current = null
        setDragging(false)
      }}
    >
      <canvas
        ref={(element) => {
          canvas.current = element
          return paint(element)
        }}
        role="img"
        aria-label={t('eletrodos.palco.aria')}
      />
      <Sides camera={camera} />
      <span className="read">{t('eletrodos.palco.ajuda')}</span>
    </div>
  )
}

function paintGrey(_: Uint32Array, light: Float32Array, out: Uint32Array) {
  for (const [i, part] of light.entries()) {
    out[i] = packColour(GREY[0] * part, GREY[1] * part, GREY[2] * part)
  }
}

function drawMark(
  context: CanvasRenderingContext2D,
  { position, px, py, frente }: ScreenElectrode,
  { corte, rotulos, isSelected }: { corte: number; rotulos: boolean; isSelected: boolean },
) {
  context.globalAlpha = frente ? 1 : 0.22
  context.beginPath()
  if (position.papel === 'eletrodo') {
    context.arc(px, py, isSelected ? 7 : RAIO_ELETRODO, 0, 2 * Math.PI)
    context.fillStyle = corDaDistancia(position.distanciaEscalpo, corte)
  } else {
    const half = RAIO_ELETRODO + 1.5
    context.moveTo(px, py - half)
    context.lineTo(px + half, py + half)
    context.lineTo(px - half, py + half)
    context.closePath()
    context.fillStyle = COR_MARCO
  }
  context.fill()
  context.strokeStyle = isSelected ? COR_SELECAO : 'rgb(7 11 20 / 0.85)'
  context.lineWidth = isSelected ? 2.6 : 1.4
  context.stroke()
  if (isSelected || (rotulos && frente)) {
    context.globalAlpha = isSelected ? 1 : 0.9
    context.font = '11px "Plex Sans", sans-serif'
    context.textAlign = 'center'
    context.fillStyle = isSelected ? COR_SELECAO : '#e2e8f0'
    context.fillText(position.nome, px, py - 8)
  }
  context.globalAlpha = 1
}

interface FarthestProps {
  electrodes: ElectrodePosition[]
  corte: number
  selected: ElectrodePosition | null
  onChoose(position: ElectrodePosition): void
}

function Farthest({ electrodes, corte, selected, onChoose }: FarthestProps) {
  const { t, tn } = useI18n()
  const measured = electrodes
    .filter(({ distanciaEscalpo }) => distanciaEscalpo !== null)
    .sort((a, b) => b.distanciaEscalpo! - a.distanciaEscalpo!)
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
            onClick={() => onChoose(position)}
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

function mm(value: number | null): string {
  return value === null
    ? translate('eletrodos.valor.nao_medido')
    : translate('eletrodos.valor.mm', { v: number(value, 2) })
}

const PAPEIS = ['nasio', 'esquerdo', 'direito'] as const

function Detail({ position }: { position: ElectrodePosition }) {
  const { t } = useI18n()
  const { nome, papel, x, y, z, distanciaEscalpo, distanciaAntes, assentamento, residuoFiducial } = position
  const [dx, dy, dz] = [x, y, z].map((part) => number(part, 1))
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
  const unit = `${unidadeLida ?? '—'}${unidadeInferida ? ` · ${t('eletrodos.ficha.unidade_inferida')}` : ''}`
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

function FigureButton({ path, canvas }: { path: string; canvas: StageProps['canvas'] }) {
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  return (
    <Button
      size="sm"
      variant="subtle"
      icon="📷"
      loading={busy}
      onClick={() => run(() => gravarFigura(path, canvas.current))}
    >
      {t('eletrodos.acao.figura')}
    </Button>
  )
}

async function gravarFigura(path: string, canvas: HTMLCanvasElement | null): Promise<void> {
  try {
    const name = `${baseName(path).replace(/(?<=.)\.[^.]*$/, '')}_eletrodos.png`
    const target = await api.fs.saveDialog(name, [{ name: 'PNG', extensions: ['png'] }])
    if (!target) return
    const blob = await new Promise<Blob | null>((resolve) =>
      canvas ? canvas.toBlob(resolve) : resolve(null),
    )
    if (!blob) throw new Error(translate('eletrodos.figura.sem_vista'))
    unwrap(await api.fs.writeFile(target, await blobParaBytes(blob)))
    const title = translate('eletrodos.figura.salvo', { arquivo: baseName(target) })
    useStore.getState().toast({ kind: 'success', title })
  } catch (error) {
    tellFailure('eletrodos.figura.erro', error)
  }
}
