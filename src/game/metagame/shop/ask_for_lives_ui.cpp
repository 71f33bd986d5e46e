#include "game/metagame/shop/ask_for_lives_ui.h"

#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/economy/lives_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/messages/message_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

using Backend::UserService;
ENGINE_REGISTER(AskForLivesFBImage, AskForLivesUI);

namespace {
/// Whether friends have sent lives that the player hasn't accepted yet.
bool HasLivesFromFriends() { return MessageService::Instance().HasMessageOfType(MessageType::SendLives); }

/// Shows the offline notice if there is no network. Facebook doesn't need the login to the backend.
bool RequireNetwork() {
  if (ServiceLocator::GetBackendService()->IsOnline()) return true;
  ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  return false;
}
}  // namespace

void AskForLivesFBImage::Describe(Engine::Description<AskForLivesFBImage>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&AskForLivesFBImage::image>();
}

void AskForLivesUI::Describe(Engine::Description<AskForLivesUI>& d) {
  using A = AskForLivesUI;
  d.Base<UIContainer>()
      .Fields<&A::fullLivesHolder, &A::askFriendsHolder, &A::acceptLivesHolder, &A::askFriendsButton,
              &A::askFriendsFBConnectHolder, &A::unlimitedLivesSymbol, &A::livesBannerText,
              &A::livesBannerTimer, &A::livesAmount, &A::fbImageTemplate, &A::fbImageContainer,
              &A::fbImageAmount>()
      .Operations<&A::AskFriends, &A::ConnectToFacebook, &A::AcceptLives>();
}

void AskForLivesUI::Show(IGameService&, Callback onDone, std::string_view source, bool autoAskForLives) {
  onDoneCallback = std::move(onDone);
  openedFromTaxonomy = source;
  DataCortexTrackingService::Instance().SendAskForLivesEvent(source);
  if (!initialized) {
    initialized = true;
    CreateSenderImages();
    // Calls the listener now, and whenever the number of lives changes.
    LivesService::Instance().Lives.Subscribe(this, Engine::Listen<&AskForLivesUI::ShowLivesAmount>(this));
  }
  // Without a login to the backend, RequireLogin shows the offline notice and returns false.
  if (!PurchaseFlow::RequireLogin()) return;
  ShowViewOrAskFriends(autoAskForLives);
}

/// Opens the dialog with one of its three views: the lives are full, friends have sent some, or friends can
/// be asked. With `autoAskForLives`, asks friends at once instead of showing the third view.
void AskForLivesUI::ShowViewOrAskFriends(bool autoAskForLives) {
  const bool isConnectedToFacebook = FacebookService::Instance().IsLoggedIn();
  if (LivesService::Instance().IsAtMaxLives()) {
    ShowView(*fullLivesHolder);
  } else if (HasLivesFromFriends()) {
    ShowSenders();
    ShowView(*acceptLivesHolder);
  } else if (!autoAskForLives) {
    askFriendsButton->SetActive(isConnectedToFacebook);
    askFriendsFBConnectHolder->SetActive(!isConnectedToFacebook);
    ShowView(*askFriendsHolder);
  } else if (isConnectedToFacebook) {
    AskFriends();
  } else {
    ConnectToFacebook();
  }
}

void AskForLivesUI::CreateSenderImages() {
  for (int i = 0; i < fbImageAmount; ++i)
    fbImages.push_back(Engine::Instantiate(fbImageTemplate->Object(), {.parent = fbImageContainer.Get()})
                           .Get<AskForLivesFBImage>());
}

/// Shows the pictures of the friends who have sent lives, as far as there is room.
void AskForLivesUI::ShowSenders() {
  using Payload = SendLivesMessagePayloadVO;
  const auto messages = MessageService::Instance().GetMessages(MessageType::SendLives);
  for (std::size_t i = 0; i < fbImages.size(); ++i) {
    const Payload* sender = i < messages.size() ? messages[i]->Payload<Payload>() : nullptr;
    fbImages[i]->Object().SetActive(sender);
    if (!sender) continue;
    const auto profilePicture = FacebookService::Instance().GetProfilePicture(sender->facebookId);
    fbImages[i]->SetSprite(profilePicture
                               ? profilePicture
                               : SpriteConfiguration::Instance()->GetRandomProfilePicture(sender->playfabId));
  }
}

void AskForLivesUI::ShowView(Engine::SceneObject& view) {
  for (const auto& holder : {fullLivesHolder, askFriendsHolder, acceptLivesHolder})
    holder->SetActive(holder.Get() == &view);
  DrawLives();
  Show();
}

void AskForLivesUI::Update() { DrawLives(); }

/// Shows the number of lives, and the time until the next one. While lives are unlimited, shows a symbol
/// instead of the number, and the time that is left.
void AskForLivesUI::DrawLives() {
  LivesService& lives = LivesService::Instance();
  const bool unlimited = lives.HasUnlimitedLives(), full = lives.IsAtMaxLives() && !unlimited;
  unlimitedLivesSymbol->SetActive(unlimited);
  livesAmount->Object().SetActive(!unlimited);
  livesBannerText->Object().SetActive(!unlimited);
  const std::string_view status = full ? "AskForLives/LivesFullStatus" : "AskForLives/LivesRechargeStatus";
  if (livesBannerText->Key() != status) livesBannerText->SetKey(status);
  livesBannerTimer->Object().SetActive(!full);
  if (!full) lives.DrawTimer(*livesBannerTimer);
}

void AskForLivesUI::ShowLivesAmount(int lives) { livesAmount->Set(std::to_string(lives)); }

/// Lets the player choose friends on Facebook, who are then asked for lives.
void AskForLivesUI::AskFriends() {
  if (!RequireNetwork()) return;
  // Since the dialog opened, the lives may have become full, or friends may have sent some.
  if (LivesService::Instance().IsAtMaxLives() || HasLivesFromFriends())
    return ShowViewOrAskFriends(/*autoAskForLives=*/false);
  DataCortexTrackingService::Instance().SendAskForLivesEvent(openedFromTaxonomy, "share_button");
  const std::string& text = Loc::ScriptLocalization::AskForLives::AskButton();
  const auto onFriendsAsked = [self = Engine::Ref<AskForLivesUI>(this)](const Platform::SocialResult&) {
    if (!self) return;
    self->CloseAndReport(/*livesGranted=*/false);
    namespace Terms = Loc::ScriptLocalization::OutOfLives;
    ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(Terms::FacebookAskedFriendsHeadline(),
                                                                     Terms::FacebookAskedFriendsMessage());
  };
  const auto onError = [](const std::string&) {
    ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(
        Loc::ScriptLocalization::Error::Text(), Loc::ScriptLocalization::Facebook::Error());
  };
  FacebookService::Instance().AppRequest(
      {.message = text,
       .title = text,
       .data = FacebookService::AppRequestData(LivesService::FB_APP_REQUEST_TYPE)},
      {.onDone = onFriendsAsked, .onError = onError});
}

void AskForLivesUI::ConnectToFacebook() {
  constexpr float secondsToConnect = 60;
  if (!RequireNetwork() || FacebookService::Instance().IsLoggedIn()) return;
  if (InitializedOrOpen()) Close();
  UserService::Instance().LoginToFacebook(/*onDone=*/{}, /*afterLinking=*/{},
                                          Vexo::LoadingScreen::HoldSpinner(secondsToConnect));
}

void AskForLivesUI::AcceptLives() {
  if (!PurchaseFlow::RequireLogin()) return;
  // By now the lives may be full, or another device may have accepted the friends' lives.
  if (LivesService::Instance().IsAtMaxLives() || !HasLivesFromFriends())
    return ShowViewOrAskFriends(/*autoAskForLives=*/false);
  DataCortexTrackingService::Instance().SendAskForLivesEvent(openedFromTaxonomy, "accept_button");
  LivesService::Instance().AcceptAndSendLivesBack([self = Engine::Ref<AskForLivesUI>(this)] {
    if (self) self->CloseAndReport(/*livesGranted=*/true);
  });
}

/// Closes the dialog, and tells the caller of Show whether the player has got lives.
void AskForLivesUI::CloseAndReport(bool livesGranted) {
  CloseWithPopupsAbove(this);
  const Callback callback = std::exchange(onDoneCallback, {});
  if (callback) callback(livesGranted);
}

}  // namespace QIV
