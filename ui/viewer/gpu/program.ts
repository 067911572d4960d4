/** What the graphics card or its driver refused: a word that each view has a sentence for. */
export type Refused =
  | 'sem_webgl2'
  /** It drew before: after failures the browser does so no more until its next start. */
  | 'interrompido'
  | 'sombreador'
  | 'compilacao'
  | 'programa'
  | 'ligacao'
  | 'textura'
  | 'objeto_vertices'
  | 'buffer'

export class GpuFailure extends Error {
  constructor(
    readonly refused: Refused,
    /** In the driver's own words. */
    readonly log = '',
  ) {
    super(log || refused)
  }
}

/** The browser makes nothing, and says nothing, when it cannot. */
export function exigir<T>(made: T | null | undefined, refused: Refused): T {
  if (made === null || made === undefined) throw new GpuFailure(refused)
  return made
}

/** `owner` is named in the console when the driver doesn't take the program. */
export function compileProgram(gl: WebGL2RenderingContext, owner: string, vertex: string, fragment: string) {
  const program = exigir(gl.createProgram(), 'programa')
  const shaders: WebGLShader[] = []
  try {
    for (const [stage, source] of [
      [gl.VERTEX_SHADER, vertex],
      [gl.FRAGMENT_SHADER, fragment],
    ] as const) {
      const shader = exigir(gl.createShader(stage), 'sombreador')
      shaders.push(shader)
      gl.shaderSource(shader, source)
      gl.compileShader(shader)
      if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) {
        const log = gl.getShaderInfoLog(shader) ?? ''
        console.error(`${owner}: falha ao compilar o sombreador — ${log || NO_REASON}`)
        throw new GpuFailure('compilacao', log)
      }
      gl.attachShader(program, shader)
    }
    gl.linkProgram(program)
    if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
      const log = gl.getProgramInfoLog(program) ?? ''
      console.error(`${owner}: falha ao ligar o programa — ${log || NO_REASON}`)
      throw new GpuFailure('ligacao', log)
    }
    return program
  } catch (error) {
    gl.deleteProgram(program)
    throw error
  } finally {
    for (const shader of shaders) gl.deleteShader(shader)
  }
}

const NO_REASON = 'motivo não informado'
/** As many as earlier calls may have left. */
const MAX_ERRORS = 32

/** Whether the card took what `upload` gave it: when its memory is full it only tells when asked. */
export function wasTaken(gl: WebGL2RenderingContext, upload: () => void): boolean {
  for (let i = 0; i < MAX_ERRORS && gl.getError() !== gl.NO_ERROR; i++);
  upload()
  return gl.getError() === gl.NO_ERROR
}

/** Gives a bound buffer its content, or throws when the card has no room for it. */
export function storeBuffer(
  gl: WebGL2RenderingContext,
  target: GLenum,
  data: ArrayBufferView,
  usage: GLenum = gl.STATIC_DRAW,
) {
  if (!wasTaken(gl, () => gl.bufferData(target, data, usage))) throw new GpuFailure('buffer')
}
