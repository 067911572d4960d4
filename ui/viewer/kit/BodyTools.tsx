import type { ReactNode } from 'react'
import { Button, Group, IconButton } from '../../shell'
import { Choice } from './Choice'
import { useReducedMotion } from './reducedMotion'

interface Tool {
  title: string
  onPress(): void
}

interface BodyToolsProps<View extends string> {
  /** From the body's six sides. None is chosen while it is turned freely. */
  views: {
    label: string
    all: readonly { id: View; text: string; name: string }[]
    chosen: View | null
    onChoose(view: View): void
  }
  /** For a body that can turn by itself. */
  turning?: { isOn: boolean; start: string; stop: string; blocked: string; onToggle(): void }
  zoom: {
    reduce: string
    enlarge: string
    /** How large it is. It changes with each turn of the wheel, so it had better follow that itself. */
    now?: ReactNode
    onReduce(): void
    onEnlarge(): void
  }
  /** What is done to the picture, however the body lies in it. */
  rotate?: Tool
  mirrorAcross?: Tool
  mirrorUpright?: Tool
  fit?: Tool & { text: string }
  reset?: Tool & { text: string }
}

/** The buttons of a body that people turn, in the texts of its viewer. */
export function BodyTools<View extends string>(props: BodyToolsProps<View>) {
  const { views, turning, zoom, rotate, mirrorAcross, mirrorUpright, fit, reset } = props
  return (
    <>
      <Group label={views.label}>
        {views.all.map(({ id, text, name }) => (
          <Choice
            key={id}
            chosen={id === views.chosen}
            // A short word is what people say to press it; a letter alone says nothing.
            aria-label={text.length === 1 ? name : undefined}
            title={name === text ? undefined : name}
            onClick={() => views.onChoose(id)}
          >
            {text}
          </Choice>
        ))}
      </Group>
      <span className="divider" />
      {turning && <Turning {...turning} />}
      <Group>
        <IconButton size="sm" title={zoom.reduce} onClick={zoom.onReduce}>
          −
        </IconButton>
        {zoom.now}
        <IconButton size="sm" title={zoom.enlarge} onClick={zoom.onEnlarge}>
          +
        </IconButton>
      </Group>
      {(rotate || mirrorAcross || mirrorUpright) && (
        <Group>
          <Sign tool={rotate}>⟳</Sign>
          <Sign tool={mirrorAcross}>↔</Sign>
          <Sign tool={mirrorUpright}>↕</Sign>
        </Group>
      )}
      {fit && (
        <Button size="sm" variant="subtle" icon="⤢" title={fit.title} onClick={fit.onPress}>
          {fit.text}
        </Button>
      )}
      {reset && (
        <Button size="sm" variant="subtle" title={reset.title} onClick={reset.onPress}>
          {reset.text}
        </Button>
      )}
    </>
  )
}

function Sign({ tool, children }: { tool: Tool | undefined; children: string }) {
  if (!tool) return null
  return (
    <IconButton size="sm" title={tool.title} onClick={tool.onPress}>
      {children}
    </IconButton>
  )
}

function Turning({ isOn, start, stop, blocked, onToggle }: NonNullable<BodyToolsProps<string>['turning']>) {
  const isReduced = useReducedMotion()
  return (
    <IconButton
      size="sm"
      title={isReduced ? blocked : isOn ? stop : start}
      disabled={isReduced}
      onClick={onToggle}
    >
      {isOn ? '⏸' : '▶'}
    </IconButton>
  )
}
