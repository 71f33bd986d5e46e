#pragma once
#include "game/debug/hud/hud_widget.h"

namespace QIV::Gameplay {
class Launcher;
class Rack;
class RackHexField;
}  // namespace QIV::Gameplay

namespace Quillmoor::Log::Widget {

/// Draws debug lines over the level: its fields, the anchor proxy row, and the cones in which a finger aims.
/// The number on a ghost, ethereal bubble or active blocker tells how many turns lie between its changes.
/// While the widget is open, aims and shots draw their paths, too.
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
  static void DrawAnchorProxyRow(const QIV::Gameplay::Rack& rack);
  static void DrawAimingCones(const QIV::Gameplay::Launcher& launcher);
};

}  // namespace Quillmoor::Log::Widget
