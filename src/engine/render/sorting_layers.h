// Named layers that flat things are sorted into before all else.
#pragma once
#include <string>
#include <vector>

#include "engine/describe/value_type.h"

namespace Engine {

/// By its name in content. "Default" is 0; those drawn before it count down, those after it up.
struct SortingLayer {
  int id = 0;
  void Read(std::string_view name, const ReadContext& c);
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
  /// None for unknown ones.
  static const Named* Find(std::string_view name);
  static const Named* Find(int id);
  static void Set(const std::vector<std::string>& names);
};

/// layers.tree: what the layers of objects and of sorting are called, and which of them meet.
///   sorting=[Background Default Front]
///   Bubbles number=8 meets=[Walls Bubbles]     # without "meets": all
void ReadLayers(const Tree& tree);

}  // namespace Engine
