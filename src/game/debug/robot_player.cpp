#include "game/debug/robot_player.h"

#include "engine/physics/physics.h"
#include "game/gameplay/bubbles/bubble_type_extension.h"
#include "game/gameplay/bubbles/components/i_bubble_component.h"

namespace QIV::Debug {

using namespace Gameplay;
using Engine::Vec2, Engine::Vec3;

static constexpr float shotRadius = 0.25f;

static Vec2 Direction(float degrees) {
  return {std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees))};
}

bool RobotPlayer::Ready() const { return !hand.IsPaused() && level.LauncherOfLevel().AllowInput(); }

/// The way of a real shot: off the walls, up to the first touch.
RobotPlayer::Shot RobotPlayer::Foresee(float degrees) const {
  static const std::uint32_t layers =
      Engine::Layers::Mask({"Wall", "BubbleOnRack", "BubbleBarrier", "TopRow"});
  const Rack& rack = level.Rack();
  Shot shot{degrees};
  Vec2 from(level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition());
  Vec2 direction = Direction(degrees);
  for (; shot.bounces < 20; ++shot.bounces) {
    const Engine::SweepHit hit =
        Engine::Physics::Sweep(from, direction, shotRadius, Engine::endless, layers, Engine::Holding::Skip);
    if (!hit) break;
    from += direction * hit.distance;
    const Engine::SceneObject& object = hit.collider->Object();
    if (object.Get<TopRowCollider>()) {
      shot.field = rack.FindHexFieldAfterTopCollision(Vec3(from, 0));
      break;
    }
    if (RackHexField* field = object.Parent() ? object.Parent()->Get<RackHexField>() : nullptr) {
      shot.field = rack.FindTargetHexfieldAfterBubbleCollision(Vec3(from, 0), *field, direction);
      break;
    }
    direction = glm::reflect(direction, hit.normal);
  }
  return shot;
}

static bool Matches(const RackHexField& field, BubbleType type) {
  return field.CurrentBubbleStatus() == BubbleStatus::Default &&
         BubbleColorTypeConverter::EqualColors(field.CurrentBubbleType(), type);
}

int RobotPlayer::MatchSize(const RackHexField& field, BubbleType type) const {
  group.assign(1, &field);
  for (std::size_t i = 0; i < group.size(); ++i)
    for (HexOrientation::Direction d : HexOrientation::AllDirections) {
      const RackHexField* next = group[i]->Neighbour(d);
      const bool takesColour = i == 0 && next && next->CurrentBubbleType() == BubbleType::ColorCopyRandom;
      if (next && (takesColour || Matches(*next, type)) &&
          std::find(group.begin(), group.end(), next) == group.end())
        group.push_back(next);
    }
  // A big bubble counts once.
  return static_cast<int>(std::count_if(group.begin(), group.end(), [](const RackHexField* f) {
    return !f->CurrentBubble() || !f->CurrentBubble()->IsProxy();
  }));
}

/// Something beside that field bursts what lands there without a match.
static bool IsDangerous(const RackHexField& field) {
  return std::any_of(
      HexOrientation::AllDirections.begin(), HexOrientation::AllDirections.end(), [&](auto direction) {
        const RackHexField* next = field.Neighbour(direction);
        if (!next || !next->CurrentBubble()) return false;
        auto* teeth = next->CurrentBubble()->template GetBubbleComponentInChildren<IDestroyNewNeigbours>();
        auto* component = dynamic_cast<IBubbleComponentMarker*>(teeth);
        return component && component->IsComponentActive();
      });
}

int RobotPlayer::Worth(const Shot& shot) const {
  if (!shot.field || shot.field->CurrentBubbleIsNotReplaceable()) return -100;
  int size = MatchSize(*shot.field, level.LauncherOfLevel().ActiveBubble()->Type());
  if (size < 3 && IsDangerous(*shot.field)) size = 0;
  // High matches bring down more; what doesn't match should lie high, beside its own colour.
  const int height = std::max(0, 40 - shot.field->Row());
  return size >= 3 ? 1000 + size * 20 + height * 5 : size * 50 + height - shot.bounces;
}

RobotPlayer::Shot RobotPlayer::Choose() const {
  Shot best;
  int most = -1000;
  for (float degrees = -44; degrees <= 44; degrees += 1) {
    const Shot shot = Foresee(degrees);
    if (const int worth = Worth(shot); worth > most) most = worth, best = shot;
  }
  return best;
}

void RobotPlayer::Shoot(float degrees, bool fromBelow) {
  const Vec3 from = level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition();
  const Vec3 finger = from + Vec3(Direction(degrees) * (fromBelow ? -3.f : 6.f), 0);
  hand.Press(finger);
  hand.Move(finger);
  hand.Lift(finger);
}

}  // namespace QIV::Debug
