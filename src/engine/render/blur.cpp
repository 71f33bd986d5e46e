#include "engine/render/blur.h"

#include "engine/base/state.h"
#include "engine/render/draw_list.h"
#include "engine/render/painter.h"
#include "engine/render/screen.h"

namespace Engine {

ENGINE_REGISTER(Blur);

namespace {

const int texel = Material::Id("_Texel");

/// Shaders that halve the picture and enlarge it again, averaging neighbouring pixels each time.
struct Passes {
  Shader shrinking{R"(
uniform sampler2D _MainTex;
uniform vec2 _Texel;
vec4 Shade() {
  return (texture(_MainTex, uv) * 4.0 + texture(_MainTex, uv + _Texel) + texture(_MainTex, uv - _Texel) +
          texture(_MainTex, uv + _Texel * vec2(1, -1)) + texture(_MainTex, uv - _Texel * vec2(1, -1))) / 8.0;
}
)"};
  Shader growing{R"(
uniform sampler2D _MainTex;
uniform vec2 _Texel;
vec4 Shade() {
  vec2 x = vec2(_Texel.x, 0), y = vec2(0, _Texel.y), half_ = _Texel * 0.5, other = half_ * vec2(1, -1);
  return (texture(_MainTex, uv + x) + texture(_MainTex, uv - x) + texture(_MainTex, uv + y) + texture(_MainTex, uv - y) +
          2.0 * (texture(_MainTex, uv + half_) + texture(_MainTex, uv - half_) + texture(_MainTex, uv + other) +
                 texture(_MainTex, uv - other))) / 12.0;
}
)"};
  Material shrink{&shrinking}, grow{&growing};
  DrawList list;
};

void Copy(const Texture& from, RenderTarget* to, Material* material) {
  auto& list = State::Part<Passes>().list;
  const float width = float(to ? to->Width() : Screen::Width()),
              height = float(to ? to->Height() : Screen::Height());
  if (material) material->Set(texel, Vec4(1.f / float(from.Width()), 1.f / float(from.Height()), 0, 0));
  list.Begin(View::Pixels(int(width), int(height)), nullptr);
  Vertex* v = list.Quads({.material = material, .page = &from}, 1);
  for (int i = 0; i < 4; ++i)
    v[i] = {{i & 1 ? width : 0, i & 2 ? height : 0, 0}, {float(i & 1), float(i >> 1)}};
  list.Finish();
  RenderTarget::Bind(to);
  RenderTarget::Clear({0, 0, 0, 0});
  Paint(list);
}

}  // namespace

void Blur::Soften(RenderTarget* target) const {
  if (!Graphics::Drawing() || strength < 1) return;
  auto& passes = State::Part<Passes>();
  int width = target ? target->Width() : Screen::Width(),
      height = target ? target->Height() : Screen::Height();
  constexpr int most = 8;
  RenderTarget::Lent levels[most];
  const int steps = std::min(strength, most);
  for (int i = 0; i < steps; ++i) {
    width = std::max(width / 2, 1), height = std::max(height / 2, 1);
    levels[i] = RenderTarget::Lend(width, height, 0);
    if (i == 0)
      levels[0]->CopyFrom(target);
    else
      Copy(*levels[i - 1]->Picture(), levels[i].get(), &passes.shrink);
  }
  for (int i = steps - 1; i > 0; --i) Copy(*levels[i]->Picture(), levels[i - 1].get(), &passes.grow);
  Copy(*levels[0]->Picture(), target, nullptr);
}

}  // namespace Engine
