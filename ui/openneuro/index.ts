/** Public datasets, as several screens speak of them. */
export * from './facts'
export * from './ModalityTags'
export * from './searches'
