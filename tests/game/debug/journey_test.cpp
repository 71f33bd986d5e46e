// The journey robot must notice the faults that it is there to find.
#include "game/debug/journey/journey.h"

#include <gmock/gmock.h>

#include "engine/system/device.h"
#include "engine/system/settings.h"
#include "engine/system/simulation.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/levels_won.h"
#include "game/debug/journey/sight.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/user_service/user_service.h"
#include "platform/prompt.h"
#include "platform/service_settings.h"

namespace QIV::Debug {
namespace {

using Backend::UserService;
using testing::HasSubstr;

/// Returns a hook that calls `meddle` once, when the first level is ready.
std::function<void(Robot&)> InFirstLevel(std::function<void()> meddle) {
  return [meddle, done = false](Robot&) mutable {
    if (!done && Sight::Level() && Sight::TopScreen()) done = true, meddle();
  };
}

// In a journey, a robot plays the whole game up to its goal, and reports the first fault that it notices.
TEST(Journey, ReportsEachKindOfFaultInTheGame) {
  struct Blocker : Engine::Tracked {
    std::string LogName() const override { return "Blocker"; }
  } blocker;
  const struct {
    const char* fault;
    std::function<void()> makeFault;  // called once, in the first level
    const char* report;               // a part of the journey's report
  } cases[] = {
      {"the game logs an error", [] { Engine::Log::Error("the rack is on fire"); },
       "error: the rack is on fire"},
      {"the game takes no touches any more",
       [&] { ServiceLocator::GetInputService()->Pause(&blocker, {.gestures = true}); },
       "no progress for a minute\n  open screens: GameplayUI\n  input is paused by: Blocker"},
      {"the gems change only on the device", [] { UserService::Instance().Gems.Set(1); },
       "but the backend has"},
      {"a secret is in the log",
       [] { Engine::Log::Info("x" + Platform::ServiceSettings::Secret("social_token_key")); },
       "the secret social_token_key is readable in log.txt"},
      {"the game buys power-ups by itself",
       [] {
         for (int i = 0; i < 3; ++i)
           UserService::Instance().PurchaseItem(1, ItemType::PowerUpFireball, ItemType::Diamonds, {}, {},
                                                true);
       },
       "though nothing was pressed since the last purchase"},
      {"the player gets coins without earning them", [] { UserService::Instance().AddCoins(5); },
       "expected from the player's earnings:"},
      {"a bundle is paid, but its three fireballs vanish at once",
       [] {
         const auto takeFireballs = [](const auto&) {
           UserService::Instance().ConsumeItem(
               InventoryService::Instance().GetItem(ItemType::PowerUpFireball), {}, 3, {});
         };
         // The purchase waits until the backend has answered this. The robot, which looks once a frame, would
         // miss a faster purchase.
         LivesService::Instance().SetLives(5);
         UserService::Instance().PurchaseItem(*CatalogService::Instance().GetItem("FireballBundle"),
                                              takeFireballs, {});
       },
       "the player paid for FireballBundle, but never received it"},
  };
  for (const auto& c : cases)
    EXPECT_THAT(
        RunJourney({.goal = "level:2", .tutorials = false, .beforeFrame = InFirstLevel(c.makeFault)}).fault,
        HasSubstr(c.report))
        << c.fault;
}

// In a journey, a robot plays the whole game, and reports the first fault that it notices. It remembers which
// levels it has won. Here the game forgets the win of level 1 as soon as the robot has seen the result.
TEST(Journey, ReportsAWinThatTheGameForgetsAfterItHasShownIt) {
  const auto forgetWin = [](Robot& robot) {
    const auto& levelsWonByRobot = robot.AccountMemory<LevelsWon>();
    const bool hasSeenResultOfLevel1 = levelsWonByRobot.lastWinShown == 1;
    if (hasSeenResultOfLevel1) UserService::Instance().CurrentLevel = 0;
  };
  EXPECT_THAT(RunJourney({.goal = "level:2", .beforeFrame = forgetWin}).fault, HasSubstr("shown as won"));
}

// In a journey, a robot plays the whole game, and reports the first fault that it notices. It checks itself
// that the player owns what was earned: a win must be paid, but not twice.
//
// The game is offline from the win of level 2 until the robot has seen its result. In between, it is killed
// and started again.
TEST(Journey, AWinIsPaidOnceEvenIfTheGameIsKilledOfflineWhileSavingIt) {
  // Kills the game after the first, second or third file that it writes for the win of level 2.
  for (int writes = 1; writes <= 3; ++writes) {
    bool killIsPlanned = false;
    const auto goOfflineAndKill = [&](Robot& robot) {
      const auto& won = robot.AccountMemory<LevelsWon>();  // what the robot remembers
      const bool wasKilled = robot.StartNumber() == 2;     // as the game starts again after the kill
      const bool hasWonLevel2 = won.lastWin == 2 || wasKilled;
      const bool hasSeenResultOfLevel2 = won.lastWinShown == 2;
      const bool isOffline = hasWonLevel2 && !hasSeenResultOfLevel2;
      Engine::Device::SetNetwork(isOffline ? Engine::Reachability::None : Engine::Reachability::WiFi);

      if (won.lastWin < 2 || killIsPlanned) return;
      killIsPlanned = true;
      Engine::Settings::Save();
      Engine::Simulation::Kill(/*afterWrites=*/writes);
    };
    const JourneyReport report = RunJourney({.seed = 3, .goal = "level:2", .beforeFrame = goOfflineAndKill});
    EXPECT_EQ(report.fault, "") << "killed after " << writes << " writes";
    EXPECT_EQ(report.kills, 1);
  }
}

TEST(Journey, TheRobotAnswersEachKindOfWindowOfTheEmbeddedServices) {
  using Platform::Prompt;
  Engine::Tracked service;
  int answers = 0;
  const auto openAllWindows = [&] {
    for (const Prompt& prompt :
         std::vector<Prompt>{{.choices = {{"buy"}, {"cancel"}}},
                             {.kind = Prompt::Kind::Ad, .defaultChoice = "finish", .seconds = 5},
                             {.kind = Prompt::Kind::Request,
                             .items = {{"a"}},
                             .pick = Prompt::Pick::Many,
                             .choices = {{"send"}}},
                             {.kind = Prompt::Kind::Chat, .hasField = true, .choices = {{"send"}}},
                             {.kind = Prompt::Kind::Share, .backChoice = "close"}})
      Platform::Prompts::Post(&service, prompt, [&](auto&) { ++answers; });
  };
  EXPECT_EQ(RunJourney({.goal = "level:1", .beforeFrame = InFirstLevel(openAllWindows)}).fault, "");
  EXPECT_EQ(answers, 5);
}

}  // namespace
}  // namespace QIV::Debug
