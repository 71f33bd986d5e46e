#include "levels/opening.h"

#include <algorithm>
#include <cstdio>

#include "engine/app/step_frame.h"
#include "game/app/robot_game.h"
#include "game/debug/robot_player.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace Levels {

using namespace QIV::Gameplay;

void AtEachOpening(const std::map<int, LevelFile>& levels,
                   const std::function<void(int, const QIV::Debug::RobotPlayer&)>& look) {
  QIV::Debug::RobotHand hand;
  GameplayService& service = QIV::OpenGameFor(hand);
  const QIV::Debug::RobotPlayer player(service, hand);
  for (const auto& [number, file] : levels) {
    service.StartLevel({LevelData::Read(file.text, file.path).release()});
    do Engine::StepFrame(1 / 60., false);
    while (!player.Ready());
    look(number, player);
    service.Clear();
  }
}

/// Whether a shot can affect the field's bubble directly. Stones and animals can only fall.
static bool Answers(const RackHexField* field) {
  return field && field->CurrentBubble() && field->CurrentBubbleType() != BubbleType::BlockerBubble &&
         !BubbleTypeExtension::IsAnimalRescue(field->CurrentBubbleType());
}

int CheckOpenings(const std::map<int, LevelFile>& levels) {
  constexpr int widestAngle = 70, fewestAngles = 15;  // widestAngle is in degrees
  int wrong = 0;
  AtEachOpening(levels, [&](int level, const QIV::Debug::RobotPlayer& player) {
    int useful = 0;
    for (int degrees = -widestAngle; degrees <= widestAngle; ++degrees) {
      const RackHexField* landing = player.TraceShot(float(degrees)).field;
      useful += landing && std::ranges::any_of(HexOrientation::AllDirections, [&](auto direction) {
                  return Answers(landing->Neighbour(direction));
                });
    }
    if (useful < fewestAngles)
      std::fprintf(
          stderr,
          "level %d: only %d of %d first shots touch a bubble other than a stone or an animal, expected "
          "at least %d\n",
          level, useful, 2 * widestAngle + 1, fewestAngles),
          ++wrong;
  });
  return wrong;
}

}  // namespace Levels
