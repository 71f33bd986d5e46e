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
static constexpr int maxDegrees = 74;  // slightly less than the launcher allows
static constexpr int maxBounces = 1;

// Points for a shot. WorthOfShot() also adds points for each removed bubble.
static constexpr int minWorthOfPop = 500;
static constexpr int worthInSmallGroup = 50;  // for each bubble of a group that is too small to pop
static constexpr int minGainOfSwap = 30;      // a smaller gain is no reason to swap

Handicap Handicap::Of(std::string_view player) {
  // `aimDeviation` and `overlookedTargetWidth` are in degrees. Narrower targets are sometimes overlooked.
  static constexpr std::pair<std::string_view, Handicap> players[] = {
      {"robot", {}},
      {"careful", {.aimDeviation = 0.7f, .overlookedTargetWidth = 2, .chanceOfSecondBest = 0.05f}},
      {"casual", {.aimDeviation = 1.2f, .overlookedTargetWidth = 4, .chanceOfSecondBest = 0.1f}},
      {"careless", {.aimDeviation = 2, .overlookedTargetWidth = 8, .chanceOfSecondBest = 0.2f}}};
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

RobotPlayer::Shot RobotPlayer::TraceShot(float degrees) const {
  constexpr int maxTracedBounces = 20;
  static const std::uint32_t layers =
      Engine::Layers::Mask({"Wall", "BubbleOnRack", "BubbleBarrier", "TopRow"});
  const Rack& rack = level.Rack();
  Shot shot{degrees};
  Vec2 position(level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition());
  Vec2 direction = Direction(degrees);
  for (; shot.bounces < maxTracedBounces; ++shot.bounces) {
    const Engine::SweepHit hit = Engine::Physics::Sweep(position, direction, shotRadius, Engine::endless,
                                                        layers, Engine::IfOverlapping::Skip);
    if (!hit) break;
    position += direction * hit.distance;
    const Engine::SceneObject& object = hit.collider->Object();
    if (object.Get<TopRowCollider>()) {
      position = BubblePhysicsController::ArrivalAtTopRow(*hit.collider, position, direction);
      shot.field = rack.FindHexFieldAfterTopCollision(Vec3(position, 0));
      break;
    }
    // A bubble is a child of its field.
    if (RackHexField* field = object.Parent() ? object.Parent()->Get<RackHexField>() : nullptr) {
      shot.field = rack.FindTargetHexfieldAfterBubbleCollision(Vec3(position, 0), *field, direction);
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

static bool MatchesColour(const RackHexField& field, BubbleType type) {
  return field.CurrentBubbleStatus() == BubbleStatus::Default && !IsUnderOil(field) &&
         BubbleColorTypeConverter::EqualColors(field.CurrentBubbleType(), type);
}

/// Returns the fields of the group of equal colour that would exist if a bubble of this type landed in
/// `field`. The first of them is `field` itself.
const RobotPlayer::Fields& RobotPlayer::FindGroup(RackHexField& field, BubbleType type) {
  Fields& group = groupBuffer;
  group.assign(1, &field);
  for (std::size_t i = 0; i < group.size(); ++i)  // also visits the fields that this loop adds
    for (HexOrientation::Direction direction : HexOrientation::AllDirections) {
      RackHexField* neighbour = group[i]->Neighbour(direction);
      if (!neighbour) continue;
      // Such a bubble takes the colour of a shot that lands beside it.
      const bool copiesColour = i == 0 && neighbour->CurrentBubbleType() == BubbleType::ColorCopyRandom;
      if ((copiesColour || MatchesColour(*neighbour, type)) &&
          std::find(group.begin(), group.end(), neighbour) == group.end())
        group.push_back(neighbour);
    }
  return group;
}

/// A large bubble covers several fields, and has a proxy in all but one of them. To count such a bubble once,
/// leave out the fields with a proxy.
static bool HasProxy(const RackHexField* field) {
  return field->CurrentBubble() && field->CurrentBubble()->IsProxy();
}

/// Returns how many bubbles the group has. Also counts a field that is still empty, as the shot will fill it.
static int CountBubbles(const RobotPlayer::Fields& group) {
  return static_cast<int>(
      std::ranges::count_if(group, [](const RackHexField* field) { return !HasProxy(field); }));
}

/// Calls `callback` for each field whose bubble would fall if the bubbles in `removedFields` were gone.
template <class Callback>
void RobotPlayer::ForEachFallingField(const Fields& removedFields, Callback&& callback) {
  const auto& fields = level.Rack().Fields();
  const auto indexOf = [](const RackHexField* field) {
    return static_cast<std::size_t>(HexMath::FlatIndex(field->Column(), field->Row()));
  };
  isVisited.assign(fields.size(), false);
  const auto visit = [&](const RackHexField* field) {
    if (!field || !field->CurrentBubble() || isVisited[indexOf(field)]) return;
    isVisited[indexOf(field)] = true;
    fieldsToVisit.push_back(field);
  };
  for (const RackHexField* field : removedFields) isVisited[indexOf(field)] = true;
  // The top row and anchor bubbles never fall, and hold all bubbles that are connected with them.
  for (const RackHexField* field : fields)
    if (field->Row() == 0 ||
        (field->CurrentBubble() && field->CurrentBubble()->GetBubbleComponent<IAnchorPoint>()))
      visit(field);
  while (!fieldsToVisit.empty()) {
    const RackHexField* field = fieldsToVisit.back();
    fieldsToVisit.pop_back();
    for (HexOrientation::Direction direction : HexOrientation::AllDirections)
      visit(field->Neighbour(direction));
  }
  for (std::size_t i = 0; i < fields.size(); ++i)
    if (!isVisited[i] && fields[i]->CurrentBubble()) callback(*fields[i]);
}

static void AddFieldsInBlast(RackHexField& center, int radius, RobotPlayer::Fields& removedFields) {
  for (RackHexField& field : HexCircle::Filled(center, radius))
    if (std::find(removedFields.begin(), removedFields.end(), &field) == removedFields.end())
      removedFields.push_back(&field);
}

/// A bubble that lands in `field` breaks weak wood beside it, and makes bombs beside it explode. Adds all
/// fields that this empties to `removedFields`.
static void AddStruckNeighbours(const RackHexField& field, RobotPlayer::Fields& removedFields) {
  for (HexOrientation::Direction direction : HexOrientation::AllDirections) {
    RackHexField* neighbour = field.Neighbour(direction);
    const auto* bubble =
        neighbour ? dynamic_cast<const ILaunchableBubble*>(neighbour->CurrentBubble()) : nullptr;
    if (!bubble) continue;
    const bool isWeakWood = neighbour->CurrentBubbleType() == BubbleType::WoodBubbleLevel1;
    if (isWeakWood) removedFields.push_back(neighbour);
    const bool explodes = bubble->GetImpactType() == ImpactType::RadialImpact;
    if (explodes) AddFieldsInBlast(*neighbour, bubble->GetImpactExtent(), removedFields);
  }
}

/// Returns the fields that the shot empties when it lands in `field`: by a pop, by a blast, or by breaking
/// its neighbours. Bubbles that fall afterwards aren't included.
const RobotPlayer::Fields& RobotPlayer::FindRemovedFields(RackHexField& field,
                                                          const ILaunchableBubble& bubble,
                                                          const Fields& group) {
  constexpr int smallestPop = 3;  // bubbles
  Fields& removedFields = removedBuffer;
  removedFields.clear();
  if (bubble.GetImpactType() == ImpactType::RadialImpact)
    AddFieldsInBlast(field, bubble.GetImpactExtent(), removedFields);
  else if (CountBubbles(group) >= smallestPop)
    removedFields = group;
  AddStruckNeighbours(field, removedFields);
  return removedFields;
}

/// Whether a neighbour destroys any bubble that lands in this field without a match.
static bool IsBesideDestroyer(const RackHexField& field) {
  return std::ranges::any_of(HexOrientation::AllDirections, [&](HexOrientation::Direction direction) {
    const RackHexField* neighbour = field.Neighbour(direction);
    if (!neighbour || !neighbour->CurrentBubble()) return false;
    auto* destroyer = neighbour->CurrentBubble()->GetBubbleComponentInChildren<IDestroyNewNeigbours>();
    auto* component = dynamic_cast<IBubbleComponentMarker*>(destroyer);
    return component && component->IsComponentActive();
  });
}

/// A shot of the boss's colour defeats him. Any other shot gives him the colour of the next loaded bubble.
int RobotPlayer::WorthAgainstBoss(const RackHexField& field, const ILaunchableBubble& bubble) const {
  constexpr int worthOfDefeat = 5000, worthOfNewColour = 1300;
  for (HexOrientation::Direction direction : HexOrientation::AllDirections) {
    const RackHexField* neighbour = field.Neighbour(direction);
    if (!neighbour || !BubbleTypeExtension::IsBossBubble(neighbour->CurrentBubbleType())) continue;
    const auto* boss = neighbour->CurrentBubble()->GetBubbleComponent<IShowsAnotherColor>();
    const auto* shot = dynamic_cast<const IColoredBubble*>(&bubble);
    const bool isDefeat = boss && shot && boss->CurrentColor() == shot->Color();
    return isDefeat ? worthOfDefeat : worthOfNewColour;
  }
  return 0;
}

/// Returns the worth of a shot that pops nothing. The best field for it touches bubbles of the same colour,
/// and few others.
int RobotPlayer::WorthWithoutPop(const Shot& shot, const Fields& group) const {
  constexpr int costOfTouchedBubble = 5;
  int touchedBubbles = 0;  // walls count, too
  for (HexOrientation::Direction direction : HexOrientation::AllDirections) {
    const RackHexField* neighbour = shot.field->Neighbour(direction);
    touchedBubbles += !neighbour || neighbour->CurrentBubble();
  }
  // A shot that is destroyed on landing joins no group.
  const int worthOfGroup = IsBesideDestroyer(*shot.field) ? 0 : CountBubbles(group) * worthInSmallGroup;
  return worthOfGroup - touchedBubbles * costOfTouchedBubble - shot.bounces;
}

/// Returns the worth of a shot that lands in `field` and empties `removedFields`. The more bubbles it removes
/// or makes fall, the better.
int RobotPlayer::WorthOfPop(const RackHexField& field, const Fields& removedFields) {
  constexpr int worthOfObjective = 100, worthOfOtherBubble = 20;
  const int worthOfHeight = std::max(0, 40 - field.Row()) * 5;  // a pop high up makes more bubbles fall
  int worth = minWorthOfPop + worthOfHeight;
  const auto addWorthOfField = [&](const RackHexField& removed) {
    const BubbleType type = removed.CurrentBubbleType();
    if (type == BubbleType::None || HasProxy(&removed)) return;  // a large bubble counts once
    const bool isObjective = level.Level()->GameMode() == GameMode::ClearTopRow
                                 ? removed.Row() == 0
                                 : BubbleTypeExtension::IsAnimalRescue(type);
    worth += isObjective ? worthOfObjective : worthOfOtherBubble;
  };
  for (const RackHexField* removed : removedFields) addWorthOfField(*removed);
  ForEachFallingField(removedFields, addWorthOfField);
  return worth;
}

/// Returns how many points the shot is worth with this bubble.
int RobotPlayer::WorthOfShot(const Shot& shot, const ILaunchableBubble& bubble) {
  constexpr int worthOfImpossibleShot = -100;
  if (!shot.field || shot.field->CurrentBubbleIsNotReplaceable()) return worthOfImpossibleShot;
  const Fields& group = FindGroup(*shot.field, bubble.Type());
  const Fields& removedFields = FindRemovedFields(*shot.field, bubble, group);
  const int worth =
      removedFields.empty() ? WorthWithoutPop(shot, group) : WorthOfPop(*shot.field, removedFields);
  return worth + WorthAgainstBoss(*shot.field, bubble);
}

/// Fills `shots` with the shots to choose from. Of neighbouring angles that hit the same field, takes the one
/// in the middle.
void RobotPlayer::FindShots() {
  shotsByAngle.clear();
  for (int degrees = -maxDegrees; degrees <= maxDegrees; ++degrees)
    shotsByAngle.push_back(TraceShot(float(degrees)));
  shots.clear();
  for (std::size_t first = 0, end; first < shotsByAngle.size(); first = end) {
    // The shots from `first` to `end` hit the same field.
    end = first + 1;
    while (end < shotsByAngle.size() && shotsByAngle[end].field == shotsByAngle[first].field) ++end;
    Shot& middle = shotsByAngle[(first + end - 1) / 2];  // still hits the field if the aim is slightly wrong
    middle.targetWidth = static_cast<int>(end - first);
    if (middle.bounces <= maxBounces) shots.push_back(middle);
  }
}

/// Removes some of the shots that are hard to see for a human player: the narrower the target, the more
/// often.
void RobotPlayer::OverlookShots() {
  constexpr float factorForBounce = 4;  // a shot with a bounce is harder to see
  std::erase_if(shots, [&](const Shot& shot) {
    const float overlookedWidth = handicap.overlookedTargetWidth * (shot.bounces > 0 ? factorForBounce : 1);
    return random.Float(0, overlookedWidth) > static_cast<float>(shot.targetWidth);
  });
}

float RobotPlayer::DegreesWithHumanError(const Shot& shot) {
  // The sum of three random numbers makes a bell curve with a standard deviation of 1.
  const float bellCurve = random.Float(-1, 1) + random.Float(-1, 1) + random.Float(-1, 1);
  const float degrees =
      shot.degrees + bellCurve * handicap.aimDeviation * static_cast<float>(1 + shot.bounces);
  return std::clamp<float>(degrees, -maxDegrees, maxDegrees);
}

RobotPlayer::RatedShot RobotPlayer::BestShotFor(const ILaunchableBubble& bubble, int worthLimit) {
  constexpr int worthOfNoShot = -1000;  // less than any shot
  RatedShot best{.shot = {}, .worth = worthOfNoShot};
  for (const Shot& shot : shots) {
    const int worth = WorthOfShot(shot, bubble);
    if (worth > best.worth && worth < worthLimit) best = {shot, worth};
  }
  return best;
}

RobotPlayer::Shot RobotPlayer::ChooseShot() {
  FindShots();
  return BestShotFor(*level.LauncherOfLevel().ActiveBubble()).shot;
}

/// Whether the charge bar would take the loaded bubble now.
bool RobotPlayer::CanSacrifice() const {
  const Charger& bar = ChargeBar();
  // IsFinishedCharging doesn't mean that the bar is full, but that it already shows all of its charge.
  const bool barTakesBubbles = bar.State() == Charger::States::FillingUp && bar.IsFinishedCharging();
  return barTakesBubbles &&
         BubbleTypeExtension::IsBasicColoredType(level.LauncherOfLevel().ActiveBubble()->Type());
}

/// Whether a shot that pops nothing touches a bubble of its own colour, judged by its worth.
static bool TouchesOwnColour(int worthOfShot) {
  // WorthWithoutPop adds this worth for each bubble of the shot's colour group, including the shot itself.
  constexpr int maxWorthOfLoneBubble = worthInSmallGroup;
  return worthOfShot > maxWorthOfLoneBubble;
}

/// Whether to put the loaded bubble into the charge bar. True if the bubble can't pop anything, and either
/// can't reach its own colour or would fill the bar.
bool RobotPlayer::IsSacrificeUseful(int worthOfShot) const {
  const bool canPop = worthOfShot >= minWorthOfPop;
  if (canPop || !CanSacrifice()) return false;
  const Charger& bar = ChargeBar();
  const bool fillsBar = bar.ChargeAmount() + bar.ChargeOfSacrifice() >= bar.FullChargeAmount();
  return fillsBar || !TouchesOwnColour(worthOfShot);
}

/// Whether another bubble of the launcher has a clearly better shot than the active bubble.
bool RobotPlayer::IsSwapUseful(int worthOfShot) {
  const auto& holder = level.LauncherOfLevel().BubbleHolder();
  const ITutorialsInLevel* tutorials = level.Tutorials();
  if (!holder.AllowSwapping || (tutorials && tutorials->SwappingIsHeldBack())) return false;
  // The first slot holds the active bubble.
  return std::ranges::any_of(holder.Slots().subspan(1), [&](const auto& slot) {
    return slot.Bubble() && BestShotFor(*slot.Bubble()).worth > worthOfShot + minGainOfSwap;
  });
}

RobotPlayer::Move RobotPlayer::DecideMove() {
  const ILaunchableBubble& bubble = *level.LauncherOfLevel().BubbleHolder().FirstSlot().Bubble();
  FindShots();
  const Engine::Random randomBefore = random;
  OverlookShots();
  RatedShot choice = BestShotFor(bubble);
  if (IsSwapUseful(choice.worth)) {
    random = randomBefore;  // so when the robot decides again after the swap, it overlooks the same shots
    return {Move::Kind::Swap};
  }
  if (random.Float() < handicap.chanceOfSecondBest) {
    const RatedShot secondBest = BestShotFor(bubble, /*worthLimit=*/choice.worth);
    if (secondBest.shot.field) choice = secondBest;
  }
  choice.shot.degrees = DegreesWithHumanError(choice.shot);
  return {IsSacrificeUseful(choice.worth) ? Move::Kind::Sacrifice : Move::Kind::Shoot, choice.shot};
}

void RobotPlayer::MakeMove(const Move& move) {
  switch (move.kind) {
    case Move::Kind::Shoot: return Shoot(move.shot.degrees);
    case Move::Kind::Swap: return hand.Swap();
    case Move::Kind::Sacrifice: return ChargeBar().ChargeBarTapped();
  }
}

/// With a negative distance, returns a point below the launcher.
Vec3 RobotPlayer::PointFromLauncher(float degrees, float distance) const {
  return level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition() +
         Vec3(Direction(degrees) * distance, 0);
}

void RobotPlayer::Shoot(float degrees) {
  const Vec3 finger = PointFromLauncher(degrees, 6);
  hand.Press(finger);
  hand.Move(finger);
  hand.Lift(finger);
}

void RobotPlayer::ShootLikeSlingshot(float degrees) {
  // Start close to the bubble, so that the finger doesn't hit the swap button.
  const Vec3 start = PointFromLauncher(degrees, -1.1f), end = PointFromLauncher(degrees, -3);
  hand.Press(start);
  hand.Move(end);
  hand.FlickOntoHud(end);  // the launcher must shoot even if the finger is lifted over a button
}

}  // namespace QIV::Debug
