// Shows where a shot will fly.
#pragma once
#include <optional>

#include "engine/physics/physics.h"
#include "game/core/listeners/event_list.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/launcher/aim/aim_line_configuration.h"
#include "game/gameplay/launcher/aim/aim_line_segment_view.h"

namespace QIV {
enum class ItemType : std::int32_t;
}

namespace QIV::Gameplay {

class Launcher;

/// Draws the aim line. To find its path, moves a circle as large as the shot, which bounces off walls. For
/// plain bubbles the line shows one bounce, for some special ones the whole path.
class LauncherPreviewPathRenderer : public Vexo::SceneBehaviour {
 public:
  static constexpr int PreviewPointAmount = 6;
  static void Describe(Engine::Description<LauncherPreviewPathRenderer>& d);

  struct RadialImpactPoint {
    ILaunchableBubble* bubble;
    Engine::Vec3 targetPosition;  // the position of the object that the shot hits
    Engine::Vec2 direction;
    Engine::Vec3 hitPoint;  // where the shot is when it hits
    bool hitTop, validTarget;
  };
  struct LinearImpactPoint {
    Engine::Vec3 start;  // where the last straight part of the line begins
    Engine::Vec2 direction;
    int extent;
    bool validTarget;
  };
  EventList<const RadialImpactPoint&> onRadialLineReachesImpactPoint{2};
  EventList<const LinearImpactPoint&> onLinearLineReachesImpactPoint{2};

  void Initialize(Launcher& launcher);
  void PreviewShot(Engine::Vec3 direction, Engine::Colour color, BubbleType type);
  void SetOpacity(float opacity);
  void Clear();
  void GrantAimLineExtension(ItemType itemType, int amount);
  void OnGameEnd();
  const std::vector<Engine::Vec3>& PreviewPoints() const { return currentPreviewPoints; }

 private:
  /// The end of a straight part of the line.
  struct PartEnd {
    Engine::Vec3 point;
    bool validTarget = true, bounces = false, hitTop = false;
  };
  Engine::Vec3 LineStart(Engine::Vec2 bubblePosition, Engine::Vec2 direction) const;
  void FindPreviewPath(Engine::Vec2 from, Engine::Vec2 direction, bool afterBounce);
  void ReportRadialImpact(ILaunchableBubble& bubble, const Engine::SweepHit& hit, Engine::Vec2 from,
                          Engine::Vec2 direction, const PartEnd& end);
  float MaxLineHeight() const;  // lineDrawingBorderHeightInPercent as a height in the world
  PartEnd FindPartEnd(const Engine::SweepHit& hit, Engine::Vec2 from, Engine::Vec2 direction) const;
  std::optional<Engine::Vec3> FindCutOff(Engine::Vec2 from, Engine::Vec2 direction, float length) const;
  bool ShowsBounce(const ILaunchableBubble& bubble) const;
  void ClearHighlights() const;
  void AimLineAssignPoints(Engine::Colour color);
  void DrawDebugPath(float seconds) const;
  void AimStarted(Engine::Vec2) { AimLineReset(); }
  void AimCancelled(Engine::Vec2);
  void AimLineReset();
  void UpdateNoTargetSign(const ILaunchableBubble& bubble, Engine::Vec3 lineEnd, Engine::Vec2 direction);
  void HideNoTargetSign();

  // ---- set up by content
  Engine::Ref<Engine::SceneObject> inputNotAllowed;  // shown if the shot would hit nothing
  Engine::Layer borderLayer{11}, bubbleOnRackLayer, bubbleBarrierLayer;
  Engine::LayerMask layersToDetectCollisionsIn;
  Engine::Asset<AimLineConfiguration> aimLineConfiguration;
  std::vector<Engine::Ref<AimLineSegmentView>> aimLineSegmentList;
  float startOffset = 1.05f;  // from the middle of the bubble
  float tailLength = 1;       // added at the line's start when the player aims from below the launcher
  float currentMaxBounceLineLength = 4;
  float lineDrawingBorderHeightInPercent = 80;  // 0 is the middle of the screen, 100 its top
  float bubbleOffset = 0.3f;                    // the line ends this far before what it hits
  float width = 0.3f;
  int normalBubbleMaxBounceAmount = 3;
  bool debugMode = false;  // draws the path as debug lines

  Launcher* launcher = nullptr;
  std::vector<Engine::Vec3> currentPreviewPoints;
};

}  // namespace QIV::Gameplay
