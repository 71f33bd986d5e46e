// The dots of the aim line: a light tone of the bubble's colour, so that they stand out on every sky.
uniform sampler2D _MainTex;
uniform vec4 _Color = 1,1,1,1;
uniform float _FadeLine = 0;   // 1 on the last piece, whose last dots fade a little
uniform float _SolidLine = 0;  // 1: a plain strip in place of the dots
vec4 Shade() {
  vec4 picture = mix(MainTex(uv), vec4(1.0), _SolidLine);
  vec3 pure = _Color.rgb / max(max(_Color.r, _Color.g), max(_Color.b, 0.01));
  vec4 light = Multiplied(vec4(mix(pure, vec3(1.0), 0.66), _Color.a));
  return picture * light * tint * (1.0 - 0.25 * _FadeLine * smoothstep(0.8, 1.0, uv2.y));
}
