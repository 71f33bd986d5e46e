#include "engine/render/blur.h"

#include "engine/base/state.h"
#include "engine/render/draw_list.h"
#include "engine/render/painter.h"
#include "engine/render/screen.h"

namespace Engine {

ENGINE_REGISTER(Blur);

namespace {

const int texelId = Material::Id("_Texel");

/// Materials that halve the picture and enlarge it again, averaging neighbouring pixels each time.
struct Passes {
  Shader shrinkShader{R"(
uniform sampler2D _MainTex;
uniform vec2 _Texel;
vec4 Shade() {
  return (texture(_MainTex, uv) * 4.0 + texture(_MainTex, uv + _Texel) + texture(_MainTex, uv - _Texel) +
          texture(_MainTex, uv + _Texel * vec2(1, -1)) + texture(_MainTex, uv - _Texel * vec2(1, -1))) / 8.0;
}
)"};
  Shader growShader{R"(
uniform sampler2D _MainTex;
uniform vec2 _Texel;
vec4 Shade() {
  vec2 x = vec2(_Texel.x, 0), y = vec2(0, _Texel.y), half_ = _Texel * 0.5, other = half_ * vec2(1, -1);
  return (texture(_MainTex, uv + x) + texture(_MainTex, uv - x) + texture(_MainTex, uv + y) + texture(_MainTex, uv - y) +
          2.0 * (texture(_MainTex, uv + half_) + texture(_MainTex, uv - half_) + texture(_MainTex, uv + other) +
                 texture(_MainTex, uv - other))) / 12.0;
}
)"};
  Material shrink{&shrinkShader}, grow{&growShader};
  DrawList list;
};

/// Fills `target`, or the window if `target` is null, with the whole texture.
void DrawScaled(const Texture& texture, RenderTarget* target, Material* material) {
  auto& list = State::Get<Passes>().list;
  const float width = float(target ? target->Width() : Screen::Width()),
              height = float(target ? target->Height() : Screen::Height());
  if (material)
    material->Set(texelId, Vec4(1.f / float(texture.Width()), 1.f / float(texture.Height()), 0, 0));
  list.Begin(View::InPixels(int(width), int(height)), /*camera=*/nullptr);
  Vertex* v = list.AddQuads({.material = material, .texture = &texture}, 1);
  for (int i = 0; i < 4; ++i)
    v[i] = {{i & 1 ? width : 0, i & 2 ? height : 0, 0}, {float(i & 1), float(i >> 1)}};
  list.Finish();
  RenderTarget::Bind(target);
  RenderTarget::Clear({0, 0, 0, 0});
  Paint(list);
}

}  // namespace

void Blur::Soften(RenderTarget* target) const {
  if (!Graphics::Drawing() || strength < 1) return;
  auto& passes = State::Get<Passes>();
  int width = target ? target->Width() : Screen::Width(),
      height = target ? target->Height() : Screen::Height();
  constexpr int mostLevels = 8;
  RenderTarget::Borrowed levels[mostLevels];  // each half as large as the one before
  const int count = std::min(strength, mostLevels);
  for (int i = 0; i < count; ++i) {
    width = std::max(width / 2, 1), height = std::max(height / 2, 1);
    levels[i] = RenderTarget::Borrow(width, height, /*depthBits=*/0);
    if (i == 0)
      levels[0]->CopyFrom(target);
    else
      DrawScaled(*levels[i - 1]->AsTexture(), levels[i].get(), &passes.shrink);
  }
  for (int i = count - 1; i > 0; --i) DrawScaled(*levels[i]->AsTexture(), levels[i - 1].get(), &passes.grow);
  DrawScaled(*levels[0]->AsTexture(), target, /*material=*/nullptr);
}

}  // namespace Engine
