import { open } from 'node:fs/promises'
import type { TractInfo, Tractogram } from '../../../shared/imaging'
import { numero, Refusal, t } from '../../app'
import { JanelaDeLeitura } from './janela'
import type { TractSource } from './open'
import { percorrerTck } from './tck'
import { percorrerTrk } from './trk'

const MAX_STREAMLINES = 20_000_000

/** The arrays are good only while the consumer runs. */
export interface WalkStreamline {
  /** x, y, z of each point. */
  pontos: Float32Array
  /** One value a point for each scalar of the file. */
  escalares: Float32Array[]
}

/** Answers whether to go on. */
export type Consumidor = (streamline: WalkStreamline) => boolean

export type Percurso = Pick<TractInfo, 'formato' | 'dims' | 'escalares' | 'avisos'> & Pick<Tractogram, 'afim'>

/** Hands on every `passo`-th streamline of a file, the first one included. */
export async function percorrer(
  source: TractSource,
  passo: number,
  consumidor: Consumidor,
): Promise<Percurso> {
  let entregues = 0
  const entregar: Consumidor = (streamline) => {
    if (++entregues > MAX_STREAMLINES) {
      const limite = numero(MAX_STREAMLINES)
      throw new Refusal('tract-grande', t('erro.tract.streamlines_demais', { limite }))
    }
    return consumidor(streamline)
  }
  const handle = await open(source.caminho)
  try {
    const { inicio, little } = source.cabecalho
    const janela = new JanelaDeLeitura(handle, source.tamanho, inicio, little)
    return source.formato === 'trk'
      ? await percorrerTrk(source, janela, passo, entregar)
      : await percorrerTck(source, janela, passo, entregar)
  } finally {
    await handle.close()
  }
}
