#include "engine/render/smooth_edges.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/mesh.h"
#include "engine/render/painter.h"

namespace Engine {

ENGINE_REGISTER(SmoothEdges);

namespace {

/// The sizes of render targets are multiples of this, so that a moving model seldom needs a new target.
constexpr int step = 128;

/// A rectangle of the picture, in pixels.
struct Part {
  Vec2 least{1e9f}, greatest{-1e9f};
  void Add(Vec2 pixel) { least = glm::min(least, pixel), greatest = glm::max(greatest, pixel); }
  void Add(const Part& other) { Add(other.least), Add(other.greatest); }
  bool Touches(const Part& other) const {
    return glm::all(glm::lessThan(least, other.greatest)) && glm::all(glm::lessThan(other.least, greatest));
  }
};

/// Calls `take` with points in mesh space. For models these are some of the vertices in their current pose:
/// the bounding box would be too large, as it has room for every pose.
template <class Take>
void EachPoint(const DrawList::Call& solid, Take&& take) {
  const auto vertices = solid.mesh->Packed().vertices;
  constexpr std::size_t stride = 16;
  for (std::size_t i = 0; i < vertices.size(); i += stride) {
    const ModelVertex& vertex = vertices[i];
    const Vec4 at(vertex.at, 1);
    const auto moved = [&](int bone) { return solid.look.bones[vertex.bones[bone]] * at; };
    take(solid.look.bones.empty() ? at : glm::mix(moved(1), moved(0), float(vertex.share) / 255));
  }
  if (vertices.empty())
    for (int i = 0; i < 8; ++i) take(Vec4(solid.mesh->BoundsCorner(i), 1));
}

Part Around(const DrawList::Call& solid, const View& view) {
  const Vec2 size(view.width, view.height);
  const float room = size.y / 80;  // a margin for the outline, and for vertices that EachPoint skips
  const Mat4 toPicture = view.matrix * solid.toWorld;
  Part part;
  bool behind = false;
  EachPoint(solid, [&](const Vec4& point) {
    const Vec4 seen = toPicture * point;
    behind = behind || seen.w <= 0;
    part.Add((Vec2(seen) / seen.w + 1.f) / 2.f * size);
  });
  if (behind) return {Vec2(0), size};
  return {glm::max(glm::floor(part.least - room), Vec2(0)), glm::min(glm::ceil(part.greatest + room), size)};
}

/// Finds the parts of the picture that show solid meshes, and merges those that overlap.
void Collect(const DrawList& list, std::vector<Part>& parts) {
  parts.clear();
  for (const DrawList::Call& solid : list.Solids()) {
    if (!solid.mesh) continue;
    Part part = Around(solid, list.View());
    for (std::size_t i = 0; i < parts.size();) {
      if (!part.Touches(parts[i])) {
        ++i;
        continue;
      }
      part.Add(parts[i]);
      parts[i] = parts.back();
      parts.pop_back();
      i = 0;
    }
    parts.push_back(part);
  }
}

}  // namespace

void SmoothEdges::DrawAgain(const DrawList& list, RenderTarget* target, Colour background) const {
  auto& parts = State::Part<std::vector<Part>>();
  Collect(list, parts);
  for (const Part& part : parts) {
    const int left = int(part.least.x), bottom = int(part.least.y);
    const auto stepped = [](float length) { return (int(length) + step - 1) / step * step; };
    const int width = stepped(part.greatest.x - part.least.x),
              height = stepped(part.greatest.y - part.least.y);
    if (width <= 0 || height <= 0) continue;
    const auto sampled = RenderTarget::Lend(width, height, 24, samples);
    RenderTarget::Bind(sampled.get());
    RenderTarget::Clear(background);
    glViewport(-left, -bottom, list.View().width, list.View().height);
    Paint(list);
    const auto plain = RenderTarget::Lend(width, height, 0);
    plain->CopyFrom(sampled.get());
    plain->PutInto(target, left, bottom);
  }
}

}  // namespace Engine
