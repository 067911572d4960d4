/** Meshes that the processor draws: for benches whose colours change faster than their position. */
export * from './mesh'
export * from './painter'
