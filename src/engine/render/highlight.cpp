#include "engine/render/highlight.h"

namespace Engine {

ENGINE_REGISTER(Highlight);

void Highlight::Set(float strength) {
  static const int id = Material::Id("_Highlight");
  if (auto* renderer = Get<Renderer>()) renderer->Own().Set(id, strength);
}

}  // namespace Engine
