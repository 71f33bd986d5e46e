// Implements IAccountScreens and IPictureSource, through which lower layers get screens and pictures.
#pragma once
#include "game/core/i_game_service.h"
#include "game/player/social/i_account_screens.h"
#include "game/ui/sprite_configuration.h"

namespace QIV {

/// Opens the screens needed for linking an account.
class AccountScreens : public Engine::Tracked, public Backend::IAccountScreens {
 public:
  void Initialize(IGameService& gameService);
  void ShowConflict(std::function<void()> restore, std::function<void()> cancel) override;
  bool IsStartScreenShowing() const override;
  void LoadActiveIsland() override;

 private:
  Engine::Ref<IGameService> game;
};

/// Provides the players' profile pictures, and the icons of the collection event.
class PictureSource : public Engine::Tracked, public IPictureSource {
 public:
  Engine::Asset<Engine::Sprite> CollectionItemSprite() override;
  Engine::Asset<Engine::Sprite> CollectionItemTexture() override;
  Engine::Asset<Engine::Sprite> ProfilePicture(std::string_view facebookId) override;
  std::string OwnPlayFabId() override;
  std::string OwnFacebookId() override;
};

}  // namespace QIV
