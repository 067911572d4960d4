/** What every view stands on that draws with WebGL. */
export * from './abilities'
export * from './camera'
export * from './program'
export * from './surface'
