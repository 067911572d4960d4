import type { VolumeView } from '../volume/view'

// What the buttons of the tools' forms do. Each reads the state itself, says why it can't, and never fails.

export declare function aplicarLimiar(view: VolumeView): void
export declare function descartarPrevia(view: VolumeView): void
export declare function calcularContorno(view: VolumeView): void
export declare function aplicarContorno(view: VolumeView): void
export declare function descartarContorno(view: VolumeView): void

/** The action behind "acao.executar", by its tool. */
export declare const ACTIONS: Record<
  'ilhas' | 'preencher_fatias' | 'propagar' | 'componentes' | 'sementes' | 'margem' | 'suavizar' | 'logica',
  (view: VolumeView) => void
>
