export * from './cancel'
export * from './packages'
export * from './python'
export * from './setup'
