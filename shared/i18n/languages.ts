export const IDIOMAS = ['pt', 'en', 'es'] as const
export type Idioma = (typeof IDIOMAS)[number]
export const IDIOMA_PADRAO: Idioma = 'pt'
