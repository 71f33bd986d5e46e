stage outline
// The line round a pet: cut off and darkened with its coat (pet.glsl).
uniform float _UpperEnd = 1;
uniform float _LowerEnd = 0;
uniform float _shadowing = 0;
uniform vec4 _innerShadowColor = 0,0,0,1;
uniform vec4 _outerShadowColor = 0,0,0,1;

vec4 Shade() {
  float height = WorldToViewport(at).y;
  if (height > _UpperEnd || height < _LowerEnd) discard;
  vec3 shadow = mix(_innerShadowColor.rgb, _outerShadowColor.rgb, 0.25) * 0.55;
  return vec4(mix(Model().rgb, shadow, min(_shadowing * 1.4, 1.0)), 1);
}
