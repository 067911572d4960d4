export const IDIOMAS = ['pt', 'en', 'es'] as const
export type Language = (typeof IDIOMAS)[number]
export const IDIOMA_PADRAO: Language = 'pt'
