import { open } from 'node:fs/promises'
import { numero, Refusal, t } from '../../app'
import { JanelaDeLeitura } from './janela'
import { percorrerTck } from './tck'
import { percorrerTrk } from './trk'
import type { Consumer, TractSource, Walk } from './types'

const MAX_STREAMLINES = 20_000_000

/** Hands on every `passo`-th streamline of a file, the first one included. */
export async function percorrer(source: TractSource, passo: number, consumer: Consumer): Promise<Walk> {
  let delivered = 0
  const deliver: Consumer = (streamline) => {
    if (++delivered > MAX_STREAMLINES) {
      const limite = numero(MAX_STREAMLINES)
      throw new Refusal('tract-grande', t('erro.tract.streamlines_demais', { limite }))
    }
    return consumer(streamline)
  }
  const handle = await open(source.caminho)
  try {
    const { inicio, little } = source.cabecalho
    const janela = new JanelaDeLeitura(handle, source.tamanho, inicio, little)
    return source.formato === 'trk'
      ? await percorrerTrk(source, janela, passo, deliver)
      : await percorrerTck(source, janela, passo, deliver)
  } finally {
    await handle.close()
  }
}
