/** What every view stands on that draws with WebGL. */
export * from './abilities'
export * from './camera'
export * from './canvas'
export * from './colormap'
export * from './pace'
export * from './pose'
export * from './program'
export * from './projection'
