import { useLayoutEffect, useRef, useState } from 'react'
import type { WholeVersionId } from '../../shared/openneuro'
import {
  api,
  Button,
  type ButtonProps,
  ConfirmDialog,
  tellFailure,
  tn,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'

export interface StopDownloadsProps extends Pick<ButtonProps, 'size' | 'variant'> {
  /** How many wait or run. */
  count: number
  /** Only those of a whole version; otherwise all are stopped. */
  only?: WholeVersionId
}

/** Stops many downloads at once, after asking. Nothing is drawn while there are none. */
export function StopDownloads({ count, only, ...look }: StopDownloadsProps) {
  const { t, tn } = useI18n()
  const [isAsking, setAsking] = useState(false)
  const [busy, run] = useOneAtATime()
  const neighbours = useRef<HTMLElement>(null)
  const isThere = count > 0
  useLayoutEffect(() => {
    // The focus doesn't get lost with the button.
    if (!isThere && document.activeElement === document.body)
      neighbours.current?.querySelector('button')?.focus()
  }, [isThere])
  if (!isThere) return null
  return (
    <>
      <Button
        {...look}
        loading={busy}
        onClick={({ currentTarget }) => {
          neighbours.current = currentTarget.parentElement
          setAsking(true)
        }}
      >
        {only ? tn('downloads.parar', count) : t('downloads.parar_todos')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        danger
        title={tn('downloads.parar_pergunta', count)}
        message={t('downloads.parar_texto')}
        confirmLabel={tn('downloads.parar', count)}
        onConfirm={() => {
          setAsking(false)
          run(() => stop(only))
        }}
        onCancel={() => setAsking(false)}
      />
    </>
  )
}

let stops = 0

/** Answers whether all downloads have been stopped since, for one that is only being prepared. */
export function stopsAfterNow(): () => boolean {
  const before = stops
  return () => stops > before
}

async function stop(only?: WholeVersionId) {
  if (!only) stops++
  const answer = await api.downloads.stop(only)
  if (answer.ok) useStore.getState().toast({ kind: 'info', title: tn('downloads.parados', answer.data) })
  else tellFailure('downloads.parar_erro', answer.error)
}
