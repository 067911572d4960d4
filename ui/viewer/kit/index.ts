/** What every viewer of pictures stands on. */
export * from './caption'
export * from './colour'
export * from './painter'
export * from './useCanvas'
export * from './useViewport'
export * from './useWheel'
export * from './viewport'
