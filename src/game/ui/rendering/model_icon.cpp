#include "game/ui/rendering/model_icon.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/render/mesh_renderer.h"
#include "engine/render/painter.h"
#include "engine/render/render_target.h"

namespace QIV::UI {

ENGINE_REGISTER(ModelIcon);

namespace {

constexpr Engine::Vec3 iconAngles{24, 18, 0};  // of the view, from the model's front
constexpr float iconDistance = 4;              // in diagonals of the model's box
constexpr float iconBorder = 1.08f;
constexpr int iconSamples = 4;

/// Fits the corners of the model that lie in the icon's box into the picture.
Engine::View ViewOf(const Engine::PackedMesh& model, const ModelIcon& icon) {
  const Engine::Transform& transform = icon.GetTransform();
  const Engine::Quat rotation = transform.Rotation() * Engine::FromEuler(iconAngles);
  const float distance = glm::distance(model.least, model.greatest) * iconDistance;
  Engine::View view;
  view.right = rotation * view.right, view.up = rotation * view.up, view.forward = rotation * view.forward;
  view.eye = transform.PointToWorld((model.least + model.greatest) / 2.f) - view.forward * distance;
  view.width = view.height = ModelIcon::pixels;
  const Engine::Mat4 toView = glm::lookAtLH(view.eye, view.eye + view.forward, view.up);

  const Engine::Mat4 fromModel = toView * transform.ToWorld();
  Engine::Vec2 least(1e9f), greatest(-1e9f);
  for (const Engine::ModelVertex& vertex : model.vertices) {
    if (glm::any(glm::greaterThan(glm::abs(vertex.at - icon.centre), icon.sides * 0.501f))) continue;
    const Engine::Vec4 at = fromModel * Engine::Vec4(vertex.at, 1);
    least = glm::min(least, Engine::Vec2(at) / at.z), greatest = glm::max(greatest, Engine::Vec2(at) / at.z);
  }
  const float nearest = distance / 2;
  const Engine::Vec2 middle = (least + greatest) / 2.f * nearest, size = (greatest - least) * nearest;
  const float half = std::max(size.x, size.y) / 2 * iconBorder;
  view.matrix =
      glm::frustumLH_NO(-half, half, -half, half, nearest, distance * 2) *
      Engine::Mat4({1, 0, 0, 0}, {0, 1, 0, 0}, Engine::Vec4(-middle / nearest, 1, 0), {0, 0, 0, 1}) * toView;
  return view;
}

}  // namespace

const Engine::Asset<Engine::Sprite>& ModelIcon::Sprite() {
  auto* renderer = Get<Engine::MeshRenderer>();
  if (sprite || !renderer || !renderer->Mesh() || !renderer->Mesh()->IsModel()) return sprite;
  Engine::RenderTarget picture(pixels, pixels, 0);
  if (Engine::Graphics::Drawing()) {
    Engine::DrawList list;
    list.Begin(ViewOf(renderer->Mesh()->Packed(), *this), nullptr);
    renderer->Draw(list);
    list.Finish();
    const auto sampled = Engine::RenderTarget::Lend(pixels, pixels, 24, iconSamples);
    Engine::RenderTarget::Bind(sampled.get());
    Engine::RenderTarget::Clear({0, 0, 0, 0});
    Engine::Paint(list);
    picture.CopyFrom(sampled.get());
  }
  return sprite = Engine::MakeAsset<Engine::Sprite>(picture.Picture());
}

}  // namespace QIV::UI
