// Checks that the player gets each lesson in its level. A lesson is a tutorial step for a certain level.
#include "game/debug/journey/checks/lessons.h"

#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/level_flow_elements.h"
#include "game/util/enum_service.h"

namespace QIV::Debug {

namespace {
/// Stored for each account (see Robot::AccountMemory).
struct LessonsSeen {
  std::set<FTUE::FTUEStep> steps;  // the tutorial steps that have begun
  int lastCheckedLevel = 0;
  /// Set when a lesson may be missing without a fault, for example because the player was offline.
  bool skipsNextCheck = false;
};

/// Whether it would be no fault if a lesson were missing from `seen`.
bool IsMissingLessonExcused(Robot& robot, const LessonsSeen& seen) {
  // While offline, the game may skip lessons.
  const bool isOffline = Sight::GameIsLoaded() && !Sight::IsLoggedIn();
  // The button of the dialog for a locked pet starts the next level, even if that skips a lesson.
  const bool maySkipLesson = Sight::IsLockedPetDialogOpen();
  // After the disk was full, the robot has forgotten which lessons the player got before the first level that
  // it checks (see Mishaps::ForgetProgressAfterFullDisk).
  const bool hasForgottenLessons = seen.lastCheckedLevel == 0 && robot.AccountMemory<Earnings>().diskWasFull;
  return isOffline || maySkipLesson || hasForgottenLessons;
}

/// Returns the number of the main level that the player has just won. Returns 0 if there is none.
int WonMainLevel() {
  const Gameplay::GameplayService* level = Sight::Level();
  const bool isWon = level && level->State() == Gameplay::GameplayService::States::Won &&
                     level->GameplayMode() == Gameplay::GameplayMode::Standard;
  return isWon ? level->Level()->LevelId() : 0;
}

/// Fails the journey if a lesson of this level never began.
void CheckLessonsOfLevel(Robot& robot, int level, const std::set<FTUE::FTUEStep>& stepsSeen) {
  for (const Vexo::FTUE::FlowElement* element : ServiceLocator::GetFTUEService()->MainFlow()) {
    if (element->Step() == FTUE::FTUEStep::FTUEEndFTUE) break;
    const auto* lesson = dynamic_cast<const Vexo::FTUE::LevelFlowElement*>(element);
    if (lesson && lesson->LevelIndex() + 1 == level && !stepsSeen.contains(lesson->Step()))
      robot.Fail("level " + std::to_string(level) + " was won, but the player never saw its tutorial step " +
                 std::string(Vexo::EnumService::ToName(lesson->Step())));
  }
}

/// Remembers each lesson that begins. When a level is won, checks that none was missing.
void CheckLessons(Robot& robot) {
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!robot.DeviceMemory<LessonWatch>().isOn || !tutorials || robot.AccountId().empty()) return;
  auto& seen = robot.AccountMemory<LessonsSeen>();
  if (tutorials->CurrentState() == Vexo::FTUE::FTUEService::State::FlowElementActive)
    seen.steps.insert(tutorials->CurrentlyActiveFTUEFlowStep());
  if (IsMissingLessonExcused(robot, seen)) seen.skipsNextCheck = true;

  const int wonLevel = WonMainLevel();
  if (wonLevel <= seen.lastCheckedLevel) return;
  if (!seen.skipsNextCheck) CheckLessonsOfLevel(robot, wonLevel, seen.steps);
  seen.lastCheckedLevel = wonLevel;
  seen.skipsNextCheck = false;
}

const Check lessonsCheck("lessons", CheckLessons);
}  // namespace

}  // namespace QIV::Debug
