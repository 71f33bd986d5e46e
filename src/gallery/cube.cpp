// A turning cube, which stands between two canvases.
#include "engine/render/mesh_renderer.h"
#include "engine/scene/frame.h"

namespace Gallery {

using namespace Engine;

namespace {

struct FaceColours {
  std::uint32_t light, body, dark;
};
constexpr FaceColours faceColours[] = {{0xff8288, 0xe92c53, 0xa8103c}, {0x8be0ff, 0x2f9ef6, 0x1558b8},
                                       {0xbdf077, 0x4fc84a, 0x178545}, {0xffec7a, 0xffc222, 0xe2860c},
                                       {0xd298ff, 0x984ae8, 0x5a1da8}, {0xffc064, 0xff7f1c, 0xcc4706}};
constexpr std::uint32_t outlineColour = 0x2a1550;
constexpr float outlineWidth = 0.035f;

/// Returns a corner of one of the six faces. The four corners of a face have the numbers 0 to 3.
Vec3 CornerOfFace(int face, int corner) {
  const int axis = face / 2;                   // the face is at right angles to it
  const float side = face % 2 ? 0.5f : -0.5f;  // the position on this axis
  const float across = corner % 2 ? 0.5f : -0.5f, up = corner / 2 ? 0.5f : -0.5f;
  Vec3 position;
  position[axis] = side;
  // Opposite faces are mirrored, so that all have the same winding seen from outside.
  position[(axis + 1) % 3] = side < 0 ? across : -across;
  position[(axis + 2) % 3] = up;
  return position;
}

/// Part 0 is a cube in six colours. Part 1 is its outline: a slightly larger, dark cube, of which only the
/// back faces are drawn.
Asset<Mesh> MakeCube() {
  std::vector<Vec3> corners;
  std::vector<Colour> colours;
  std::vector<int> faces, outline;
  for (const bool isOutline : {false, true})
    for (int face = 0; face < 6; ++face) {
      const auto firstCorner = static_cast<int>(corners.size());
      const FaceColours& shades = faceColours[face];
      const std::uint32_t cornerColours[] = {shades.dark, shades.body, shades.body, shades.light};
      for (int corner = 0; corner < 4; ++corner) {
        corners.push_back(CornerOfFace(face, corner) * (isOutline ? 1 + 2 * outlineWidth : 1));
        colours.push_back(Colour::Hex(isOutline ? outlineColour : cornerColours[corner]));
      }
      // Two triangles.
      for (const int corner : {0, 2, 1, 2, 3, 1})
        (isOutline ? outline : faces).push_back(firstCorner + corner);
    }
  auto cube = MakeAsset<Mesh>();
  cube->SetVertices(corners);
  cube->SetColours(colours);
  cube->SetTriangles(faces, /*part=*/0);
  cube->SetTriangles(outline, /*part=*/1);
  return cube;
}

class Cube : public Behaviour {
 public:
  static void Describe(Description<Cube>& d) { d.Base<Behaviour>().Fields<&Cube::speed>(); }
  void Created() override {
    auto frontFacesOnly = MakeAsset<Material>(Shader::Find("mesh"));
    frontFacesOnly->SetSolid(true);
    frontFacesOnly->SetVisibleSides(Material::Sides::Front);
    auto backFacesOnly = frontFacesOnly->Clone();
    backFacesOnly->SetVisibleSides(Material::Sides::Back);
    auto& renderer = Object().Add<MeshRenderer>();
    renderer.SetMesh(MakeCube());
    renderer.SetMaterial(frontFacesOnly, /*slot=*/0);
    renderer.SetMaterial(backFacesOnly, /*slot=*/1);
  }
  void Update() override {
    angle += speed * Frame::Delta();
    // Tilts the cube, so that its top is visible.
    GetTransform().SetLocalRotation(FromEuler({-28, 0, 0}) * FromEuler({0, angle, 0}));
  }

 private:
  float speed = 40, angle = -30;  // degrees per second, and degrees so far
};
ENGINE_REGISTER(Cube);

}  // namespace

}  // namespace Gallery
