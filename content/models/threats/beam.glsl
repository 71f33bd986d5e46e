stage model
// The saucer's beam: brighter at its edges, with bands that rise.
vec4 Shade() {
  float edge = 1.0 - abs(dot(normalize(normal), normalize(eye - at)));
  float bands = smoothstep(0.55, 0.9, sin(at.y * 5.0 - time * 4.0));
  return vec4(0.4, 1.0, 0.78, 0.7) * (0.24 + 0.5 * edge * edge + 0.13 * bands);
}
