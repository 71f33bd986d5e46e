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
/// Stored for each account (see Robot::OfAccount).
struct LessonsGiven {
  std::set<FTUE::FTUEStep> steps;  // the tutorial steps that have begun
  bool isNew = true;
  bool isExcused = false;  // a lesson may be missing, for example because the player was offline
  int checkedLevels = 0;
};

void LookForLessons(Robot& robot) {
  using States = Gameplay::GameplayService::States;
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!robot.Memory<LessonWatch>().on || !tutorials || robot.AccountId().empty()) return;
  auto& given = robot.OfAccount<LessonsGiven>();
  if (tutorials->CurrentState() == Vexo::FTUE::FTUEService::State::FlowElementActive)
    given.steps.insert(tutorials->CurrentlyActiveFTUEFlowStep());
  given.isExcused |= (Sight::GameIsLoaded() && !Sight::IsLoggedIn()) || Sight::OffersLevelForAPet();
  // If the disk was full, the robot has forgotten which lessons the player got (see Mishaps::GameEnds). So
  // don't report a missing lesson.
  if (std::exchange(given.isNew, false)) given.isExcused |= robot.OfAccount<Earnings>().afterFullDisk;

  const Gameplay::GameplayService* level = Sight::Level();
  if (!level || level->State() != States::Won || level->GameplayMode() != Gameplay::GameplayMode::Standard ||
      level->Level()->LevelId() <= given.checkedLevels)
    return;
  given.checkedLevels = level->Level()->LevelId();
  const bool isExcused = std::exchange(given.isExcused, false);
  for (const Vexo::FTUE::FlowElement* element : tutorials->MainFlow()) {
    if (element->Step() == FTUE::FTUEStep::FTUEEndFTUE) break;
    const auto* lesson = dynamic_cast<const Vexo::FTUE::LevelFlowElement*>(element);
    if (lesson && lesson->LevelIndex() + 1 == given.checkedLevels && !given.steps.contains(lesson->Step()) &&
        !isExcused)
      robot.Fail("level " + std::to_string(given.checkedLevels) +
                 " was won, but the player never saw its tutorial step " +
                 std::string(Vexo::EnumService::ToName(lesson->Step())));
  }
}

const Check lessonsCheck("lessons", LookForLessons);
}  // namespace

}  // namespace QIV::Debug
