/** As the `ref` of what appears below the form: nobody has to look for it. */
export function bringIntoSight(element: HTMLElement | null) {
  element?.scrollIntoView({ block: 'nearest' })
}
