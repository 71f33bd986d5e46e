stage model
// A pet's coat. In the pet shop it is cut off above and below the list, and darkened until it is bought.
uniform float _UpperEnd = 1;
uniform float _LowerEnd = 0;
uniform float _shadowing = 0;
uniform vec4 _innerShadowColor = 0,0,0,1;
uniform vec4 _outerShadowColor = 0,0,0,1;

vec4 Shade() {
  vec4 c = Model();
  float height = WorldToViewport(at).y;
  if (height > _UpperEnd || height < _LowerEnd) discard;
  float rim = smoothstep(0.35, 0.85, 1.0 - abs(dot(normalize(normal), normalize(eye - at))));
  vec3 shadow = mix(_innerShadowColor.rgb, _outerShadowColor.rgb, rim);
  // What shines through takes the shadow's hue, so that the pet's colours stay a surprise.
  vec3 dimmed = mix(c.rgb, shadow * (0.4 + 1.6 * dot(c.rgb, vec3(0.3, 0.5, 0.2))), min(_shadowing * 1.3, 1.0));
  return vec4(mix(dimmed, shadow, _shadowing), 1);
}
