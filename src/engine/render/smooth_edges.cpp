#include "engine/render/smooth_edges.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/mesh.h"
#include "engine/render/painter.h"

namespace Engine {

ENGINE_REGISTER(SmoothEdges);

namespace {

/// The sizes of render targets are multiples of this, so that a moving model seldom needs a new target.
constexpr int sizeStep = 128;

/// A rectangle of the picture, in pixels.
struct PixelArea {
  Vec2 least{1e9f}, greatest{-1e9f};
  void Add(Vec2 pixel) { least = glm::min(least, pixel), greatest = glm::max(greatest, pixel); }
  void Add(const PixelArea& other) { Add(other.least), Add(other.greatest); }
  bool Touches(const PixelArea& other) const {
    return glm::all(glm::lessThan(least, other.greatest)) && glm::all(glm::lessThan(other.least, greatest));
  }
};

/// Calls `visit` with points in mesh space. For models these are some of the vertices in their current pose:
/// the bounding box would be too large, as it has room for every pose.
template <class Visit>
void ForEachPoint(const DrawList::Call& solid, Visit&& visit) {
  const auto vertices = solid.mesh->Packed().vertices;
  constexpr std::size_t stride = 16;
  for (std::size_t i = 0; i < vertices.size(); i += stride) {
    const ModelVertex& vertex = vertices[i];
    // Two bones move each vertex. `share` is the influence of the first one, from 0 to 255.
    const Vec4 atRest(vertex.at, 1);
    const auto movedByBone = [&](int bone) { return solid.look.bones[vertex.bones[bone]] * atRest; };
    visit(solid.look.bones.empty() ? atRest
                                   : glm::mix(movedByBone(1), movedByBone(0), float(vertex.share) / 255));
  }
  if (vertices.empty())
    for (int i = 0; i < 8; ++i) visit(Vec4(solid.mesh->BoundsCorner(i), 1));
}

/// Returns a rectangle that contains the mesh in the picture.
PixelArea AreaOf(const DrawList::Call& solid, const View& view) {
  const Vec2 pictureSize(view.width, view.height);
  const float margin = pictureSize.y / 80;  // for the outline, and for vertices that ForEachPoint skips
  const Mat4 toClip = view.matrix * solid.toWorld;
  PixelArea area;
  bool reachesBehindEye = false;
  ForEachPoint(solid, [&](const Vec4& point) {
    const Vec4 clip = toClip * point;
    reachesBehindEye = reachesBehindEye || clip.w <= 0;
    const Vec2 inView = Vec2(clip) / clip.w;  // from -1 to 1
    area.Add((inView + 1.f) / 2.f * pictureSize);
  });
  // Points behind the eye have no position in the picture, so the mesh may be anywhere.
  if (reachesBehindEye) return {Vec2(0), pictureSize};
  return {glm::max(glm::floor(area.least - margin), Vec2(0)),
          glm::min(glm::ceil(area.greatest + margin), pictureSize)};
}

/// Finds the areas of the picture that show solid meshes, and merges those that overlap.
void FindMeshAreas(const DrawList& list, std::vector<PixelArea>& areas) {
  areas.clear();
  for (const DrawList::Call& solid : list.Solids()) {
    if (!solid.mesh) continue;
    PixelArea area = AreaOf(solid, list.View());
    for (std::size_t i = 0; i < areas.size();) {
      if (!area.Touches(areas[i])) {
        ++i;
        continue;
      }
      area.Add(areas[i]);
      areas[i] = areas.back();
      areas.pop_back();
      i = 0;  // the larger area may touch earlier ones, too
    }
    areas.push_back(area);
  }
}

}  // namespace

void SmoothEdges::RedrawMeshes(const DrawList& list, RenderTarget* target, Colour background) const {
  auto& areas = State::Get<std::vector<PixelArea>>();
  FindMeshAreas(list, areas);
  for (const PixelArea& area : areas) {
    const int left = int(area.least.x), bottom = int(area.least.y);
    // Rounded sizes let Borrow find a target that was used before.
    const auto roundUp = [](float length) { return (int(length) + sizeStep - 1) / sizeStep * sizeStep; };
    const int width = roundUp(area.greatest.x - area.least.x);
    const int height = roundUp(area.greatest.y - area.least.y);
    if (width <= 0 || height <= 0) continue;
    const auto multisampled = RenderTarget::Borrow(width, height, /*depthBits=*/24, samples);
    RenderTarget::Bind(multisampled.get());
    RenderTarget::Clear(background);
    // Shifts the picture, so that the target shows the area.
    glViewport(-left, -bottom, list.View().width, list.View().height);
    Paint(list);
    // Averages the samples of each pixel first, as OpenGL ES can't do so while copying to another position.
    const auto resolved = RenderTarget::Borrow(width, height, /*depthBits=*/0);
    resolved->CopyFrom(multisampled.get());
    resolved->CopyInto(target, left, bottom);
  }
}

}  // namespace Engine
