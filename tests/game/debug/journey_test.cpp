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

TEST(Journey, ReportsEachKindOfFaultInTheGame) {
  struct Blocker : Engine::Tracked {
    std::string LogName() const override { return "Blocker"; }
  } blocker;
  const struct {
    const char* fault;                // a part of the journey's report
    std::function<void()> makeFault;  // called once, in the first level
  } cases[] = {
      {"error: the rack is on fire", [] { Engine::Log::Error("the rack is on fire"); }},
      {"no progress for a minute\n  open screens: GameplayUI\n  input is paused by: Blocker",
       [&] { ServiceLocator::GetInputService()->Pause(&blocker, {.gestures = true}); }},
      // Changes the gems only on the device.
      {"but the backend has", [] { UserService::Instance().Gems.Set(1); }},
      {"the secret social_token_key is readable in log.txt",
       [] { Engine::Log::Info("x" + Platform::ServiceSettings::Secret("social_token_key")); }},
      {"though nothing was pressed since the last purchase",
       [] {  // buys power-ups by itself, without a tap of the robot
         for (int i = 0; i < 3; ++i)
           UserService::Instance().PurchaseItem(1, ItemType::PowerUpFireball, ItemType::Diamonds, {}, {},
                                                true);
       }},
      // Coins that the player hasn't earned.
      {"expected from the player's earnings:", [] { UserService::Instance().AddCoins(5); }},
      {"the player paid for FireballBundle, but never received it",
       [] {
         const auto takeAway = [](const auto&) {
           UserService::Instance().ConsumeItem(
               InventoryService::Instance().GetItem(ItemType::PowerUpFireball), {}, 3, {});
         };
         LivesService::Instance().SetLives(5);  // delays the purchase, so that the robot sees it
         UserService::Instance().PurchaseItem(*CatalogService::Instance().GetItem("FireballBundle"), takeAway,
                                              {});
       }},
  };
  for (const auto& c : cases)
    EXPECT_THAT(
        MakeJourney({.goal = "level:2", .tutorials = false, .beforeFrame = InFirstLevel(c.makeFault)}).fault,
        HasSubstr(c.fault));

  // The game forgets a win whose result the player has already seen.
  const auto forgetWin = [](Robot& robot) {
    if (robot.AccountMemory<LevelsWon>().shown == 1) UserService::Instance().CurrentLevel = 0;
  };
  EXPECT_THAT(MakeJourney({.goal = "level:2", .beforeFrame = forgetWin}).fault, HasSubstr("shown as won"));
}

TEST(Journey, AWinIsPaidOnceEvenIfTheGameIsKilledOfflineWhileSavingIt) {
  // Kills the game after the first, second or third file that it writes for the win of level 2.
  for (int writes = 1; writes <= 3; ++writes) {
    bool killIsPlanned = false;
    const auto goOfflineAndKill = [&](Robot& robot) {
      const auto& won = robot.AccountMemory<LevelsWon>();
      // From the win of level 2 until the player has seen its result, also in the game's second start, which
      // follows the kill.
      const bool offline = won.shown == 1 && (robot.StartNumber() == 2 || won.reached == 2);
      Engine::Device::SetNetwork(offline ? Engine::Reachability::None : Engine::Reachability::WiFi);
      if (won.reached < 2 || killIsPlanned) return;
      killIsPlanned = true;
      Engine::Settings::Save();
      Engine::Simulation::Kill(/*afterWrites=*/writes);
    };
    const JourneyReport report = MakeJourney({.seed = 3, .goal = "level:2", .beforeFrame = goOfflineAndKill});
    // The robot itself checks that the player owns what was earned.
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
  EXPECT_EQ(MakeJourney({.goal = "level:1", .beforeFrame = InFirstLevel(openAllWindows)}).fault, "");
  EXPECT_EQ(answers, 5);
}

}  // namespace
}  // namespace QIV::Debug
