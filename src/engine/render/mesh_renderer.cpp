/*
 * Queues one draw item for each material slot or mesh part, whichever are more.
 */
#include "engine/render/mesh_renderer.h"

#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(MeshRenderer);

void MeshRenderer::Draw(DrawList& list) {
  if (!mesh) return;
  for (int slot = 0; slot < std::max(SlotCount(), mesh->PartCount()); ++slot) {
    // With three materials and two parts, the slots draw parts 0, 1 and 1.
    const int part = std::min(slot, mesh->PartCount() - 1);
    list.AddMesh(MakeItem(list, slot), *mesh, part, GetTransform().ToWorld(), GetColour(), Additive());
  }
}

}  // namespace Engine
