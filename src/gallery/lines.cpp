// A mesh that is rebuilt in every frame, and debug lines.
#include "engine/render/debug_lines.h"
#include "engine/render/mesh_renderer.h"
#include "engine/scene/frame.h"

namespace Gallery {

using namespace Engine;

namespace {

constexpr int crossSections = 40;  // of the ribbon, each with two corners
constexpr float width = 0.5f;

/// A ribbon in the wind. Its material repeats a texture along it.
class Ribbon : public Behaviour {
 public:
  static void Describe(Description<Ribbon>& d) {
    d.Base<Behaviour>().Fields<&Ribbon::length, &Ribbon::high>().FieldsFromSameObject<&Ribbon::renderer>();
  }
  void Created() override {
    mesh->MarkDynamic();
    corners.resize(crossSections * 2);
    std::vector<Vec2> uv, across;
    std::vector<int> triangles;
    for (int i = 0; i < crossSections; ++i) {
      const float along = float(i) / float(crossSections - 1);
      for (const float side : {0.f, 1.f}) {
        uv.emplace_back(along, side);
        across.emplace_back(side, along);
      }
      if (i)
        // Two triangles between the previous cross section and this one.
        for (const int corner : {-2, -1, 0, 0, -1, 1}) triangles.push_back(i * 2 + corner);
    }
    mesh->SetVertices(corners);
    mesh->SetUv(/*channel=*/0, uv);
    mesh->SetUv(/*channel=*/1, across);
    mesh->SetTriangles(triangles);
    renderer->SetMesh(mesh);
  }
  void Update() override {
    const auto seconds = static_cast<float>(Frame::Time());
    auto centreLine = [&](float along) {
      return Vec2((along - 0.5f) * length, std::sin(along * 9 - seconds * 3) * high * (0.2f + along));
    };
    for (int i = 0; i < crossSections; ++i) {
      const float along = float(i) / float(crossSections - 1);
      const Vec2 centre = centreLine(along), tangent = glm::normalize(centreLine(along + 0.01f) - centre);
      const Vec2 toEdge = Vec2(-tangent.y, tangent.x) * (width / 2);
      corners[static_cast<std::size_t>(i) * 2] = Vec3(centre - toEdge, 0);
      corners[static_cast<std::size_t>(i) * 2 + 1] = Vec3(centre + toEdge, 0);
    }
    mesh->SetVertices(corners);
  }

 private:
  float length = 9, high = 0.7f;
  Ref<MeshRenderer> renderer;
  Asset<Mesh> mesh = MakeAsset<Mesh>();
  std::vector<Vec3> corners;
};

/// Draws debug lines that rotate around the object.
class Rays : public Behaviour {
 public:
  static void Describe(Description<Rays>& d) { d.Base<Behaviour>().Fields<&Rays::radius>(); }
  void Update() override {
    const Vec3 centre = GetTransform().Position();
    const auto seconds = static_cast<float>(Frame::Time());
    for (int i = 0; i < 12; ++i) {
      const float angle = seconds / 2 + float(i) * 0.5236f;  // 30 degrees apart
      const Vec3 direction(std::cos(angle), std::sin(angle), 0);
      DebugLine(centre + direction * 0.8f, centre + direction * radius,
                i % 3 ? Colour::Hex(0x8be0ff) : Colour::Hex(0xffec7a));
    }
  }

 private:
  float radius = 2.4f;
};

ENGINE_REGISTER(Ribbon, Rays);

}  // namespace

}  // namespace Gallery
