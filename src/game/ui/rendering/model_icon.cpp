#include "game/ui/rendering/model_icon.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/base/state.h"
#include "engine/render/draw_list.h"
#include "engine/render/painter.h"
#include "engine/render/render_target.h"

namespace QIV::UI {

ENGINE_REGISTER(ModelIcon);

namespace {

constexpr Engine::Vec3 iconAngles{24, 18, 0};  // degrees by which the view turns from the model's front
constexpr float iconDistance = 4;  // the camera's distance, divided by the diagonal of the model's box
constexpr float iconBorderFactor = 1.11f;
constexpr int iconSamples = 4;
constexpr float iconLineWidth = 1.3f;  // as bold as the outlines of flat icons

/// Cuts the picture to a square with round corners, and outlines what is left. This also gives an outline to
/// water, steam and cut edges.
struct IconContour {
  Engine::Shader shader{R"(
uniform sampler2D _MainTex;
vec4 Cut(vec2 p) {
  float outside = length(max(abs(p - 0.5) - 0.36, 0.0)) - 0.124;
  return texture(_MainTex, p) * clamp(-outside * screen.x, 0.0, 1.0);
}
vec4 Shade() {
  float near = 0.0;
  for (int i = 0; i < 12; ++i) near += Cut(uv + 0.009 * vec2(cos(float(i) * 0.5236), sin(float(i) * 0.5236))).a;
  vec4 model = Cut(uv);
  return model + vec4(0.27, 0.14, 0.3, 1.0) * min(near * 0.7, 1.0) * (1.0 - model.a);
}
)"};
  Engine::Material material{&shader};
};

bool ShowsModel(const Engine::MeshRenderer* renderer) {
  return renderer && renderer->Mesh() && renderer->Mesh()->IsModel();
}

/// Returns a view that shows every vertex that lies inside the icon's box (`centre` and `sides`). Other
/// vertices may be cut off.
Engine::View ViewOf(const std::vector<Engine::MeshRenderer*>& models, const ModelIcon& icon) {
  const Engine::Transform& transform = icon.GetTransform();
  const Engine::Mat4 worldToIcon = glm::inverse(transform.ToWorld());
  // In the icon's coordinates: a box around all vertices, and the vertices that must be visible.
  std::vector<Engine::Vec3> visibleVertices;
  Engine::Vec3 boxMin(1e9f), boxMax(-1e9f);
  for (const Engine::MeshRenderer* model : models) {
    const Engine::Mat4 modelToIcon = worldToIcon * model->GetTransform().ToWorld();
    for (const Engine::ModelVertex& vertex : model->Mesh()->Packed().vertices) {
      const Engine::Vec3 at(modelToIcon * Engine::Vec4(vertex.at, 1));
      boxMin = glm::min(boxMin, at), boxMax = glm::max(boxMax, at);
      if (glm::all(glm::lessThanEqual(glm::abs(at - icon.centre), icon.sides * 0.501f)))
        visibleVertices.push_back(at);
    }
  }

  // Looks at the middle of that box.
  const Engine::Quat rotation =
      transform.Rotation() * Engine::FromEuler(iconAngles + Engine::Vec3(0, icon.turn, 0));
  const float distance = glm::distance(boxMin, boxMax) * iconDistance;
  Engine::View view;
  view.right = rotation * view.right, view.up = rotation * view.up, view.forward = rotation * view.forward;
  view.eye = transform.PointToWorld((boxMin + boxMax) / 2.f) - view.forward * distance;
  view.width = view.height = ModelIcon::pixels;

  // Fits a square around the visible vertices, as they are seen from there.
  const Engine::Mat4 worldToView = glm::lookAtLH(view.eye, view.eye + view.forward, view.up);
  const Engine::Mat4 iconToView = worldToView * transform.ToWorld();
  Engine::Vec2 viewMin(1e9f), viewMax(-1e9f);
  for (const Engine::Vec3 vertex : visibleVertices) {
    const Engine::Vec4 at = iconToView * Engine::Vec4(vertex, 1);
    viewMin = glm::min(viewMin, Engine::Vec2(at) / at.z),
    viewMax = glm::max(viewMax, Engine::Vec2(at) / at.z);
  }
  const float nearDistance = distance / 2;
  const Engine::Vec2 middle = (viewMin + viewMax) / 2.f * nearDistance,
                     size = (viewMax - viewMin) * nearDistance;
  const float halfSide = std::max(size.x, size.y) / 2 * iconBorderFactor;
  // The second matrix moves the middle of the square to the middle of the picture.
  view.matrix =
      glm::frustumLH_NO(-halfSide, halfSide, -halfSide, halfSide, nearDistance, distance * 2) *
      Engine::Mat4({1, 0, 0, 0}, {0, 1, 0, 0}, Engine::Vec4(-middle / nearDistance, 1, 0), {0, 0, 0, 1}) *
      worldToView;
  return view;
}

/// Draws the models with bolder lines, and smooths their edges.
void DrawModels(const std::vector<Engine::MeshRenderer*>& models, const Engine::View& view,
                Engine::RenderTarget& target) {
  Engine::DrawList list;
  list.Begin(view, nullptr);
  std::vector<Engine::Properties> originalOverrides;
  for (Engine::MeshRenderer* model : models) {
    originalOverrides.push_back(model->Overrides());
    model->Overrides().Set(Engine::Material::Id("_Line"), iconLineWidth);
    model->MeshRenderer::Draw(list);  // ignores the bones, so the icon shows the rest pose
  }
  list.Finish();
  const auto multisampled = Engine::RenderTarget::Borrow(view.width, view.height, 24, iconSamples);
  Engine::RenderTarget::Bind(multisampled.get());
  Engine::RenderTarget::Clear({0, 0, 0, 0});
  Engine::Paint(list);
  target.CopyFrom(multisampled.get());
  for (std::size_t i = 0; i < models.size(); ++i) models[i]->Overrides() = originalOverrides[i];
}

/// Draws the picture as large as the target, with IconContour.
void DrawWithContour(const Engine::Texture& picture, Engine::RenderTarget& target) {
  Engine::DrawList list;
  list.Begin(Engine::View::InPixels(target.Width(), target.Height()), nullptr);
  Engine::Vertex* corners =
      list.AddQuads({.material = &Engine::State::Get<IconContour>().material, .texture = &picture}, 1);
  for (int i = 0; i < 4; ++i) {
    const int x = i & 1, y = i >> 1;  // each 0 or 1
    const Engine::Vec2 uv(x, y);
    corners[i] = {Engine::Vec3(uv * Engine::Vec2(target.Width(), target.Height()), 0), uv};
  }
  list.Finish();
  Engine::RenderTarget::Bind(&target);
  Engine::RenderTarget::Clear({0, 0, 0, 0});
  Engine::Paint(list);
}

}  // namespace

const Engine::Asset<Engine::Sprite>& ModelIcon::Sprite() {
  auto* ownModel = Get<Engine::MeshRenderer>();
  if (sprite || !ShowsModel(ownModel)) return sprite;
  std::vector<Engine::MeshRenderer*> models{ownModel};
  for (const auto& other : otherModels)
    if (ShowsModel(other.Get())) models.push_back(other.Get());
  Engine::RenderTarget picture(pixels, pixels, /*depthBits=*/0);
  const bool hasGraphics = Engine::Graphics::Drawing();
  if (hasGraphics) {  // in tests without graphics, the picture stays empty
    const auto withoutContour = Engine::RenderTarget::Borrow(pixels, pixels, /*depthBits=*/0);
    DrawModels(models, ViewOf(models, *this), *withoutContour);
    DrawWithContour(*withoutContour->AsTexture(), picture);
  }
  return sprite = Engine::MakeAsset<Engine::Sprite>(picture.AsTexture());
}

}  // namespace QIV::UI
