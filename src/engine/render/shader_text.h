// The code that the engine puts before every shader, and the engine's own shaders.
#pragma once
#include <string_view>
#include <utility>

namespace Engine::ShaderText {

inline constexpr std::string_view common = R"(#version 300 es
precision highp float;
precision highp int;
precision mediump sampler2D;
uniform mat4 view, place;
uniform vec4 tint;
uniform vec2 screen;
uniform float time;
uniform vec3 eye, ahead;
vec2 WorldToViewport(vec3 point) {
  vec4 seen = view * vec4(point, 1);
  return seen.xy / seen.w * 0.5 + 0.5;
}
)";

inline constexpr std::string_view vertex = R"(
layout(location = 0) in vec3 cornerAt;
layout(location = 1) in vec2 cornerUv;
layout(location = 2) in vec4 cornerColour;
layout(location = 3) in vec2 cornerUv2;
layout(location = 4) in vec4 cornerEdge;
out vec3 at;
out vec2 uv, uv2;
out vec4 colour, edge;
void main() {
  vec4 world = place * vec4(cornerAt, 1);
  at = world.xyz;
  uv = cornerUv;
  uv2 = cornerUv2;
  colour = cornerColour * tint;
  edge = cornerEdge;
  gl_Position = view * world;
}
)";

inline constexpr std::string_view fragment = R"(
in vec3 at;
in vec2 uv, uv2;
in vec4 colour, edge;
out vec4 shaded;
vec4 Multiplied(vec4 c) { return vec4(c.rgb * c.a, c.a); }
)";

// Part() reads a colour from one of the pictures in a texture. If `uv` is outside 0 to 1, the picture is
// repeated. Empty edges of the picture, which the packer has trimmed off, are transparent.
inline constexpr std::string_view partFunction = R"(
vec4 Part(sampler2D page, vec2 uv, vec4 tiling, vec4 part, vec4 limits) {
  vec2 wanted = part.xy + fract(uv * tiling.xy + tiling.zw) * part.zw;
  vec2 there = clamp(wanted, limits.xy, limits.zw);
  vec2 beside = abs(wanted - there) * vec2(textureSize(page, 0));
  vec2 scale = tiling.xy * part.zw;  // of the whole, since a repetition is a jump
  return textureGrad(page, there, dFdx(uv) * scale, dFdy(uv) * scale) * step(max(beside.x, beside.y), 0.51);
}
)";

inline constexpr std::string_view mainFunction = R"(
void main() { shaded = Shade(); }
)";
inline constexpr std::string_view mainForHoles = R"(
void main() {
  shaded = Shade();
  if (shaded.a < 0.5) discard;
}
)";

/// The names and texts of the engine's own shaders.
inline constexpr std::pair<std::string_view, std::string_view> engineShaders[] = {
    // Here uv is a position in the whole texture. The bias of -0.5 keeps small pictures sharp.
    {"sprite", R"(
uniform sampler2D _MainTex;
vec4 Shade() { return texture(_MainTex, uv, -0.5) * colour; }
)"},
    // uv2: the letter's extra weight and the width of its edge, both in units of the font's distance field.
    {"text", R"(
uniform sampler2D _MainTex;
vec4 Shade() {
  float inside = texture(_MainTex, uv).r - 0.5 + uv2.x;
  float pixel = max(length(vec2(dFdx(inside), dFdy(inside))) * 0.75, 0.002);
  float letter = clamp(inside / pixel + 0.5, 0.0, 1.0);
  float all = clamp((inside + uv2.y) / pixel + 0.5, 0.0, 1.0);
  return mix(edge, colour, letter) * all;
}
)"},
    // uv2.x is the position across the line, and uv2.y the position along it. The vertex colours are ignored,
    // as they contain distances instead of colours.
    {"line", R"(
uniform sampler2D _MainTex;
uniform vec4 _Color = 1,1,1,1;
uniform float _FadeLine = 0;
uniform float _SolidLine = 0;  // 1: a plain strip in place of the picture
vec4 Shade() {
  float pixel = fwidth(uv2.x);
  float side = pixel > 0.0 ? clamp(min(uv2.x, 1.0 - uv2.x) / pixel, 0.0, 1.0) : 1.0;  // smooth borders
  vec4 picture = mix(MainTex(uv), vec4(1.0), _SolidLine);
  return picture * Multiplied(_Color) * tint * (side * (1.0 - _FadeLine * uv2.y * uv2.y));
}
)"},
    {"mesh", R"(
uniform sampler2D _MainTex;
vec4 Shade() { return MainTex(uv) * colour; }
)"},
    {"tinted", R"(
uniform sampler2D _MainTex;
uniform vec4 _TintColor = 1,1,1,1;
vec4 Shade() { return MainTex(uv) * colour * Multiplied(_TintColor); }
)"},
    {"model", R"(stage model
vec4 Shade() { return Model(); }
)"},
    {"outline", R"(stage outline
vec4 Shade() { return Model(); }
)"},
    // A round spot, with uv from -1 to 1: the glow of a lamp, or a shadow if uv2.x is 1.
    {"spot", R"(
vec4 Shade() {
  float inside = max(0.0, 1.0 - length(uv));
  return colour * mix(inside * inside * (0.75 + 0.25 * inside), smoothstep(0.0, 0.42, inside), uv2.x);
}
)"},
};

}  // namespace Engine::ShaderText
