/** What belongs to the picture itself, section by section. */
export function ImageTab() {
  return <div className="controls" />
}
