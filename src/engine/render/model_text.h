// GLSL code that precedes every shader of the stages "model" and "outline".
#pragma once
#include <string_view>

namespace Engine::ModelText {

// The vertex shader below declares lamps and lampStrengths with a literal 24, which doesn't follow
// this constant, so change all three together. lampCount must not exceed it, or the loop would
// read past the arrays. The size of the bones array is a separate limit that happens to be the
// same number.
inline constexpr int maxLamps = 24;

// _TintColor: the colour of all tintable surfaces; with opacity 0 they keep their own.
// _Highlight: 1 gives all tintable surfaces a wide, honey-coloured outline.
// _Line: factor for the width of the outline.
// _Lit: 0 ignores lamps and dusk, for models on screens.
// _Haze: how much a distant model fades into the haze, 0 to 1.
inline constexpr std::string_view properties = R"(
uniform vec4 _TintColor = 1,1,1,0;
uniform float _Highlight = 0;
uniform float _Line = 1;
uniform float _Lit = 1;
uniform float _Haze = 0;
)";

inline constexpr std::string_view vertex = R"(
layout(location = 0) in vec3 cornerAt;
layout(location = 1) in vec3 cornerNormal;
layout(location = 2) in vec3 cornerHull;
layout(location = 3) in uvec4 cornerToneAndBones;
layout(location = 4) in vec2 cornerSkyAndShare;
uniform sampler2D palette;
uniform mat4 bones[24];
uniform int boneCount;
out vec3 at, normal;
#ifdef OUTLINE
uniform vec2 pixel;  // its size at the eye, which is 0 in perspective, and what each unit of distance adds
flat out vec3 ink;
#else
uniform vec4 lamps[24];  // place, and 1 / reach
uniform float lampStrengths[24];
uniform int lampCount;
out float sky, lamp;
flat out vec4 light, body;  // with gloss and glow
flat out vec3 deep;
#endif

vec4 Tone(int column) { return texelFetch(palette, ivec2(column, cornerToneAndBones.x), 0); }

void main() {
  vec4 point = vec4(cornerAt, 1);
#ifdef OUTLINE
  vec3 outward = cornerHull;
#else
  vec3 outward = cornerNormal;
#endif
  if (boneCount > 0) {
    float share = cornerSkyAndShare.y;
    mat4 move = bones[cornerToneAndBones.y] * share + bones[cornerToneAndBones.z] * (1.0 - share);
    point = move * point;
    outward = mat3(move) * outward;
  }
  at = (place * point).xyz;
  outward = mat3(place) * outward;
  float size = length(outward);
  normal = outward / max(size, 1e-6);

  vec4 shade = Tone(2);
  float tintable = step(0.25, shade.a), tinted = tintable * _TintColor.a;
  vec3 paint = _TintColor.rgb * mix(vec3(1), vec3(0.62, 0.38, 0.6), step(0.75, shade.a));
#ifdef OUTLINE
  vec4 line = Tone(3);
  ink = mix(line.rgb, paint * vec3(0.26, 0.14, 0.24) + vec3(0.06, 0.03, 0.1), tinted);
  float chosen = tintable * _Highlight;
  ink = mix(ink, vec3(1.0, 0.82, 0.3), chosen);
  // From 1.6 to 5 pixels of a picture 1920 high, and in a small one not much less than one.
  float dot_ = pixel.x + pixel.y * distance(eye, at), unit = dot_ * max(screen.y / 1920.0, 0.55);
  float width = clamp(0.035 * size, 1.6 * unit, 5.0 * unit) * line.a * _Line * (1.0 + 2.2 * chosen);
  width *= smoothstep(0.0, 0.05, size);  // what is hidden has no size
  at += normal * width;
  at += normalize(at - eye) * width * 0.5;  // lines stay behind what they surround
#else
  light = Tone(0), body = Tone(1);
  light.rgb = mix(light.rgb, mix(paint, vec3(1, 0.97, 0.82), 0.42), tinted);
  body.rgb = mix(body.rgb, paint, tinted);
  deep = mix(shade.rgb, paint * vec3(0.68, 0.55, 0.78), tinted);
  sky = cornerSkyAndShare.x;
  lamp = 0.0;
  for (int i = 0; i < lampCount; ++i) {
    vec3 way = lamps[i].xyz - at;
    float far = length(way * vec3(1, 0.5, 1)) * lamps[i].w;  // wide pools: height counts half
    lamp += (1.0 - smoothstep(0.1, 1.0, far)) * lampStrengths[i] *
            (0.65 + 0.35 * dot(normal, way) * inversesqrt(dot(way, way) + 1e-4));
  }
#endif
  gl_Position = view * vec4(at, 1);
  // Screens hang 10 in front of the camera. What is lit and comes nearer keeps its depth behind them; so
  // do shadows, in lamp.cpp.
  float near = 11.5 - gl_Position.w;
  if (_Lit > 0.5 && near > 0.0) {
    vec3 ahead = vec3(view[0].w, view[1].w, view[2].w);  // 0 without perspective
    vec4 behind = view * vec4(at + ahead * near * 0.9, 1);
    gl_Position.z = behind.z / behind.w * gl_Position.w;
  }
}
)";

// Mixes the tones in bands by how far the surface turns to the sun. Where sky is 0, lit reaches
// only about 0.5, so the light tone, which starts at 0.66, doesn't appear. Lamps add up in the
// vertex shader, so their sum is capped at 1 here. The tiny constants keep normalize and the
// division defined when the camera looks straight down or the surface faces it. A body alpha of 1
// replaces the shading with a glow, except under a bright arc on glass. Haze comes after all
// light, and grows from distance 30 to 100.
inline constexpr std::string_view fragment = R"(
in vec3 at, normal;
out vec4 shaded;
vec4 Multiplied(vec4 c) { return vec4(c.rgb * c.a, c.a); }
#ifdef OUTLINE
flat in vec3 ink;
vec4 Model() { return vec4(ink, 1) * tint; }
#else
in float sky, lamp;
flat in vec4 light, body;
flat in vec3 deep;
uniform vec3 dusk, haze;

vec4 Model() {
  vec3 n = normalize(normal), toEye = normalize(eye - at);
  vec3 across = normalize(vec3(-toEye.z, 0, toEye.x) + vec3(1e-5, 0, 0)), up = cross(across, toEye);
  vec2 disc = vec2(dot(n, across), dot(n, up));  // where this point would lie on a ball
  float edge = length(disc), towards = dot(disc, vec2(-0.62, 0.78)) / max(edge, 0.001);

  // The light turns with the camera: from every side it falls from the upper left.
  vec2 level = normalize(ahead.xz + vec2(0, 1e-5));
  vec3 sun = vec3(-0.49 * level.y - 0.41 * level.x, 0.77, 0.49 * level.x - 0.41 * level.y);
  float open = smoothstep(0.0, 0.85, sky), lit = (dot(n, sun) * 0.5 + 0.5) * mix(0.5, 1.0, open);
  vec3 c = mix(deep, body.rgb, smoothstep(0.34, 0.40, lit) * 0.75 + smoothstep(0.25, 0.70, lit) * 0.25);
  c = mix(c, light.rgb, smoothstep(0.66, 1.0, lit) * 0.8);
  c *= mix(vec3(0.50, 0.42, 0.66), vec3(1), open);
  // The world is dim and blue until a lamp is near.
  c = mix(c, mix(c * dusk, c * vec3(1.05, 0.99, 0.88) + vec3(0.07, 0.04, 0.0), min(lamp, 1.0)), _Lit);
  c += vec3(0.16, 0.10, 0.16) * smoothstep(0.80, 1.0, edge) * (1.0 - smoothstep(-0.6, 0.2, towards));

  // An arc of light along the upper left: thin and of its own colour on roofs and crowns, thick and white on
  // glass.
  float gloss = light.a, thin = mix(0.78, 0.68, gloss);
  float arc = smoothstep(thin - 0.02, thin + 0.01, edge) * (1.0 - smoothstep(0.83, 0.86, edge)) *
              smoothstep(0.82, 0.86, towards) *
              (1.0 - smoothstep(0.70, 0.88, n.y * step(gloss, 0.4))) *                         // not on lawns
              mix(1.0 - smoothstep(0.008, 0.03, fwidth(edge) * min(screen.y / 1920.0, 1.0)), 1.0,  // nor in folds
                  step(0.6, gloss));
  c = mix(c, mix(light.rgb, vec3(1), gloss), arc * min(gloss * 1.6, 0.95));

  vec3 shine = mix(light.rgb, body.rgb, smoothstep(0.25, 0.95, edge));
  shine = mix(shine, deep, smoothstep(0.86, 1.0, edge) * 0.6);
  c = mix(c, mix(shine, c, step(0.5, arc * gloss)), body.a);
  return vec4(mix(c, haze, _Haze * smoothstep(30.0, 100.0, distance(eye, at))), 1) * tint;
}
#endif
)";

}  // namespace Engine::ModelText
