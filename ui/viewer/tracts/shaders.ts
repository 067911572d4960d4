/** Of a ribbon's width the middle is the streamline, the rest its halo. */
export const NUCLEO_PADRAO = 0.55

/** Pushes the two vertices of each point apart on the screen. */
export const VS_FITA = `#version 300 es
layout(location = 0) in vec3 aPos;
layout(location = 1) in vec4 aTanLado;
layout(location = 2) in vec4 aCor;
layout(location = 3) in float aEscalar;
uniform mat4 uMvp;
uniform mat3 uMatNormal;
uniform vec2 uArea;
uniform float uMeiaLarg;
uniform float uNucleo;
const float LEAST_SIZE = 1e-3;
out vec3 vTangente;
out vec3 vCor;
out float vEscalar;
out float vLado;
void main() {
  vec4 clip = uMvp * vec4(aPos, 1.0);
  vec2 along = (mat3(uMvp) * aTanLado.xyz).xy * uArea;
  float size = length(along);
  vec2 across = vec2(-along.y, along.x) / max(size, LEAST_SIZE) * aTanLado.w;
  // What comes straight towards the viewer has no side on the screen: between two points it is a dot.
  if (size < LEAST_SIZE) across = vec2((gl_VertexID >> 1) % 2 == 0 ? uNucleo : -uNucleo, aTanLado.w);
  clip.xy += across * uMeiaLarg / uArea * 2.0;
  vTangente = uMatNormal * aTanLado.xyz;
  vCor = aCor.rgb;
  vEscalar = aEscalar;
  vLado = aTanLado.w;
  gl_Position = clip;
}`

const BASE_COLOUR = `
  vec3 cor = uCorUniforme;
  if (uModo == 0) cor = vCor;
  else if (uModo == 1) {
    float k = clamp((vEscalar - uLimInf) / max(uLimSup - uLimInf, 1e-8), 0.0, 1.0);
    cor = texture(uMapaCor, vec2(k, 0.5)).rgb;
  }`

const COLOUR_UNIFORMS = `
uniform sampler2D uMapaCor;
uniform float uLimInf;
uniform float uLimSup;
uniform int uModo;
uniform vec3 uCorUniforme;`

/**
 * A lit ribbon. With a halo, its borders have the colour of the background and lie a little deeper, so that they cut
 * what passes behind and not what runs beside. Cards that are told so still discard early what is hidden.
 */
export function fsFita(halo: boolean, conservativo: boolean): string {
  const written = conservativo && halo ? 'layout(depth_greater) out highp float gl_FragDepth;' : ''
  return `#version 300 es
${conservativo ? '#extension GL_EXT_conservative_depth : enable' : ''}
precision highp float;
${written}
in vec3 vTangente;
in vec3 vCor;
in float vEscalar;
in float vLado;${COLOUR_UNIFORMS}
uniform int uIluminar;
uniform vec4 uFundo;
uniform float uNucleo;
uniform float uProfHalo;
uniform float uBrilho;
out vec4 saida;
void main() {${halo ? HALO : ''}${BASE_COLOUR}
  if (uIluminar == 1) {
    // A streamline that runs nowhere has none.
    vec3 t = vTangente / max(length(vTangente), 1e-6);
    float lt = dot(normalize(vec3(0.35, 0.45, 1.0)), t);
    float vt = t.z;
    float difusa = sqrt(max(1.0 - lt * lt, 0.0));
    float especular = pow(max(difusa * sqrt(max(1.0 - vt * vt, 0.0)) - lt * vt, 0.0), 24.0);
    cor = cor * (0.32 + 0.70 * difusa) + uBrilho * especular;
  }
  saida = vec4(clamp(cor, 0.0, 1.0), 1.0);
}`
}

const HALO = `
  float lado = abs(vLado);
  if (lado > uNucleo) {
    gl_FragDepth = gl_FragCoord.z + uProfHalo * (lado - uNucleo) / max(1.0 - uNucleo, 1e-6);
    saida = uFundo;
    return;
  }
  gl_FragDepth = gl_FragCoord.z;`

export const VS_LINHA = `#version 300 es
layout(location = 0) in vec3 aPos;
layout(location = 1) in vec3 aCor;
layout(location = 2) in float aEscalar;
uniform mat4 uMvp;
out vec3 vCor;
out float vEscalar;
void main() {
  vCor = aCor;
  vEscalar = aEscalar;
  gl_Position = uMvp * vec4(aPos, 1.0);
}`

export const FS_LINHA = `#version 300 es
precision highp float;
in vec3 vCor;
in float vEscalar;${COLOUR_UNIFORMS}
out vec4 saida;
void main() {${BASE_COLOUR}
  saida = vec4(cor, 1.0);
}`
