#include "engine/render/blur.h"

#include <string_view>

#include "engine/base/state.h"
#include "engine/render/draw_list.h"
#include "engine/render/painter.h"
#include "engine/render/screen.h"

namespace Engine {

ENGINE_REGISTER(Blur);

namespace {

const int texelId = Material::Id("_Texel");

// This shader halves the width and height of a picture. Each new pixel is an average of the old pixels around
// it.
constexpr std::string_view shrinkText = R"(
uniform sampler2D _MainTex;
uniform vec2 _Texel;  // the size of a pixel of the old picture
vec4 Shade() {
  return (texture(_MainTex, uv) * 4.0 + texture(_MainTex, uv + _Texel) + texture(_MainTex, uv - _Texel) +
          texture(_MainTex, uv + _Texel * vec2(1, -1)) + texture(_MainTex, uv - _Texel * vec2(1, -1))) / 8.0;
}
)";

// This shader doubles the size of a picture, and blurs it: each new pixel is an average of the colours at
// eight points around it.
constexpr std::string_view growText = R"(
uniform sampler2D _MainTex;
uniform vec2 _Texel;  // the size of a pixel of the old picture
vec4 Shade() {
  vec2 right = vec2(_Texel.x, 0), up = vec2(0, _Texel.y);
  vec2 rising = _Texel * 0.5, falling = rising * vec2(1, -1);  // half a pixel along the diagonals
  return (texture(_MainTex, uv + right) + texture(_MainTex, uv - right) +
          texture(_MainTex, uv + up) + texture(_MainTex, uv - up) +
          2.0 * (texture(_MainTex, uv + rising) + texture(_MainTex, uv - rising) +
                 texture(_MainTex, uv + falling) + texture(_MainTex, uv - falling))) / 12.0;
}
)";

struct Passes {
  Shader shrinkShader{shrinkText}, growShader{growText};
  Material shrinkMaterial{&shrinkShader}, growMaterial{&growShader};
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

void Blur::Apply(RenderTarget* target) const {
  if (!Graphics::Drawing() || strength < 1) return;
  auto& passes = State::Get<Passes>();
  int width = target ? target->Width() : Screen::Width(),
      height = target ? target->Height() : Screen::Height();
  // Halves the picture several times, and enlarges it again as often. Each of these steps blurs it.
  constexpr int maxLevels = 8;
  RenderTarget::Borrowed levels[maxLevels];  // each half as large as the one before
  const int levelCount = std::min(strength, maxLevels);
  for (int i = 0; i < levelCount; ++i) {
    width = std::max(width / 2, 1), height = std::max(height / 2, 1);
    levels[i] = RenderTarget::Borrow(width, height, /*depthBits=*/0);
    if (i == 0)
      levels[0]->CopyFrom(target);
    else
      DrawScaled(*levels[i - 1]->AsTexture(), levels[i].get(), &passes.shrinkMaterial);
  }
  for (int i = levelCount - 1; i > 0; --i)
    DrawScaled(*levels[i]->AsTexture(), levels[i - 1].get(), &passes.growMaterial);
  DrawScaled(*levels[0]->AsTexture(), target, /*material=*/nullptr);
}

}  // namespace Engine
