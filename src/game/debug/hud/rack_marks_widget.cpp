#include "game/debug/hud/rack_marks_widget.h"

#include "engine/render/debug_lines.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/debug/hud/editor_draw_extension.h"
#include "game/gameplay/bubbles/components/active_blocker.h"
#include "game/gameplay/bubbles/components/ethereal.h"
#include "game/gameplay/contracts/rack_marks.h"
#include "game/gameplay/level/gameplay_service.h"

namespace Quillmoor::Log::Widget {

using Engine::Vec3;
using namespace QIV::Gameplay;

ENGINE_REGISTER(RackMarksWidget);

namespace {
constexpr float outlineScale = 0.94f;  // so that the outlines of neighbours stay apart
constexpr float coneLength = 10;
constexpr Engine::Colour highlightColour{1, 0, 0, 1}, fieldColour{1, 1, 1, 0.5f},
    connectedRowColour{0, 0, 0, 1}, coneColour{1, 1, 0, 1};

/// 0 degrees are up, 90 degrees are to the right.
Vec3 DirectionAt(float degrees) {
  const float angle = glm::radians(degrees);
  return {std::sin(angle), std::cos(angle), 0};
}
}  // namespace

void RackMarksWidget::Initialize() { RackMarks::Show(true); }
void RackMarksWidget::OnDismiss() { RackMarks::Show(false); }

void RackMarksWidget::Draw() {
  const QIV::IGameService* game = QIV::ServiceLocator::GetGameService();
  auto* level = game ? dynamic_cast<GameplayService*>(game->Gameplay()) : nullptr;
  if (!level || level->Rack().Fields().empty()) return;
  for (const RackHexField* field : level->Rack().Fields()) {
    if (!field->IsVisibleOnScreen()) continue;
    DrawOutline(*field);
    DrawTurnsBetweenChanges(*field);
  }
  DrawRowConnectedToTop(level->Rack());
  DrawAimingCones(level->LauncherOfLevel());
}

void RackMarksWidget::DrawOutline(const RackHexField& field) {
  const Vec3 centre = field.GetTransform().Position();
  const float radius = field.SideLength() * outlineScale;
  for (float corner = 0; corner < 360; corner += 60)
    Engine::DebugLine(centre + DirectionAt(corner) * radius, centre + DirectionAt(corner + 60) * radius,
                      field.Highlighted() ? highlightColour : fieldColour);
}

/// Some bubbles change every few turns, such as ghosts, which fade in and out. Writes this number of turns on
/// them.
void RackMarksWidget::DrawTurnsBetweenChanges(const RackHexField& field) {
  using namespace BubbleComponents;
  const IBubble* bubble = field.CurrentBubble();
  if (!bubble) return;
  int turns = 0;
  if (const auto* ethereal = bubble->GetBubbleComponent<BubbleComponentEthereal>())
    turns = ethereal->Data().TurnsUntilFadeChange();
  else if (const auto* blocker = bubble->GetBubbleComponent<BubbleComponentActiveBlocker>())
    turns = blocker->Data().TurnsUntilActiveChange();
  if (turns > 0) EditorDrawExtension::DrawText(field.GetTransform().Position(), std::to_string(turns));
}

/// Draws a line through the row that the rack treats like its top row: all bubbles of this row are connected
/// to the top, so what hangs on them doesn't fall.
void RackMarksWidget::DrawRowConnectedToTop(const Rack& rack) {
  const int row = rack.UpWardsAnchorProxyRow();
  if (row < 1) return;  // the top row itself needs no mark
  const RackHexField* first = rack.Item(/*column=*/0, row);
  if (!first) return;
  const RackHexField* last = first;
  while (const RackHexField* next = rack.Item(last->Column() + 1, row)) last = next;
  Engine::DebugLine(first->GetTransform().Position(), last->GetTransform().Position(), connectedRowColour);
}

/// A touch only aims inside the cone above the launcher, or inside the one below.
void RackMarksWidget::DrawAimingCones(const Launcher& launcher) {
  const Vec3 tip = launcher.BubbleHolder().FirstSlot().BubblePosition();
  const float angle = launcher.MaxAimAngle();
  for (const float degrees : {angle, -angle, 180 - angle, 180 + angle})
    Engine::DebugLine(tip, tip + DirectionAt(degrees) * coneLength, coneColour);
}

}  // namespace Quillmoor::Log::Widget
