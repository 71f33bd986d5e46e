stage model
// Adds the body tone as light, more with its glow, and fades towards the model's edges.
vec4 Shade() {
  float facing = max(dot(normalize(normal), normalize(eye - at)), 0.0);
  return vec4(body.rgb, 0.25) * (0.42 + body.a) * facing * facing * facing;
}
