import type { Artifact, JobRecord, JobRequest } from '../../shared/jobs'
import { CARTAO_ICA_PADRAO, outputEndingWith } from '../runs'
import { baseName } from '../shell'
import { type IcaDecision, listasDeParametros } from './decisions'

// What the review takes from a run, and the run that follows from it.

export const SUFIXO_SOLUCAO_ICA = '-ica.fif'

/** A plot with the components from `de` to `ate`. */
export interface IcaFigure {
  caminho: string
  titulo: string
  de: number
  ate: number
}

export function solucaoIcaDaExecucao(job: JobRecord): string | null {
  return outputEndingWith(job, SUFIXO_SOLUCAO_ICA)
}

export function registroCanonicoDaExecucao({ inputFiles }: JobRecord): string | null {
  return inputFiles.find((path) => baseName(path).toLowerCase() === 'sinal.json') ?? null
}

export function componentesPedidos({ params }: JobRecord): number | null {
  const asked = params.n_componentes
  const count = typeof asked === 'string' && asked.trim() ? Number(asked) : asked
  return typeof count === 'number' && Number.isFinite(count) && count > 0 ? count : null
}

/** The same analysis once more, which cleans the recording as was decided. */
export function pedidoDeSegundaPassada(
  input: string,
  solution: string | null,
  decisions: IcaDecision[],
  { scriptId, projectId, params }: Partial<Pick<JobRecord, 'scriptId' | 'projectId' | 'params'>>,
): JobRequest {
  const { recusados, mantidos } = listasDeParametros(decisions)
  return {
    scriptId: scriptId || CARTAO_ICA_PADRAO,
    inputFiles: [input],
    params: {
      ...params,
      componentes_recusados: recusados,
      componentes_mantidos: mantidos,
      aplicar_sugestao: 'nenhuma',
      salvar_sinal_limpo: true,
      ...(solution && { arquivo_ica: solution }),
    },
    ...(projectId && { projectId }),
  }
}

/** The last two numbers of a plot's title, when they make a range. */
export function faixaDaFigura(title: string): { de: number; ate: number } | null {
  const [de, ate] = (title.match(/\d+/g) ?? []).slice(-2).map(Number)
  return de && ate && ate >= de ? { de, ate } : null
}

export function figurasDeComponentes(artifacts: Artifact[]): IcaFigure[] {
  return artifacts
    .flatMap(({ type, path, title }) => {
      const range = type === 'plot' && path ? faixaDaFigura(title) : null
      return range ? [{ caminho: path!, titulo: title, ...range }] : []
    })
    .sort((a, b) => a.de - b.de)
}

export function figuraDoComponente(figures: IcaFigure[], componente: number): IcaFigure | null {
  return figures.find(({ de, ate }) => de <= componente && componente <= ate) ?? null
}
