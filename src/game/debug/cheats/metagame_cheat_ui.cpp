/*
 * Offers progress cheats as a column of buttons built from code. The first Show adds them to
 * `container`, and later calls reuse them. A tap goes through DebugButtons to a lambda, which
 * calls the cheat service, the user service or the listeners for a reset.
 */
#include "game/debug/cheats/metagame_cheat_ui.h"

#include "game/core/build_info.h"
#include "game/core/ids/item_type.h"
#include "game/debug/cheats/cheat_service.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/widgets/ui_marketing_hider.h"

namespace QIV::Metagame {

ENGINE_REGISTER(MetagameCheatUI);

namespace {
constexpr ItemType cheatedItems[] = {ItemType::PowerUpFireball,         ItemType::PowerUpClusterBomb,
                                     ItemType::PowerUpRainbowBlast,     ItemType::AimLineExtension,
                                     ItemType::AdditionalHopperBubbles, ItemType::AdditionalLauncherSlot};
}

void MetagameCheatUI::Describe(Engine::Description<MetagameCheatUI>& d) {
  d.Base<UIContainer>().Fields<&MetagameCheatUI::container, &MetagameCheatUI::buildInfo>();
}

void MetagameCheatUI::Show(IGameService& game) {
  gameService = &game;
  // A second call would add every button again.
  if (!initialized) AddButtons();
  initialized = true;
  buildInfo->Set(BuildInfo::ToFormattedString());
  Show();
}

void MetagameCheatUI::AddButtons() {
  container->Add("100 gems", [] { CheatService::AddGems(100); });
  container->Add("5000 coins", [] { Backend::UserService::Instance().AddCoins(5000); });
  for (const ItemType item : cheatedItems) {
    // The string is copied into the lambda, which runs long after this loop has ended. It also
    // serves as the button's title.
    const std::string id(ItemTypeStringExtension::ToPlayfabString(item));
    container->Add(id, [id] { CheatService::AddItem(id); });
  }
  container->Add(
      "Unlimited lives",
      [] {
        // One button switches both ways. DebugButtons asks for the state again after the tap, so
        // the label follows the change.
        CheatService::HasUnlmitedLives() ? CheatService::ResetUnlmitedLives()
                                         : CheatService::AddUnlmitedLives(/*hours=*/1);
      },
      [] { return CheatService::HasUnlmitedLives() ? "on" : "off"; });
  container->Add("Hide UI for pictures", &Vexo::UI::UIMarketingHider::ToggleUIForMarketing);
  // Captures `this` and not the game, so a tap uses the game of the latest Show. The screen closes
  // before the listeners run, so they don't reset the progress beneath an open cheat screen.
  container->Add("Reset progress", [this] {
    Close();
    gameService->OnResetPlayerProgress().CallListeners();
  });
}

}  // namespace QIV::Metagame
