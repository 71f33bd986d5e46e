// Turns a finished model into a mesh, and into objects for its lamps, shadows and moving parts.
#pragma once
#include "pack/model/builder.h"
#include "pack/store.h"

namespace Pack::Islands {

/// Returns an object's position and rotation as content writes them: "pos=… turn=…". Ignores the scale of
/// `transform`.
std::string PoseText(const Model::Mat4& transform);

/// Transforms the whole piece, with its lights and moving parts.
void Transform(Model::Piece& piece, const Model::Mat4& transform);

/// The object of a scene file that shows a mesh.
struct MeshObject {
  std::string lineStart;  // what the object's line begins with, such as "Add/Look"
  std::string meshPath;
  int indentation = 1;  // of the object's line, in steps of two blanks
  bool shrinksNearCamera =
      false;  // parts that fly near the camera shrink, so that they don't hide the island
};

/// Returns the lines of a .tree file for the object that shows the piece's mesh, and for the lights, shadows
/// and moving parts below it. The object's template must have a SkinnedRenderer with materials.
std::string MeshObjectText(const Model::Piece& piece, const MeshObject& object);

/// Adds the piece's mesh to the product, unless the piece has no triangles.
void AddMesh(const Model::Piece& piece, const Model::Kit& kit, const std::string& path, Product& product);

}  // namespace Pack::Islands
