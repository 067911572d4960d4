export { PacoteProveniencia } from './PacoteProveniencia'
export { PesosCongelados } from './PesosCongelados'
