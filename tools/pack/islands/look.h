// A piece as the game gets it: a mesh, and the objects of its lamps, shadows and moving parts.
#pragma once
#include "pack/model/builder.h"
#include "pack/store.h"

namespace Pack::Islands {

/// "pos=… turn=…" for an object of the engine; the size of the place is left out.
std::string Standing(const Model::Mat4& place);

/// Gives all of the piece another space.
void Move(Model::Piece& piece, const Model::Mat4& by);

struct LookText {
  std::string object;  // the beginning of its line: "Add/Look"
  std::string mesh;    // the path that its mesh gets
  int depth = 1;       // of that line
  bool flies = false;  // its moving things give way to the camera
};

/// Adds the mesh to the product. Gives back the lines that change a copied object with a SkinnedRenderer to
/// show it.
std::string AddLook(const Model::Piece& piece, const Model::Kit& kit, const LookText& text, Product& product);

}  // namespace Pack::Islands
