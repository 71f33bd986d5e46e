// On the island: the robot builds what it can pay for, looks around now and then, and plays on.
#include "engine/render/screen.h"
#include "game/debug/journey/rule.h"
#include "game/debug/journey/wares.h"
#include "game/metagame/screens/end_of_content_ui.h"
#include "game/metagame/screens/island_selection_ui.h"
#include "game/metagame/screens/metagame_bar_toaster.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/screens/order_board_ui.h"
#include "game/metagame/screens/post_game_banner_ui.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/toasters.h"

namespace QIV::Debug {

namespace {

/// Returns the name of the first entry on the order board that the player can afford, or an empty text. When
/// all levels are won, the price doesn't matter, as the robot then pays with gems.
std::string AffordableOrder() {
  const Backend::UserService& user = Backend::UserService::Instance();
  for (const Wares::Item& order : Wares::OrderBoardItems())
    if (order.price <= user.Coins.Value() || user.ReachedEndOfLevelContent()) return order.name;
  return "";
}

const ScreenRule<Metagame::UI::MetagameUI> islandScreenRule(
    [](Robot& robot, Metagame::UI::MetagameUI& screen) {
      constexpr float chanceOfLookingAround = 0.2f, chanceOfBuilding = 0.8f;
      constexpr const char* otherButtons[] = {"MetagameUI/Islands", "MetagameUI/Progress",
                                              "MetagameUI/OrderBoard", "MetagameUI/Settings",
                                              "MetagameUI/Picture"};
      const bool needsOrderBoard =
          !AffordableOrder().empty() || IslandUpgradeService::Instance().IsNextIslandUnlocked();
      if (screen.IsCinematicModeActive())
        robot.Tap("Share/Back");
      else if (robot.Chance(chanceOfLookingAround))
        robot.Tap(PickRandom(robot.Random(), otherButtons));
      else if (needsOrderBoard && robot.Chance(chanceOfBuilding))
        robot.Tap("MetagameUI/OrderBoard");
      else
        robot.Tap("MetagameUI/Play");
    },
    Rule::Rank::Errand);

/// On the order board, the robot usually buys the first upgrade that it can afford.
const ScreenRule<OrderBoardUI> orderBoardRule([](Robot& robot, auto&) {
  constexpr float chanceOfBuying = 0.85f;
  const std::string order = AffordableOrder();
  // Tap() fails if the player would have to scroll to this order. The robot then buys it later.
  if (!order.empty() && robot.Chance(chanceOfBuying) && robot.Tap(order + "/Buy"))
    return robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  if (!robot.Tap("Completed/Travel")) robot.Tap("OrderBoardUI/Close");
});

const ScreenRule<Metagame::IslandSelectionUI> islandSelectionRule([](Robot& robot, auto&) {
  constexpr const char* controls[] = {"Previous", "Previous", "Next", "Travel", "Travel", "Close"};
  robot.Tap(std::string("IslandSelectionUI/") + PickRandom(robot.Random(), controls));
});

const ScreenRule<Metagame::UI::PostGameBannerUI> bannerRule([](Robot& robot, auto&) {
  constexpr float chanceOfImpatience = 0.005f;  // in each frame
  if (robot.Chance(chanceOfImpatience)) robot.PressBackKey();
});

const ScreenRule<Metagame::UI::MetagameBarToaster> barToasterRule([](Robot& robot, auto&) {
  robot.Tap("Note");
});

// This toaster appears after a major upgrade, and on arrival at a new island.
const ScreenRule<Vexo::FTUE::ImageToaster> islandToasterRule([](Robot& robot, auto&) {
  robot.Press(Engine::Vec2(Engine::Screen::Width(), Engine::Screen::Height()) / 2.f, /*seconds=*/0.05,
              "the toaster");
});

const ScreenRule<Metagame::UI::EndOfContentUI> endOfContentRule([](Robot& robot, auto&) {
  robot.Tap("Confirm");
});

}  // namespace

}  // namespace QIV::Debug
