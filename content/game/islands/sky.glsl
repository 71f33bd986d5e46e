// Sky and sea. The sea is the face of a little globe, so that its horizon lies below the island.
uniform vec4 _Top;
uniform vec4 _Middle;
uniform vec4 _Horizon;
uniform float _Seed;

float Hash(float n) { return fract(sin((n + _Seed * 19.7) * 127.1) * 43758.5453); }
float Below(float from, float to, float x) { return 1.0 - smoothstep(from, to, x); }

vec3 Steps(float t, vec3 a, vec3 b, vec3 c, vec3 d, vec3 e, vec4 ends) {
  a = mix(mix(a, b, smoothstep(0.0, ends.x, t)), c, smoothstep(ends.x, ends.y, t));
  return mix(mix(a, d, smoothstep(ends.y, ends.z, t)), e, smoothstep(ends.z, ends.w, t));
}

// Returns 1 inside clouds: `count` round heaps all around the horizon, high in some directions and flat in others.
float Heap(float turn, float up, float count, float tall, float seed) {
  vec2 p = vec2(turn, up) * count / 6.2831853;
  vec3 cell = floor(p.x) + vec3(-0.5, 0.5, 1.5), id = mod(cell, count);
  vec3 chance = fract(id * (id * 0.173 + seed) * 0.618), radius = 0.85 + 0.45 * chance;
  vec3 hill = abs(fract(id * 7.0 / count + seed * 0.13) * 2.0 - 1.0);
  vec3 x = p.x - cell, y = max(p.y - (hill * hill * tall - 2.0 + 0.7 * fract(chance * 7.3)), 0.0);
  vec3 inside = radius - sqrt(x * x + y * y);
  return smoothstep(0.0, 0.05, max(inside.x, max(inside.y, inside.z)));
}

vec4 Shade() {
  vec3 ray = normalize(at - eye);
  float up = asin(ray.y) + 0.576, turn = atan(ray.x, ray.z);
  // The afterglow is always behind the island.
  float aside = distance(normalize(ray.xz), normalize(ahead.xz));
  vec3 horizon = _Horizon.rgb, middle = _Middle.rgb, top = _Top.rgb;
  vec3 glow = mix(horizon, vec3(1.03, 0.95, 0.72), min(horizon.g * 1.1, 0.7));
  vec3 high = mix(middle, top, 0.45) + vec3(-0.01, 0.03, 0.09);
  vec3 c;
  if (up > 0.0) {
    c = Steps(up, glow, horizon, middle, high, top, vec4(0.07, 0.20, 0.36, 0.95));
    c = mix(c, glow, 0.75 * exp(-aside * aside * 14.0 - up * up * 60.0));
    c = mix(c, middle + vec3(0, 0.05, 0.07), Heap(turn, up - 0.15, 112.0, 3.0, 3.0) * 0.5 * smoothstep(0.06, 0.32, up));
    c = mix(c, mix(glow, horizon, 0.3), Heap(turn, up - 0.07, 140.0, 2.6, 11.0) * 0.7 * smoothstep(0.0, 0.18, up));
    vec2 spot = vec2(turn, up) * 16.0, cell = floor(spot);
    float star = Hash(cell.x * 7.0 + cell.y * 131.0);
    vec2 place = cell + 0.2 + 0.6 * fract(star * vec2(91.0, 57.0));
    float twinkle = 0.75 + 0.25 * sin(time * 1.7 + star * 90.0);
    float shine = Below(0.012, 0.028 + 0.03 * fract(star * 13.0), length(spot - place));
    c += vec3(0.65, 0.68, 0.85) * step(0.6, star) * shine * twinkle * smoothstep(0.4, 0.7, up);
  } else {
    float down = -up;
    c = Steps(down, mix(glow, horizon, 0.5), mix(horizon, middle, 0.45), mix(middle, high, 0.45), high * 0.92,
              mix(top, high, 0.25), vec4(0.03, 0.11, 0.24, 0.6));
    // Glints that taper to both ends, fewer and paler towards the eye.
    float row = floor(log(down + 0.02) * 7.0), line = exp((row + 0.5) / 7.0) - 0.02, thick = 0.0011 + line * 0.008;
    float along = turn / 0.1570796 + Hash(row) * 7.0, chance = Hash(row * 3.0 + mod(floor(along), 40.0));
    float reach = 0.012 + 0.04 * chance + 0.008 * sin(time * 0.8 + chance * 40.0);
    float outwards = abs(fract(along) - 0.5) * 0.1570796 / reach;
    float dash = abs(down - line) / (thick * 0.75 * max(1.0 - outwards * outwards, 0.001));
    dash = Below(0.8, 1.1, dash) * step(0.5, fract(chance * 17.0));
    c = mix(c, glow + 0.08, max(dash * 0.45 * Below(0.0, 0.34, down), Below(0.0, 0.004, down)));
  }
  return vec4(c, 1);
}
