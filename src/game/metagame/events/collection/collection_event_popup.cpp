/*
 * Gives the event's popups a common way to open, answer their two buttons and close, and handles
 * the Facebook button. ShowWith stores the callbacks, applies the theme and pauses the island's
 * input before it opens the popup. Closing lifts the pause and drops the callbacks, so they last
 * for one opening only.
 */
#include "game/metagame/events/collection/collection_event_popup.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/events/collection/collection_event_service.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

namespace {
void ShowInvitationError(const std::string& /*details*/) {
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(
      Loc::ScriptLocalization::Error::Text(), Loc::ScriptLocalization::Facebook::Error());
}
}  // namespace

void CollectionEventPopup::Describe(Engine::Description<CollectionEventPopup>& d) {
  d.Base<UIContainer>()
      .Operations<&CollectionEventPopup::PlayButtonClicked, &CollectionEventPopup::CloseButtonClicked>();
}

void CollectionEventPopup::ShowWith(Callback play, Callback close) {
  // Closed empties the callbacks and lifts the pause, so an earlier closing must be finished
  // before the new ones are set up.
  FinishClosingNow();
  playCallback = std::move(play);
  closeCallback = std::move(close);
  // Virtual, so this runs the derived popup's own Reskin, and does so before the popup appears.
  Reskin(CollectionEventService::Instance().GetThemeId());
  ServiceLocator::GetInputService()->Pause(this, {.cameraMovement = true, .gestures = true});
  Show();
}

// Takes the callback by value: closing the popup from inside it can empty the members, which would
// otherwise destroy the function while it runs.
void CollectionEventPopup::CallOrClose(Callback callback) {
  if (!InitializedOrOpen()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  if (callback)
    callback(*this);
  else
    Close();
}

void CollectionEventPopup::Close() {
  ServiceLocator::GetInputService()->UnPause(this);
  UIContainer::Close();
}

void CollectionEventPopup::Closed() {
  ServiceLocator::GetInputService()->UnPause(this);  // also here, as InstantClose doesn't call Close
  playCallback = closeCallback = {};
  UIContainer::Closed();
}

std::string_view CollectionEventInvitations::ButtonKey() {
  return FacebookService::Instance().IsLoggedIn() ? "Facebook/Invite" : "Facebook/Connect";
}

void CollectionEventInvitations::ButtonClicked(const std::function<void()>& beforeConnecting) {
  constexpr float secondsToConnect = 60;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  if (!PurchaseFlow::RequireLogin()) return;
  CollectionEventService& event = CollectionEventService::Instance();
  // Read once, so that the tracked action and the branch below agree.
  const bool connected = FacebookService::Instance().IsLoggedIn();
  DataCortexTrackingService::Instance().SendCollectionEventEvent(event.Id(), "invite",
                                                                 connected ? "invite" : "fb_connect");
  if (connected) return event.InviteFriends(/*onError=*/ShowInvitationError);
  // Lets the caller close its own popup before the login starts. CloseAllPopups runs only later,
  // from the afterLinking callback.
  if (beforeConnecting) beforeConnecting();
  Backend::UserService::Instance().LoginToFacebook(
      /*onDone=*/{}, /*afterLinking=*/[] { ServiceLocator::GetUIService()->CloseAllPopups(); },
      Vexo::LoadingScreen::HoldSpinner(secondsToConnect));
}

}  // namespace QIV::Metagame
