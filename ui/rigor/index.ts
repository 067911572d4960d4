export { PacoteProveniencia, type PacoteProvenienciaProps } from './PacoteProveniencia'
export { PesosCongelados, type PesosCongeladosProps } from './PesosCongelados'
