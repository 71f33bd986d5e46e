#pragma once
#include "game/debug/hud/hud_widget.h"

namespace QIV::Gameplay {
class Launcher;
class Rack;
class RackHexField;
}  // namespace QIV::Gameplay

namespace Quillmoor::Log::Widget {

/// Draws lines over the level: its fields, its row connected to the top, the areas in which touches can aim,
/// and the paths of aims and shots. On ghosts, ethereal bubbles and active blockers, a number shows how many
/// turns pass between two changes.
class RackMarksWidget : public HUDWidget {
 public:
  static void Describe(Engine::Description<RackMarksWidget>& d) { d.Base<HUDWidget>(); }

 protected:
  void Initialize() override;
  void Draw() override;
  void OnDismiss() override;

 private:
  static void DrawOutline(const QIV::Gameplay::RackHexField& field);
  static void DrawTurnsBetweenChanges(const QIV::Gameplay::RackHexField& field);
  static void DrawRowConnectedToTop(const QIV::Gameplay::Rack& rack);
  static void DrawAimingCones(const QIV::Gameplay::Launcher& launcher);
};

}  // namespace Quillmoor::Log::Widget
