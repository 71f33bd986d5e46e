// Named sorting layers. Everything except solid meshes is drawn in the order of these layers.
#pragma once
#include <string>
#include <vector>

#include "engine/describe/value_type.h"

namespace Engine {

/// In content, a layer is written by name. "Default" has id 0; layers drawn before it have negative ids.
struct SortingLayer {
  int id = 0;
  void Read(std::string_view name, const ReadContext& context);
  friend bool operator==(SortingLayer, SortingLayer) = default;
};

class SortingLayers {
 public:
  struct Named {
    int id;
    std::string name;
  };
  /// In the order of drawing.
  static const std::vector<Named>& All();
  /// Returns null for unknown layers.
  static const Named* Find(std::string_view name);
  static const Named* Find(int id);
  /// Takes the names of all layers in the order of drawing. One must be "Default", which gets the id 0.
  static void Set(const std::vector<std::string>& names);
};

/// Reads layers.tree: the names of the sorting and object layers, and which object layers collide.
///   sorting=[Background Default Front]
///   Bubbles number=8 meets=[Walls Bubbles]     # without "meets": all
void ReadLayers(const Tree& tree);

}  // namespace Engine
