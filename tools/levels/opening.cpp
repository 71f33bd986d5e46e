/*
 * Steps one shared game through the given levels in order of their number, and hands each to a
 * callback once the robot is ready to shoot. The check of first shots is such a callback: it
 * traces a fan of angles and counts those whose landing field has a neighbour that reacts to a
 * shot.
 */
#include "levels/opening.h"

#include <algorithm>
#include <cstdio>

#include "engine/app/step_frame.h"
#include "game/app/robot_game.h"
#include "game/debug/robot_player.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace Levels {

using namespace QIV::Gameplay;

void ForEachLevelStart(const std::map<int, LevelFile>& levels,
                       const std::function<void(int, const QIV::Debug::RobotPlayer&)>& onReady) {
  QIV::Debug::RobotHand hand;
  GameplayService& gameplay = QIV::OpenGameFor(hand);
  const QIV::Debug::RobotPlayer player(gameplay, hand);
  for (const auto& [number, file] : levels) {
    gameplay.StartLevel({LevelData::Read(file.text, file.path).release()});
    // Steps at least one frame before asking Ready(). Nothing is drawn, so a callback that needs
    // the screen must draw a frame itself.
    do Engine::StepFrame(1 / 60., /*draw=*/false);
    while (!player.Ready());
    onReady(number, player);
    gameplay.Clear();
  }
}

/// Whether a shot can affect the field's bubble directly. Stones and animals can only fall.
static bool ReactsToShot(const RackHexField* field) {
  return field && field->CurrentBubble() && field->CurrentBubbleType() != BubbleType::BlockerBubble &&
         !BubbleTypeExtension::IsAnimalRescue(field->CurrentBubbleType());
}

int ReportUselessFirstShots(const std::map<int, LevelFile>& levels) {
  // From -70 to 70 degrees in steps of one makes 141 shots: a level with 14 useful ones is
  // reported, one with 15 passes.
  constexpr int widestAngle = 70, minUsefulAngles = 15;  // widestAngle is in degrees
  int faultyLevels = 0;
  ForEachLevelStart(levels, [&](int level, const QIV::Debug::RobotPlayer& player) {
    int usefulAngles = 0;
    for (int degrees = -widestAngle; degrees <= widestAngle; ++degrees) {
      const RackHexField* landing = player.TraceShot(float(degrees)).field;  // null if it hits nothing
      const auto touchesUsefulBubble = [&](auto direction) {
        return ReactsToShot(landing->Neighbour(direction));
      };
      if (landing && std::ranges::any_of(HexOrientation::AllDirections, touchesUsefulBubble)) ++usefulAngles;
    }
    // Leaves only the callback, so the next level is still checked.
    if (usefulAngles >= minUsefulAngles) return;
    std::fprintf(
        stderr,
        "level %d: only %d of %d first shots touch a bubble other than a stone or an animal, expected "
        "at least %d\n",
        level, usefulAngles, 2 * widestAngle + 1, minUsefulAngles);
    ++faultyLevels;
  });
  return faultyLevels;
}

}  // namespace Levels
