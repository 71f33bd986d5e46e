// Shows the player's lives, accepts those that friends have sent, and asks friends for more.
#pragma once
#include <functional>

#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// The picture of a friend who has sent a life.
class AskForLivesFBImage : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<AskForLivesFBImage>& d);
  const Engine::Asset<Engine::Sprite>& Sprite() const { return image->Sprite(); }
  void SetSprite(Engine::Asset<Engine::Sprite> sprite) { image->SetSprite(std::move(sprite)); }

 private:
  Engine::Ref<Engine::Image> image;
};

class AskForLivesUI : public UI::UIContainer {
 public:
  using Callback = std::function<void(bool livesGranted)>;
  static void Describe(Engine::Description<AskForLivesUI>& d);

  using UIContainer::Show;
  /// With `autoAskForLives`, asks friends or connects to Facebook without opening the dialog. But if the
  /// lives are full, or friends have already sent some, the dialog opens. `source` is for analytics.
  void Show(IGameService& game, Callback onDone, std::string_view source, bool autoAskForLives);

  // ---- from the controls
  void AskFriends();
  void ConnectToFacebook();
  void AcceptLives();

  void Update() override;

 private:
  void CreateSenderImages();
  void ShowSenders();
  void ShowViewOrAskFriends(bool autoAskForLives);
  void ShowView(Engine::SceneObject& view);
  void DrawLives();
  void ShowLivesAmount(int lives);
  void CloseAndReport(bool livesGranted);

  Engine::Ref<Engine::SceneObject> fullLivesHolder, askFriendsHolder, acceptLivesHolder;
  Engine::Ref<Engine::SceneObject> askFriendsButton, askFriendsFBConnectHolder, unlimitedLivesSymbol;
  Engine::Ref<Engine::Text> livesBannerText, livesBannerTimer, livesAmount;
  Engine::Ref<AskForLivesFBImage> fbImageTemplate;
  Engine::Ref<Engine::SceneObject> fbImageContainer;
  int fbImageAmount = 5;

  Callback onDoneCallback;
  std::string openedFromTaxonomy;
  std::vector<Engine::Ref<AskForLivesFBImage>> fbImages;
  bool initialized = false;
};

}  // namespace QIV
