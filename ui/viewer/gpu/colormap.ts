/*
 * Uploads the 256 colours of a named map as RGBA texels, for shaders to look up along one axis.
 */
import type { ColormapName } from '../../../shared/constants'
import { getColormap } from '../../shell'

/** A colour map as a texture of one row. */
export function escreverMapaCor(gl: WebGL2RenderingContext, texture: WebGLTexture, name: ColormapName) {
  const colours = getColormap(name)
  // Filled with 255 for the alpha, since only three bytes are copied for each colour: those of
  // colour 2 go from 6–8 to 8–10.
  const texels = new Uint8Array(4 * 256).fill(255)
  for (let i = 0; i < 256; i++) texels.set(colours.subarray(3 * i, 3 * i + 3), 4 * i)
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, 256, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, texels)
  for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) {
    gl.texParameteri(gl.TEXTURE_2D, filter, gl.LINEAR)
  }
  for (const way of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) {
    gl.texParameteri(gl.TEXTURE_2D, way, gl.CLAMP_TO_EDGE)
  }
}
