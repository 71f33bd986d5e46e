// Before and during a level, the robot sometimes uses a boost, a power-up, an ad or the offer of more
// bubbles.
#include "engine/render/camera.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/power_up_ui.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/metagame/level_flow/used_pets_info_ui.h"
#include "game/metagame/shop/purchase_confirm_ui.h"

namespace QIV::Debug {

namespace {
constexpr float chanceOfBoost = 0.3f, chanceOfRetryAd = 0.3f, chanceOfLeavingPreGame = 0.05f;
constexpr float chanceOfPowerUp = 0.04f, chanceOfPuttingBack = 0.25f;
constexpr float chanceOfBuyingHelp = 0.4f, chanceOfTryingToBuy = 0.15f;

struct PowerUpChoice {
  int lastTurn = -1;        // the turn in which the robot last considered a power-up
  bool mayPutBack = false;  // true from choosing a power-up until the robot decides whether to keep it
};

/// Before a level, the robot sometimes chooses a boost or watches an ad, and then plays.
const ScreenRule<Gameplay::UI::PreGameUI> preGameRule([](Robot& robot, auto&) {
  if (robot.Chance(chanceOfBoost) &&
      robot.Tap("Boost" + std::to_string(robot.Random().Int(1, 4)) + "/Button"))
    return;
  if (robot.Chance(chanceOfRetryAd) && robot.Tap("PreGameUI/WatchAd")) return;
  if (robot.Chance(chanceOfLeavingPreGame) && robot.Tap("PreGameUI/Close")) return;
  if (!robot.Tap("PreGameUI/Play")) robot.Tap("PreGameUI/Retry");
});

const ScreenRule<Gameplay::UI::UsedPetsInfoUI> usedPetsRule([](Robot& robot, auto&) {
  robot.Tap("Anywhere");
});

/// Sometimes puts the chosen power-up back. Otherwise, shoots it if it is a rainbow. Returns false for other
/// power-ups, as the rule "shot" shoots them.
bool UseActivePowerUp(Robot& robot, const Gameplay::GameplayService& level,
                      const Gameplay::UI::PowerUpUI& bar) {
  auto& choice = robot.DeviceMemory<PowerUpChoice>();
  const bool putsBack = choice.mayPutBack && robot.Chance(chanceOfPuttingBack);
  choice.mayPutBack = false;  // the robot decides only once
  if (putsBack) return robot.Tap("PutBack");
  const auto* rainbow = bar.FindPowerUpDataByItemType(ItemType::PowerUpRainbowBlast)->PowerUp();
  if (rainbow->State() != Gameplay::PowerUp::States::Active) return false;
  // Aim anywhere, but steeply enough to hit something without a bounce.
  const Engine::Vec3 touchedPoint(robot.Random().Float(-3, 3), 0, 0);
  robot.Press(Engine::Vec2(level.GameplayCamera()->WorldToScreen(touchedPoint)), /*seconds=*/0.3,
              "shoots a rainbow");
  return true;
}

/// Sometimes chooses a power-up for the next shot. Considers this once in each turn.
bool MaybeChoosePowerUp(Robot& robot, int turn) {
  constexpr const char* buttons[] = {"Fireball/Button", "ClusterBomb/Button", "Rainbow/Button"};
  auto& choice = robot.DeviceMemory<PowerUpChoice>();
  const bool isNewTurn = turn != choice.lastTurn;
  choice.lastTurn = turn;
  if (!isNewTurn || !robot.Chance(chanceOfPowerUp)) return false;
  const bool hasChosen = robot.Tap(PickRandom(robot.Random(), buttons));
  choice.mayPutBack = hasChosen;  // UseActivePowerUp decides later whether to do so
  return hasChosen;
}

/// Before a shot, the robot chooses a power-up, or uses the one that it has chosen.
const Rule powerUpRule(Rule::Rank::Shot, "power-up", [](Robot& robot) {
  Gameplay::GameplayService* level = Sight::Level();
  const bool isPlaying = level && dynamic_cast<Gameplay::UI::GameplayUI*>(Sight::TopScreen());
  if (!isPlaying || ServiceLocator::GetInputService()->IsPaused() || !level->LauncherOfLevel().AllowInput())
    return false;
  const Gameplay::UI::PowerUpUI& bar = LevelPlay::Current().PowerUpUI();
  return bar.HasActivePowerup() ? UseActivePowerUp(robot, *level, bar)
                                : MaybeChoosePowerUp(robot, level->CurrentTurn().Value());
});

/// The dialog that asks whether to buy something. The robot sometimes tries to buy even if it can't pay.
const Rule helpForSaleRule(Rule::Rank::Popup, "PurchaseConfirmUI", [](Robot& robot) {
  const auto* dialog = dynamic_cast<PurchaseConfirmUI*>(Sight::TopScreen());
  if (!dialog) return false;
  const ItemType currency = ItemTypeStringExtension::ToItemType(dialog->PriceCurrency());
  const bool canPay = Backend::UserService::Instance().HasEnoughCurrency(currency, dialog->Price());
  const char* buyButton =
      dialog->IsDesperateBuy() ? "PurchaseConfirmUI/Continue" : "PurchaseConfirmUI/Confirm";
  const bool buys = robot.Chance(canPay ? chanceOfBuyingHelp : chanceOfTryingToBuy) && robot.Tap(buyButton);
  if (!buys) robot.Tap("PurchaseConfirmUI/Cancel");
  return true;
});
}  // namespace

}  // namespace QIV::Debug
