#include "game/debug/robot_player.h"

#include "engine/physics/physics.h"
#include "game/gameplay/bubbles/bubble_physics_controller.h"
#include "game/gameplay/bubbles/components/obscured.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/gameplay/rack/hex_circle.h"

namespace QIV::Debug {

using namespace Gameplay;
using Engine::Vec2, Engine::Vec3;

static constexpr float shotRadius = 0.25f;
static constexpr int widestAngle = 74;  // degrees; slightly less than the launcher allows
static constexpr int mostBounces = 1;

// Points for a shot. Worth() also adds 20 points for each removed bubble, or 100 if the bubble counts for the
// objective.
static constexpr int worthOfAnyPop = 500;
static constexpr int worthOfOwnColor = 50;  // for each bubble of a group that is too small to pop
static constexpr int worthOfASwap = 30;     // a smaller gain is no reason to swap

Handicap Handicap::Of(std::string_view player) {
  static constexpr std::pair<std::string_view, Handicap> players[] = {
      {"robot", {}},
      {"careful", {.astray = 0.7f, .alwaysNoticedTolerance = 2, .secondBest = 0.05f}},
      {"casual", {.astray = 1.2f, .alwaysNoticedTolerance = 4, .secondBest = 0.1f}},
      {"careless", {.astray = 2, .alwaysNoticedTolerance = 8, .secondBest = 0.2f}}};
  std::string known;
  for (const auto& [name, handicap] : players) {
    if (name == player) return handicap;
    known += (known.empty() ? "" : ", ") + std::string(name);
  }
  throw std::invalid_argument("unknown player \"" + std::string(player) + "\", expected one of: " + known);
}

static Vec2 Direction(float degrees) {
  return {std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees))};
}

bool RobotPlayer::Ready() const {
  return !hand.IsPaused() && level.LauncherOfLevel().AllowInput() && !level.RackIsMoving();
}

/// Traces a shot at this angle, with its bounces off the walls, to the first bubble or the top row.
RobotPlayer::Shot RobotPlayer::Foresee(float degrees) const {
  static const std::uint32_t layers =
      Engine::Layers::Mask({"Wall", "BubbleOnRack", "BubbleBarrier", "TopRow"});
  const Rack& rack = level.Rack();
  Shot shot{degrees};
  Vec2 from(level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition());
  Vec2 direction = Direction(degrees);
  for (; shot.bounces < 20; ++shot.bounces) {
    const Engine::SweepHit hit = Engine::Physics::Sweep(from, direction, shotRadius, Engine::endless, layers,
                                                        Engine::IfOverlapping::Skip);
    if (!hit) break;
    from += direction * hit.distance;
    const Engine::SceneObject& object = hit.collider->Object();
    if (object.Get<TopRowCollider>()) {
      from = BubblePhysicsController::ArrivalAtTopRow(*hit.collider, from, direction);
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

static bool IsUnderOil(const RackHexField& field) {
  if (!BubbleTypeExtension::IsBasicColorOrRandomOilBubble(field.CurrentBubbleType())) return false;
  using Oil = BubbleComponents::BubbleComponentObscured;
  return field.CurrentBubble()->GetBubbleComponent<Oil>()->CurrentState() != Oil::States::Revealed;
}

static bool Matches(const RackHexField& field, BubbleType type) {
  return field.CurrentBubbleStatus() == BubbleStatus::Default && !IsUnderOil(field) &&
         BubbleColorTypeConverter::EqualColors(field.CurrentBubbleType(), type);
}

void RobotPlayer::FindMatch(RackHexField& field, BubbleType type) const {
  taken.assign(1, &field);
  for (std::size_t i = 0; i < taken.size(); ++i)
    for (HexOrientation::Direction d : HexOrientation::AllDirections) {
      RackHexField* next = taken[i]->Neighbour(d);
      const bool takesColour = i == 0 && next && next->CurrentBubbleType() == BubbleType::ColorCopyRandom;
      if (next && (takesColour || Matches(*next, type)) &&
          std::find(taken.begin(), taken.end(), next) == taken.end())
        taken.push_back(next);
    }
}

/// Returns false for all but one of the fields that a large bubble covers, so that the bubble counts once.
static bool Counts(const RackHexField* field) {
  return !field->CurrentBubble() || !field->CurrentBubble()->IsProxy();
}

/// Calls `tell` for each field whose bubble would fall if the fields in `taken` were empty.
template <class Tell>
void RobotPlayer::FindFalling(Tell&& tell) const {
  const auto& fields = level.Rack().Fields();
  reached.assign(fields.size(), false);
  const auto reach = [this](const RackHexField* field) {
    if (!field || !field->CurrentBubble()) return;
    const auto place = static_cast<std::size_t>(HexMath::FlatIndex(field->Column(), field->Row()));
    if (!reached[place]) open.push_back(field);
    reached[place] = true;
  };
  for (const RackHexField* field : taken)
    reached[static_cast<std::size_t>(HexMath::FlatIndex(field->Column(), field->Row()))] = true;
  for (const RackHexField* field : fields)
    if (field->Row() == 0 ||
        (field->CurrentBubble() && field->CurrentBubble()->GetBubbleComponent<IAnchorPoint>()))
      reach(field);
  while (!open.empty()) {
    const RackHexField* field = open.back();
    open.pop_back();
    for (HexOrientation::Direction d : HexOrientation::AllDirections) reach(field->Neighbour(d));
  }
  for (std::size_t i = 0; i < fields.size(); ++i)
    if (!reached[i] && fields[i]->CurrentBubble()) tell(*fields[i]);
}

/// Finds neighbours that break or explode when a bubble settles in the field.
void RobotPlayer::FindStruck(const RackHexField& field) const {
  for (HexOrientation::Direction d : HexOrientation::AllDirections) {
    RackHexField* next = field.Neighbour(d);
    const auto* bubble = next ? dynamic_cast<const ILaunchableBubble*>(next->CurrentBubble()) : nullptr;
    if (!bubble) continue;
    if (next->CurrentBubbleType() == BubbleType::WoodBubbleLevel1) taken.push_back(next);
    if (bubble->GetImpactType() == ImpactType::RadialImpact) FindBlast(*next, bubble->GetImpactExtent());
  }
}

void RobotPlayer::FindBlast(RackHexField& center, int radius) const {
  for (RackHexField& field : HexCircle::Filled(center, radius))
    if (std::find(taken.begin(), taken.end(), &field) == taken.end()) taken.push_back(&field);
}

/// Whether a neighbour destroys any bubble that lands in this field without a match.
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

/// A shot of the boss's colour defeats him. Any other shot gives him the colour of the next loaded bubble.
int RobotPlayer::WorthAgainstBoss(const RackHexField& field, const ILaunchableBubble& bubble) const {
  constexpr int defeat = 5000, hit = 1300;
  for (HexOrientation::Direction d : HexOrientation::AllDirections) {
    const RackHexField* next = field.Neighbour(d);
    if (!next || !BubbleTypeExtension::IsBossBubble(next->CurrentBubbleType())) continue;
    const auto* boss = next->CurrentBubble()->GetBubbleComponent<IShowsAnotherColor>();
    const auto* shot = dynamic_cast<const IColoredBubble*>(&bubble);
    return boss && shot && boss->CurrentColor() == shot->Color() ? defeat : hit;
  }
  return 0;
}

int RobotPlayer::Worth(const Shot& shot, const ILaunchableBubble& bubble) const {
  if (!shot.field || shot.field->CurrentBubbleIsNotReplaceable()) return -100;
  FindMatch(*shot.field, bubble.Type());
  const int size = static_cast<int>(std::count_if(taken.begin(), taken.end(), Counts));
  const bool blast = bubble.GetImpactType() == ImpactType::RadialImpact;
  if (blast || size < 3) taken.clear();
  if (blast) FindBlast(*shot.field, bubble.GetImpactExtent());
  FindStruck(*shot.field);

  const int againstBoss = WorthAgainstBoss(*shot.field, bubble);
  if (taken.empty()) {  // nothing pops: the best field touches bubbles of the same colour, and few others
    int covered = 0;
    for (HexOrientation::Direction d : HexOrientation::AllDirections)
      covered += !shot.field->Neighbour(d) || shot.field->Neighbour(d)->CurrentBubble();
    return againstBoss + (IsDangerous(*shot.field) ? 0 : size * worthOfOwnColor) - covered * 5 - shot.bounces;
  }
  int worth = againstBoss + worthOfAnyPop + std::max(0, 40 - shot.field->Row()) * 5;
  const auto gain = [&](const RackHexField& field) {
    const BubbleType type = field.CurrentBubbleType();
    if (type == BubbleType::None || !Counts(&field)) return;
    const bool wanted = level.Level()->GameMode() == GameMode::ClearTopRow
                            ? field.Row() == 0
                            : BubbleTypeExtension::IsAnimalRescue(type);
    worth += wanted ? 100 : 20;
  };
  for (const RackHexField* field : taken) gain(*field);
  FindFalling(gain);
  return worth;
}

void RobotPlayer::FindShots() const {
  angles.clear();
  for (int degrees = -widestAngle; degrees <= widestAngle; ++degrees)
    angles.push_back(Foresee(float(degrees)));
  shots.clear();
  for (std::size_t first = 0, next; first < angles.size(); first = next) {
    for (next = first + 1; next < angles.size() && angles[next].field == angles[first].field; ++next) {}
    Shot& middle = angles[(first + next - 1) / 2];  // the safest aim for a trembling hand
    middle.tolerance = static_cast<int>(next - first);
    if (middle.bounces <= mostBounces) shots.push_back(middle);
  }
}

void RobotPlayer::OverlookShots(Engine::Random& chance) const {
  constexpr float harderToSeeWithABounce = 4;
  std::erase_if(shots, [&](const Shot& shot) {
    const float alwaysNoticedTolerance =
        handicap.alwaysNoticedTolerance * (shot.bounces > 0 ? harderToSeeWithABounce : 1);
    return chance.Float(0, alwaysNoticedTolerance) > static_cast<float>(shot.tolerance);
  });
}

/// The aim in degrees, with human error.
float RobotPlayer::WhereTheFingerLifts(const Shot& shot, Engine::Random& chance) const {
  // Three draws make a bell curve with a standard deviation of 1.
  const float bell = chance.Float(-1, 1) + chance.Float(-1, 1) + chance.Float(-1, 1);
  const float degrees = shot.degrees + bell * handicap.astray * static_cast<float>(1 + shot.bounces);
  return std::clamp<float>(degrees, -widestAngle, widestAngle);
}

RobotPlayer::Rated RobotPlayer::BestShotOf(const ILaunchableBubble& bubble, int below) const {
  Rated best{{}, -1000};
  for (const Shot& shot : shots)
    if (const int worth = Worth(shot, bubble); worth > best.worth && worth < below) best = {shot, worth};
  return best;
}

RobotPlayer::Shot RobotPlayer::Choose() const {
  FindShots();
  return BestShotOf(*level.LauncherOfLevel().ActiveBubble()).shot;
}

/// Whether to put the loaded bubble into the charge bar. True if the bubble can't pop anything, and either
/// can't reach its own colour or would fill the bar.
bool RobotPlayer::SacrificePays(int worthOfShot) const {
  const Charger& bar = ChargeBar();
  if (worthOfShot >= worthOfAnyPop || bar.State() != Charger::States::FillingUp ||
      !bar.IsFinishedCharging() ||
      !BubbleTypeExtension::IsBasicColoredType(level.LauncherOfLevel().ActiveBubble()->Type()))
    return false;
  return worthOfShot <= worthOfOwnColor ||
         bar.ChargeAmount() + bar.ChargeOfSacrifice() >= bar.FullChargeAmount();
}

RobotPlayer::Move RobotPlayer::Decide() const {
  const auto& holder = level.LauncherOfLevel().BubbleHolder();
  FindShots();
  // A copy of `luck`: after a swap, the same random numbers make the robot overlook the same shots.
  Engine::Random chance = luck;
  OverlookShots(chance);
  Rated first = BestShotOf(*holder.FirstSlot().Bubble());
  const ITutorialsInLevel* tutorials = level.Tutorials();
  if (holder.AllowSwapping && !(tutorials && tutorials->SwappingIsHeldBack()))
    for (const auto& slot : holder.Slots().subspan(1))
      if (slot.Bubble() && BestShotOf(*slot.Bubble()).worth > first.worth + worthOfASwap)
        return {Move::Kind::Swap};
  if (chance.Float() < handicap.secondBest)
    if (const Rated second = BestShotOf(*holder.FirstSlot().Bubble(), first.worth); second.shot.field)
      first = second;
  first.shot.degrees = WhereTheFingerLifts(first.shot, chance);
  luck = chance;
  return {SacrificePays(first.worth) ? Move::Kind::Sacrifice : Move::Kind::Shoot, first.shot};
}

void RobotPlayer::Make(const Move& move) {
  switch (move.kind) {
    case Move::Kind::Shoot: return Shoot(move.shot.degrees);
    case Move::Kind::Swap: return hand.Swap();
    case Move::Kind::Sacrifice: return ChargeBar().ChargeBarTapped();
  }
}

void RobotPlayer::Shoot(float degrees, bool fromBelow) {
  const Vec3 from = level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition();
  const auto at = [&](float distance) { return from + Vec3(Direction(degrees) * distance, 0); };
  // When pulling from below, start close to the bubble, so that the finger doesn't hit the swap button.
  hand.Press(at(fromBelow ? -1.1f : 6));
  hand.Move(at(fromBelow ? -3 : 6));
  fromBelow ? hand.FlickOntoHud(at(-3)) : hand.Lift(at(6));
}

}  // namespace QIV::Debug
