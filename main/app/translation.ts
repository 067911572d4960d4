import {
  type Chave,
  type ChavePlural,
  formatarNumero,
  type Idioma,
  traduzir,
  traduzirPlural,
  type Valores,
} from '../../shared/i18n'

export function idiomaDoSistema(): Idioma {
  return 'pt'
}

export function idiomaAtual(): Idioma {
  return idiomaDoSistema()
}

export function t(chave: Chave, valores?: Valores): string {
  return traduzir(idiomaAtual(), chave, valores)
}

export function tn(chave: ChavePlural, n: number, valores?: Valores): string {
  return traduzirPlural(idiomaAtual(), chave, n, valores)
}

export function numero(n: number): string {
  return formatarNumero(idiomaAtual(), n)
}
