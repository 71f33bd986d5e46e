#include "engine/render/mesh_renderer.h"

#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(MeshRenderer);

void MeshRenderer::Draw(DrawList& list) {
  if (!mesh) return;
  for (int slot = 0; slot < std::max(Slots(), mesh->Parts()); ++slot)
    list.Add(Item(list, slot), *mesh, std::min(slot, mesh->Parts() - 1), GetTransform().ToWorld(),
             GetColour(), Light());
}

}  // namespace Engine
