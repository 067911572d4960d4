import { CaptureSection } from './figure/CaptureSection'
import { GlyphSection } from './glyphs/GlyphSection'
import { ColourSection } from './image/ColourSection'
import { CompositionSection } from './image/CompositionSection'
import { FileSection } from './image/FileSection'
import { NavigationSection } from './image/NavigationSection'
import { ProbeLines } from './image/ProbeLines'
import { SliceSection } from './image/SliceSection'
import { TimeSection } from './image/TimeSection'
import { WindowSection } from './image/WindowSection'
import { RegionSection } from './measure/RegionSection'
import { OverlaySection } from './overlay/OverlaySection'
import { TractSection } from './tracts/TractSection'

/** What belongs to the picture itself, and to the layers over it. */
export function ImageTab() {
  return (
    <>
      <SliceSection />
      <ProbeLines />
      <TimeSection />
      <WindowSection />
      <ColourSection />
      <OverlaySection />
      <GlyphSection />
      <TractSection />
      <CompositionSection />
      <RegionSection />
      <NavigationSection />
      <CaptureSection />
      <FileSection />
    </>
  )
}
