import { numero, t } from '../app'

/** The recording broke off, or its copy did. */
export function shorterThanDeclared(declaredSeconds: number, foundSeconds: number): string {
  return t('aviso.sinal.registro_curto', {
    anunciado: numero(Math.round(declaredSeconds)),
    encontrado: numero(Math.round(foundSeconds)),
  })
}

export function markersEndAt(seconds: number): string {
  return t('aviso.sinal.marcadores_ate', { segundos: numero(Math.floor(seconds)) })
}

export function markersNotRead(arquivo: string): string {
  return t('aviso.sinal.marcadores_nao_lidos', { arquivo })
}
