/** Of this computer's graphics. */
export interface GpuAbilities {
  /** Texels along the side of a volume; 0 when it takes none. */
  max3dSide: number
  /** The processor does the card's work. */
  software: boolean
}

let known: GpuAbilities | null | undefined

/** Null without WebGL 2. */
export function gpuAbilities(): GpuAbilities | null {
  if (known === undefined) known = ask()
  return known
}

function ask(): GpuAbilities | null {
  try {
    const gl = document.createElement('canvas').getContext('webgl2')
    if (!gl) return null
    const side = gl.getParameter(gl.MAX_3D_TEXTURE_SIZE) as unknown
    const named = gl.getExtension('WEBGL_debug_renderer_info')
    const name = String(gl.getParameter(named ? named.UNMASKED_RENDERER_WEBGL : gl.RENDERER))
    gl.getExtension('WEBGL_lose_context')?.loseContext()
    return { max3dSide: typeof side === 'number' && side > 0 ? side : 0, software: isSoftware(name) }
  } catch {
    return null
  }
}

export function isSoftware(renderer: string): boolean {
  return /swiftshader|llvmpipe|softpipe|software/i.test(renderer)
}
