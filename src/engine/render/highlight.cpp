/*
 * Writes the shader value _Highlight into the renderer's overrides, not into its material; without
 * a renderer it does nothing.
 */
#include "engine/render/highlight.h"

namespace Engine {

ENGINE_REGISTER(Highlight);

void Highlight::SetStrength(float strength) {
  static const int highlightId = Material::Id("_Highlight");
  if (auto* renderer = Get<Renderer>()) renderer->Overrides().Set(highlightId, strength);
}

}  // namespace Engine
