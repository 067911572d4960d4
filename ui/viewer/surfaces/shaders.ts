/**
 * Shades a surface in one pass, with the attribute locations fixed in the source so that buffers
 * can be bound by number. The vertex stage hands on the turned normal, the map value and the
 * region colour; the fragment stage picks one of them by uModo and lights it. Wireframe leaves
 * early, unlit and opaque.
 */
export const VS_SURFACE = `#version 300 es
layout(location = 0) in vec3 aPos;
layout(location = 1) in vec3 aNormal;
layout(location = 2) in float aValor;
layout(location = 3) in vec4 aCor;
uniform mat4 uMvp;
uniform mat3 uMatNormal;
out vec3 vNormal;
out float vValor;
out vec3 vCor;
void main() {
  vNormal = uMatNormal * aNormal;
  vValor = aValor;
  vCor = aCor.rgb;
  gl_Position = uMvp * vec4(aPos, 1.0);
}`

/**
 * These numbers are written into FS_SURFACE and must be what uModo is given. lisa has no branch
 * there: it keeps uCorBase, as do values below the lower limit.
 */
export const MODE = { lisa: 0, escalar: 1, rotulos: 2, arame: 3 } as const

/** The light follows the viewer and reaches both sides: files disagree on which side of a triangle is the outer one. */
export const FS_SURFACE = `#version 300 es
precision highp float;
in vec3 vNormal;
in float vValor;
in vec3 vCor;
uniform sampler2D uMapaCor;
uniform float uLimInf;
uniform float uLimSup;
uniform int uModo;
uniform bool uInverter;
uniform vec3 uCorBase;
uniform float uOpacidade;
uniform float uEspecular;
out vec4 saida;
void main() {
  if (uModo == ${MODE.arame}) {
    saida = vec4(uCorBase, 1.0);
    return;
  }
  vec3 cor = uCorBase;
  if (uModo == ${MODE.rotulos}) cor = vCor;
  // Between equal corners a value may fall short by a rounding error. What is no number is not above the limit either.
  else if (uModo == ${MODE.escalar} && vValor >= uLimInf - 1e-6 * max(abs(uLimInf), uLimSup - uLimInf)) {
    float t = clamp((vValor - uLimInf) / max(uLimSup - uLimInf, 1e-8), 0.0, 1.0);
    cor = texture(uMapaCor, vec2(uInverter ? 1.0 - t : t, 0.5)).rgb;
  }
  vec3 n = normalize(vNormal);
  if (n.z < 0.0) n = -n;
  vec3 luz = normalize(vec3(0.35, 0.45, 1.0));
  float difusa = max(dot(n, luz), 0.0);
  float especular = pow(max(reflect(-luz, n).z, 0.0), 28.0) * uEspecular;
  saida = vec4(clamp(cor * (0.30 + 0.78 * difusa) + especular, 0.0, 1.0), uOpacidade);
}`
