// The sparks and the halo of a pet: cut off with its coat (pet.glsl), and faint while it is in shadow.
uniform sampler2D _MainTex;
uniform float _UpperEnd = 1;
uniform float _LowerEnd = 0;
uniform float _shadowing = 0;

vec4 Shade() {
  float height = WorldToViewport(at).y;
  return texture(_MainTex, uv) * colour * (step(_LowerEnd, height) * step(height, _UpperEnd) * (1.0 - _shadowing));
}
