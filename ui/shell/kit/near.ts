import { type RefObject, useEffect, useState } from 'react'

/** How far out of sight things are drawn, so that scrolling finds them there. */
const MARGIN = '400px'

/**
 * Whether a place has ever come near to what its scrolling area shows, and how to say so before it has.
 * @param area The selector of that area, around the place.
 */
export function useNear(
  place: RefObject<Element | null>,
  area: string,
  fromStart: boolean,
): [boolean, (near: boolean) => void] {
  const [near, setNear] = useState(fromStart)
  useEffect(() => {
    if (near) return
    const options = { root: place.current!.closest(area), rootMargin: MARGIN }
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) setNear(true)
    }, options)
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [near, place, area])
  return [near, setNear]
}
