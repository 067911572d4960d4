import {
  type ComponentProps,
  createContext,
  type RefCallback,
  useCallback,
  useContext,
  useLayoutEffect,
  useRef,
} from 'react'
import { useStore as useZustand } from 'zustand'
import type { DicomState } from './state'
import type { Dicom } from './viewer'

// Set by the viewer around all that asks for it.
export const DicomContext = createContext<Dicom>(null as unknown as Dicom)

export function useDicom(): Dicom {
  return useContext(DicomContext)
}

/** For what changes seldom. What changes with every image or movement is written by `useLive`. */
export function useDicomState<T>(select: (state: DicomState) => T): T {
  return useZustand(useDicom().store, select)
}

/** Anything that tells of its changes. */
interface Source {
  subscribe(listener: () => void): () => void
}

/** The `ref` of an element that `write` brings up to date at every change, without a component being drawn again. */
export function useLive<E extends HTMLElement>(write: (element: E) => void, also?: Source): RefCallback<E> {
  const { store, viewports } = useDicom()
  const element = useRef<E>(null)
  const latest = useRef(write)
  useLayoutEffect(() => {
    latest.current = write
    if (element.current) write(element.current)
  })
  return useCallback(
    (found) => {
      element.current = found
      if (!found) return
      const update = () => latest.current(found)
      const sources: Source[] = [store, viewports.a, viewports.b, ...(also ? [also] : [])]
      const subscriptions = sources.map((source) => source.subscribe(update))
      return () => {
        element.current = null
        for (const unsubscribe of subscriptions) unsubscribe()
      }
    },
    [store, viewports, also],
  )
}

interface ReadoutProps extends Omit<ComponentProps<'span'>, 'children'> {
  text(state: DicomState): string
  also?: Source
}

export function Readout({ text, also, ...span }: ReadoutProps) {
  const { store } = useDicom()
  const ref = useLive<HTMLSpanElement>((element) => {
    const now = text(store.getState())
    if (element.textContent !== now) element.textContent = now
  }, also)
  return <span {...span} ref={ref} />
}

interface LiveSliderProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  at(state: DicomState): number
  onMove(value: number): void
}

/** A slider that also moves by itself. */
export function LiveSlider({ at, onMove, ...input }: LiveSliderProps) {
  const { store } = useDicom()
  const ref = useLive<HTMLInputElement>((element) => {
    const now = String(at(store.getState()))
    if (element.value !== now) element.value = now
  })
  return (
    <input
      type="range"
      className="slider"
      min={0}
      {...input}
      ref={ref}
      onChange={(event) => onMove(event.target.valueAsNumber)}
    />
  )
}
