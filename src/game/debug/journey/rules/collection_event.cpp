// The collection event: the robot opens it now and then, claims what it can, invites friends and plays a few
// levels.
#include "game/debug/journey/checks/collection_event.h"

#include "engine/ui/ui_events.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/metagame/events/collection/collection_event_participants_view.h"
#include "game/metagame/events/collection/collection_event_views.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

namespace {

/// Whether the journey's goal still requires the robot to play levels of the current event.
bool NeedsEventLevels(Robot& robot) {
  const auto& record = robot.AccountMemory<CollectionEventRecord>();
  const bool hasPlayedEnough = record.levelsWon > 0 && record.rewardsOfGroup > 0;
  return record.seeksEvents && !hasPlayedEnough;
}

void LeaveEventPopup(Robot& robot, const std::string& screen) {
  constexpr float chanceOfBackKey = 0.2f, chanceOfClosing = 0.2f;
  if (robot.Chance(chanceOfBackKey) ||
      !robot.Tap(screen + (robot.Chance(chanceOfClosing) ? "/Close" : "/Play")))
    robot.PressBackKey();
}

/// Whether the robot has nothing to do until an event begins or ends. To reach the journey's goal, it must
/// win levels and rewards in an event, and then see the event's end.
bool MustWaitForEvent(Robot& robot) {
  const CollectionEventService& event = CollectionEventService::Instance();
  const bool isGoalOfJourney = robot.AccountMemory<CollectionEventRecord>().seeksEvents;
  const bool mayTakePart = event.IsFeatureEnabled() &&
                           event.IsMatchingLevelRequirement(Backend::UserService::Instance().CurrentLevel);
  if (!isGoalOfJourney || !mayTakePart) return false;
  const bool isPlayingEvent = event.IsAllowedToPlay();
  const bool mustWaitForEnd = isPlayingEvent && !NeedsEventLevels(robot);
  const bool mustWaitForBeginning = !isPlayingEvent && !event.IsCollectionEventAvailable();
  return mustWaitForEnd || mustWaitForBeginning;
}

// On the island, the robot sometimes opens the collection event. If the journey's goal requires events, it
// does so more often, and waits for the next event. Rules of the same rank are tried in alphabetical order.
// This one must come before "MetagameUI", which always finds something to tap.
const Rule collectionEventErrand(Rule::Rank::Errand, "Go to the collection event", [](Robot& robot) {
  constexpr float chanceWithoutReason = 0.15f, chanceWithReason = 0.7f, chanceOfSleeping = 0.7f;
  constexpr double secondsOfADay = 24 * 3600;
  const auto* screen = dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen());
  if (!screen || !screen->Object().Active() || screen->IsCinematicModeActive()) return false;
  const CollectionEventService& event = CollectionEventService::Instance();
  const bool hasReason = NeedsEventLevels(robot) || event.IsAbleToCollectReward();
  if (event.IsAllowedToPlay() && robot.Chance(hasReason ? chanceWithReason : chanceWithoutReason))
    return robot.Tap("CollectionEvent/Button");
  if (!MustWaitForEvent(robot) || !robot.Chance(chanceOfSleeping)) return false;
  robot.PauseGameFor(secondsOfADay);
  return true;
});

/// On the event's main screen, the robot claims a reward, looks around, plays a level, or leaves.
const ScreenRule<Metagame::CollectionEventMainUI> collectionMainRule([](Robot& robot, auto&) {
  constexpr float chanceOfClaiming = 0.8f, chanceOfLookingAround = 0.35f, chanceOfBackKey = 0.3f;
  constexpr float chanceOfNeededLevel = 0.9f, chanceOfOtherLevel = 0.4f;
  // Invites friends twice as often as it taps the other buttons.
  constexpr const char* otherButtons[] = {"MainUI/Invite", "MainUI/Invite", "MainUI/Rankings",
                                          "MainUI/Information"};
  if (!Engine::UIEvents::Enabled()) return;  // the screen ignores taps while the item counter moves
  if (robot.Chance(chanceOfClaiming) && robot.Tap("MainUI/Claim"))
    return robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  if (robot.Chance(chanceOfLookingAround))
    robot.Tap(PickRandom(robot.Random(), otherButtons));
  else if (robot.Chance(NeedsEventLevels(robot) ? chanceOfNeededLevel : chanceOfOtherLevel))
    robot.Tap("MainUI/Play");
  else if (robot.Chance(chanceOfBackKey) || !robot.Tap("MainUI/Close"))
    robot.PressBackKey();
});

const ScreenRule<Metagame::CollectionEventWelcomeView> collectionWelcomeRule([](Robot& robot, auto&) {
  LeaveEventPopup(robot, "WelcomeView");
});
const ScreenRule<Metagame::CollectionEventInformationView> collectionInformationRule([](Robot& robot, auto&) {
  LeaveEventPopup(robot, "InformationView");
});
const ScreenRule<Metagame::CollectionEventFTUEView> collectionIntroductionRule([](Robot& robot, auto&) {
  LeaveEventPopup(robot, "FTUEView");
});

const ScreenRule<Metagame::CollectionEventParticipantsView> participantsRule([](Robot& robot, auto&) {
  constexpr float chanceOfInviting = 0.3f, chanceOfBackKey = 0.3f;
  if (robot.Chance(chanceOfInviting) && robot.Tap("ParticipantsView/Invite")) return;
  if (robot.Chance(chanceOfBackKey) || !robot.Tap("ParticipantsView/Close")) robot.PressBackKey();
});
}  // namespace

}  // namespace QIV::Debug
