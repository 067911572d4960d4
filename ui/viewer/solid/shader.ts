/** The most samples along a ray. */
export const MAX_PASSOS_SHADER = 4096

/** One triangle over the whole picture. */
export const VS_VOLUME = `#version 300 es
precision highp float;
out vec2 vNdc;
void main() {
  vNdc = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  gl_Position = vec4(vNdc, 0.0, 1.0);
}`

/**
 * Marches parallel rays through the volume. Positions are those of the texture, from 0 to 1 along each axis, while
 * lengths along the ray stay millimetres.
 */
export const FS_VOLUME = `#version 300 es
precision highp float;
precision highp int;
precision highp sampler2D;
precision highp sampler3D;
in vec2 vNdc;
out vec4 cor;

uniform sampler3D uVolume;
uniform sampler3D uRotulos;
uniform sampler2D uTabela;
uniform sampler2D uCoresRotulo;
uniform sampler3D uBlocos;
uniform mat3 uCamera;
uniform vec3 uExtensao;
uniform vec2 uMeia;
uniform vec2 uDeslocamento;
uniform vec3 uCaixaMin;
uniform vec3 uCaixaMax;
uniform vec2 uJanela;
uniform float uPasso;
uniform float uPassoRef;
uniform int uMaxPassos;
uniform int uModo;
uniform int uCorNoExtremo;
uniform int uIluminar;
uniform vec3 uLuz;
uniform vec3 uPassoTex;
uniform vec3 uGradEscala;
uniform float uAmbiente;
uniform float uDifusa;
uniform float uEspecular;
uniform float uBrilho;
uniform int uUsarRotulos;
uniform float uOpacidadeRotulo;
uniform float uGanho;

float raw(vec3 p) {
  return textureLod(uVolume, p, 0.0).r;
}

vec3 lit(vec3 colour, vec3 normal) {
  vec3 viewer = uCamera[2];
  vec3 light = normalize(uLuz);
  // A surface has no wrong side: tissue may be darker than what surrounds it.
  vec3 n = dot(normal, viewer) < 0.0 ? -normal : normal;
  float specular = uEspecular * pow(max(dot(n, normalize(light + viewer)), 0.0), uBrilho);
  return colour * (uAmbiente + uDifusa * max(dot(n, light), 0.0)) + specular;
}

void main() {
  cor = vec4(0.0, 0.0, 0.0, 1.0);
  vec2 onPlane = vNdc * uMeia + uDeslocamento;
  vec3 o = (uCamera[0] * onPlane.x + uCamera[1] * onPlane.y) / uExtensao + 0.5;
  vec3 d = -uCamera[2] / uExtensao;
  d = mix(d, vec3(1e-9), lessThan(abs(d), vec3(1e-9)));

  vec3 ta = (uCaixaMin - o) / d;
  vec3 tb = (uCaixaMax - o) / d;
  vec3 near = min(ta, tb);
  vec3 far = max(ta, tb);
  float tEnter = max(near.x, max(near.y, near.z));
  float tExit = min(far.x, min(far.y, far.z));
  if (tExit <= tEnter) return;

  // Where a clip plane, or the volume's own end, cuts through tissue, the differences of its values are noise: the
  // face itself is lit.
  vec3 face = normalize(vec3(equal(near, vec3(tEnter))));
  float cutDepth = tEnter + 3.0 * uPassoRef;

  // Regular samples would show as rings. A ray shorter than a step still has one.
  float noise = fract(sin(12.9898 * gl_FragCoord.x + 78.233 * gl_FragCoord.y) * 43758.5453);
  float start = tEnter + min(uPasso, tExit - tEnter) * noise;

  vec3 blocks = 1.0 / (8.0 * uPassoTex);
  vec3 ahead = step(0.0, d);
  ivec3 lastBlock = textureSize(uBlocos, 0) - 1;
  float blockEnd = start - 1.0;

  float perWindow = 1.0 / max(uJanela.y - uJanela.x, 1e-6);
  float opacityPower = uPasso / uPassoRef;
  float extreme = uModo == 1 ? 0.0 : 1.0;
  vec3 colour = vec3(0.0);
  float opacity = 0.0;
  int at = 0;
  for (int i = 0; i < ${MAX_PASSOS_SHADER}; i++) {
    float t = start + float(at) * uPasso;
    if (at >= uMaxPassos || t > tExit) break;
    vec3 p = o + t * d;
    if (t > blockEnd) {
      ivec3 block = clamp(ivec3(floor(p * blocks)), ivec3(0), lastBlock);
      vec3 ends = ((vec3(block) + ahead) / blocks - o) / d;
      blockEnd = min(ends.x, min(ends.y, ends.z));
      float most = texelFetch(uBlocos, block, 0).r;
      float known = uModo == 0 ? 0.0 : uModo == 1 ? extreme : 1.0 - extreme;
      if (most <= known) {
        // In whole steps, so that the picture is the same as without stepping over.
        at += max(1, int(ceil((blockEnd - t) / uPasso)));
        cutDepth = tEnter;
        continue;
      }
    }
    at++;
    float s = clamp((raw(p) - uJanela.x) * perWindow, 0.0, 1.0);
    if (uModo == 1) {
      extreme = max(extreme, s);
      if (extreme >= 1.0) break;
      continue;
    }
    if (uModo == 2) {
      extreme = min(extreme, s);
      if (extreme <= 0.0) break;
      continue;
    }

    vec4 tissue = textureLod(uTabela, vec2(s, 0.5), 0.0);
    vec3 c = tissue.rgb;
    float a = tissue.a * uGanho;
    if (uUsarRotulos == 1) {
      float label = textureLod(uRotulos, p, 0.0).r * 255.0;
      vec4 shown = textureLod(uCoresRotulo, vec2((label + 0.5) / 256.0, 0.5), 0.0);
      if (shown.a > 0.5) {
        c = mix(c, shown.rgb, uOpacidadeRotulo);
        a = max(a, uOpacidadeRotulo * 0.85);
      }
    }
    if (a <= 0.004) cutDepth = tEnter;
    if (a <= 0.0) continue;
    if (uIluminar == 1 && a > 0.004) {
      if (t < cutDepth) {
        c = lit(c, face);
      } else {
        // Of the values themselves: beyond the window's limits they would have no slope.
        vec3 slope = uGradEscala * vec3(
          raw(p + vec3(uPassoTex.x, 0.0, 0.0)) - raw(p - vec3(uPassoTex.x, 0.0, 0.0)),
          raw(p + vec3(0.0, uPassoTex.y, 0.0)) - raw(p - vec3(0.0, uPassoTex.y, 0.0)),
          raw(p + vec3(0.0, 0.0, uPassoTex.z)) - raw(p - vec3(0.0, 0.0, uPassoTex.z)));
        float steepness = length(slope);
        if (steepness > 1e-6) c = lit(c, -slope / steepness);
      }
    }
    float part = 1.0 - pow(max(1.0 - clamp(a, 0.0, 1.0), 1e-6), opacityPower);
    colour += (1.0 - opacity) * part * clamp(c, 0.0, 1.0);
    opacity += (1.0 - opacity) * part;
    if (opacity > 0.995) break;
  }

  if (uModo == 0) cor.rgb = colour;
  else cor.rgb = uCorNoExtremo == 1 ? textureLod(uTabela, vec2(extreme, 0.5), 0.0).rgb : vec3(extreme);
}`
