// The popup for a player without lives, who can wait for a life, watch an ad, ask friends, or buy a refill.
#pragma once
#include <functional>

#include "engine/ui/text.h"
#include "game/metagame/shop/out_of_lives_user_action.h"
#include "game/player/records/ad_user_data.h"
#include "game/ui/ui_container.h"

namespace QIV {

class OutOfLivesUI : public UI::UIContainer {
 public:
  using Callback = std::function<void(OutOfLivesUserActionEnum)>;
  static void Describe(Engine::Description<OutOfLivesUI>& d);

  using UIContainer::Show;
  /// The callback may be empty. It is called once at most, when the dialog begins to close.
  void Show(Callback onDone);

  // ---- from the controls
  void WatchAd();
  void BuyLives();
  void AskForLives();

  void ShowPopupFromQueue() override { Show(onDoneCallback); }
  void Close() override;
  void Update() override;

 protected:
  void Closed() override;

 private:
  using AdId = QIV::AdId;
  void ShowAdOrFriendsButton(bool withAd);
  void LabelAskFriendsButton();
  void CloseOnceThereAreLives();
  void OnAdFailed();
  void OnAdFinished(AdId adId);
  void OnAdClosed(AdId adId);
  void StopListeningToAds();
  void CloseAndReport(OutOfLivesUserActionEnum action);
  std::string_view ViewName() const { return isAdAvailable ? "ad_button_view" : "ask_friend_view"; }

  Engine::Ref<Engine::SceneObject> askFriendsButton, watchAdButton;
  Engine::Ref<Engine::Text> askFriendsButtonText, nextLive, description, refillPrice, livesAmount;

  Callback onDoneCallback;
  bool isAdAvailable = false;  // when the dialog opened
  bool adIsPlaying = false, adWasFinished = false;
  OutOfLivesUserActionEnum outOfLivesUserAction = OutOfLivesUserActionEnum::None;
};

}  // namespace QIV
