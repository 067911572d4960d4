import type { ModelStatus, ModelWeightFile } from '../../shared/models'
import { emitir } from './status'

const PROGRESS_INTERVAL_MS = 250

/** How far a download is, told to the interface a few times a second. */
export class Progress {
  readonly status: ModelStatus
  private completedBytes = 0
  private unitBytes = 0
  private published = 0

  constructor(id: string, bytesTotal: number) {
    this.status = { id, state: 'baixando', bytesTotal, bytesProntos: 0 }
  }

  publish(): void {
    this.published = Date.now()
    emitir(this.status)
  }

  /** `indice`: from 1. */
  begin(nome: string, indice: number, total: number, files: ModelWeightFile[]): void {
    this.unitBytes = files.reduce((sum, { bytes }) => sum + bytes, 0)
    this.status.arquivoAtual = { nome, indice, total }
    this.publish()
  }

  rename(nome: string): void {
    const current = this.status.arquivoAtual!
    if (nome === current.nome) return
    this.status.arquivoAtual = { ...current, nome }
    this.publish()
  }

  /** `bytes`: of the current unit. */
  report(bytes: number): void {
    const { status } = this
    status.bytesProntos = Math.min(status.bytesTotal, this.completedBytes + bytes)
    const isDue = Date.now() - this.published >= PROGRESS_INTERVAL_MS
    if (isDue || status.bytesProntos === status.bytesTotal) this.publish()
  }

  /** Of a package: it is first fetched, then unpacked, and `done` counts both. */
  reportShare(done: number, packageBytes: number): void {
    this.report(
      Math.min(this.unitBytes, Math.round((done * this.unitBytes) / (packageBytes + this.unitBytes))),
    )
  }

  complete(): void {
    this.completedBytes += this.unitBytes
    this.status.bytesProntos = this.completedBytes
  }

  end(): void {
    delete this.status.arquivoAtual
  }
}
