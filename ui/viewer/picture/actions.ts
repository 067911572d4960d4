/** What the buttons and the keys do to the view. */
export interface PictureActions {
  zoomIn(): void
  zoomOut(): void
  fit(): void
  actualSize(): void
  turnLeft(): void
  turnRight(): void
  mirrorH(): void
  mirrorV(): void
  /** Moves the picture by so many layout pixels. */
  pan(dx: number, dy: number): void
  reset(): void
}
