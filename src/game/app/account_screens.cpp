/*
 * Passes requests about accounts and pictures on to the services that can answer them.
 * AccountScreens needs Initialize first, as ShowConflict and LoadActiveIsland work through the
 * game service stored there. PictureSource keeps no state and asks the services at each call.
 */
#include "game/app/account_screens.h"

#include "game/app/start_screen_ui.h"
#include "game/core/service_locator.h"
#include "game/events/collection/themed_graphic.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/player/islands/island_data.h"
#include "game/player/social/social_account.h"
#include "game/player/user_service/user_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/ui_service.h"

namespace QIV {

void AccountScreens::Initialize(IGameService& gameService) {
  // Set before the registration below, so that SocialAccount never gets screens that lack their
  // game.
  game = &gameService;
  Backend::SocialAccount::Instance().SetScreens(this);
}

// Decides nothing itself: both callbacks move into the dialog.
void AccountScreens::ShowConflict(std::function<void()> restore, std::function<void()> cancel) {
  game->UI()->GetUIContainer<FacebookConflictUI>().Show(std::move(restore), std::move(cancel));
}

bool AccountScreens::IsStartScreenShowing() const { return UI::StartScreenUI::InStartScreen(); }

/// Called when the account has changed. Reloads even the island in view, as the new account has built other
/// things there.
void AccountScreens::LoadActiveIsland() {
  // Drops what belongs to the old account: waiting and open dialogs, and an ad's reward.
  ServiceLocator::GetMetagameService()->ForgetWaitingPopups();
  // The waiting popups are already forgotten, so none of them is left to follow those closed here.
  game->UI()->CloseAllPopups();
  game->UI()->GetUIContainer<Gameplay::UI::PreGameUI>().ForgetAdReward();
  const Metagame::IslandData* island = Backend::UserService::Instance().GetActiveIsland();
  // An account without an active island goes to island 0.
  game->Metagame()->TravelTo(island ? island->Index() : 0);
  // Outside the metagame, for example during a level, travelling isn't enough, and the metagame
  // must start too. No level has been won at this point.
  if (!game->IsMetagameActive()) game->StartMetagame(/*levelWon=*/false);
}

// Returns an empty asset while no theme is active, so callers must cope with having no icon.
Engine::Asset<Engine::Sprite> PictureSource::CollectionItemSprite() {
  const auto theme = Metagame::ThemedGraphic::ActiveTheme();
  return theme ? theme->General().MetagameButtonIcon : nullptr;
}

Engine::Asset<Engine::Sprite> PictureSource::CollectionItemTexture() {
  const auto theme = Metagame::ThemedGraphic::ActiveTheme();
  return theme ? theme->General().CollectibleTexture : nullptr;
}

Engine::Asset<Engine::Sprite> PictureSource::ProfilePicture(std::string_view facebookId) {
  return FacebookService::Instance().GetProfilePicture(facebookId);
}

// Both ids are read at each call, so they follow a change of account.
std::string PictureSource::OwnPlayFabId() { return Backend::UserService::Instance().PlayFabUserId(); }
std::string PictureSource::OwnFacebookId() { return Backend::UserService::Instance().PlayFabFacebookId; }

}  // namespace QIV
