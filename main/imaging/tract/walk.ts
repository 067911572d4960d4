import { open } from 'node:fs/promises'
import { numero, Refusal, t } from '../../app'
import { JanelaDeLeitura } from './janela'
import { percorrerTck } from './tck'
import { percorrerTrk } from './trk'
import type { Consumidor, Percurso, TractSource } from './types'

const MAX_STREAMLINES = 20_000_000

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
