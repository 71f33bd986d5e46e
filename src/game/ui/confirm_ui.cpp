/*
 * Fills in and runs a reusable dialog with a headline, a text, one or two buttons and, on request,
 * a countdown or a picture. The Show overloads prepare their arguments; ShowConfirmUI writes them
 * into the controls, stores the two callbacks and opens the screen. A button press then runs the
 * stored callback, or closes the dialog if there is none. Closed wipes callbacks, timer and
 * picture, so an overload that sets up a timer or picture must finish a pending close before it
 * does so.
 */
#include "game/ui/confirm_ui.h"

#include <cmath>

#include "engine/app/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/time/time.h"
#include "game/ui/sprite_configuration.h"
#include "game/util/script_localization.h"

namespace Terms = Loc::ScriptLocalization;

namespace QIV {

void OfflineNoticeUI::Describe(Engine::Description<OfflineNoticeUI>& d) { d.Base<ConfirmUI>(); }

void ConfirmUIPool::Describe(Engine::Description<ConfirmUIPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(ConfirmUI, ConfirmUI2Buttons, OfflineNoticeUI, ConfirmUIPool);

void ConfirmUI::Describe(Engine::Description<ConfirmUI>& d) {
  d.Base<UIContainer>()
      .Fields<&ConfirmUI::headlineText, &ConfirmUI::headlineHolder, &ConfirmUI::text, &ConfirmUI::textHolder,
              &ConfirmUI::timer, &ConfirmUI::timerHolder, &ConfirmUI::confirmButton,
              &ConfirmUI::confirmButtonText, &ConfirmUI::cancelButton, &ConfirmUI::centralImageToShow>();
}

EventList<SoftNotificationOptIn>& ConfirmUI::OnSoftNotificationOptIn() {
  // A type of its own keeps this list apart from other state that has the same list type.
  struct Answers {
    EventList<SoftNotificationOptIn> list;
  };
  return Engine::State::Get<Answers>().list;
}

void ConfirmUI::Created() {
  UIContainer::Created();
  confirmButton->OnClick.Add(Engine::Listen<&ConfirmUI::OnConfirm>(this));
  cancelButton->OnClick.Add(Engine::Listen<&ConfirmUI::OnCancel>(this));
}

void ConfirmUI::Show(std::string_view headLine, std::string_view body, Callback onConfirm, Callback onCancel,
                     bool confirmOnly) {
  ShowConfirmUI(headLine, body, /*stringBuilder=*/nullptr, std::move(onConfirm), std::move(onCancel),
                confirmOnly);
}

void ConfirmUI::Show(std::string_view headLine, float seconds, const StringBuilder& body, Callback onConfirm,
                     Callback onCancel, bool confirmOnly) {
  FinishClosingNow();  // first, as this resets the timer
  showTimer = true;
  timerHolder->SetActive(true);
  // The countdown starts from a whole number: 5.8 becomes 5, and a first Update after 0.02 seconds
  // leaves 4.98 and shows 4.
  time = std::trunc(seconds);
  oldDisplayedTimerNumber = -1;  // none yet
  ShowConfirmUI(headLine, /*text=*/{}, &body, std::move(onConfirm), std::move(onCancel), confirmOnly);
}

void ConfirmUI::Show(std::string_view headLine, const StringBuilder& body, Callback onConfirm,
                     Callback onCancel, bool confirmOnly, std::string_view okButtonText) {
  ShowConfirmUI(headLine, /*text=*/{}, &body, std::move(onConfirm), std::move(onCancel), confirmOnly,
                okButtonText);
}

void ConfirmUI::Show(std::string_view headLine, std::string_view body, std::string_view buttonText,
                     Callback onConfirm, Callback onCancel, bool confirmOnly) {
  ShowConfirmUI(headLine, body, /*stringBuilder=*/nullptr, std::move(onConfirm), std::move(onCancel),
                confirmOnly, buttonText);
}

void ConfirmUI::Show(std::string_view headLine, const Engine::Asset<Engine::Sprite>& image,
                     std::string_view body, Callback onConfirm, Callback onCancel, bool confirmOnly) {
  FinishClosingNow();  // first, as this removes the image
  ShowImage(image);
  ShowConfirmUI(headLine, body, /*stringBuilder=*/nullptr, std::move(onConfirm), std::move(onCancel),
                confirmOnly);
}

void ConfirmUI::ShowItemLimitReached(ItemType item, Callback onConfirm, Callback onCancel, bool confirmOnly) {
  FinishClosingNow();  // first, as this removes the image
  itemLimitStringBuilder.OverwriteWithFormat(Terms::Reward::LimitReachedMessage(),
                                             std::string_view(ItemTypeStringExtension::ToTranslation(item)));
  // Without a configuration the dialog still opens, but without a picture.
  if (const auto pictures = SpriteConfiguration::Instance()) ShowImage(pictures->GetItemSprite(item));
  ShowConfirmUI(Terms::Reward::LimitReachedHeadline(), /*text=*/{}, &itemLimitStringBuilder,
                std::move(onConfirm), std::move(onCancel), confirmOnly);
}

void ConfirmUI::ShowCloseApplicationDialog() {
  // With a confirm callback and `confirmOnly` left false, the second button appears as well. It
  // has no callback, so it just closes the dialog.
  Show(Terms::Misc::QuitDialogHeadline(), Terms::Misc::QuitDialogMessage(),
       [](ConfirmUI&) { Engine::App::Quit(); });
}

void ConfirmUI::ShowRegisterNotificationDialog(OptInCallback callback) {
  ShowNotificationPrompt(Terms::Notifications::AskForNotification(),
                         Terms::Notifications::AskForNotificationText(), std::move(callback));
}

void ConfirmUI::ShowGenericRegisterForPushNotifDialog(OptInCallback callback) {
  ShowNotificationPrompt(Terms::Notifications::PermissionDialogTitle(),
                         Terms::Notifications::PermissionDialogText(), std::move(callback));
}

void ConfirmUI::ShowNotificationPrompt(std::string_view headLine, std::string_view body,
                                       OptInCallback callback) {
  // Both buttons get a copy of this function, so a yes and a no take the same path: first the
  // listeners, then the caller's callback, which may be empty, then the close.
  const auto answer = [callback = std::move(callback)](ConfirmUI& dialog, bool accepted) {
    const auto choice = accepted ? SoftNotificationOptIn::softOptIn : SoftNotificationOptIn::softOptOut;
    OnSoftNotificationOptIn().CallListeners(choice);
    if (callback) callback(accepted, choice);
    dialog.Close();
  };
  Show(
      headLine, body, [answer](ConfirmUI& dialog) { answer(dialog, /*accepted=*/true); },
      [answer](ConfirmUI& dialog) { answer(dialog, /*accepted=*/false); });
}

// The text comes either as `body` or as `stringBuilder`. With neither, the dialog has no text.
void ConfirmUI::ShowConfirmUI(std::string_view headLine, std::optional<std::string_view> body,
                              const StringBuilder* stringBuilder, Callback onConfirm, Callback onCancel,
                              bool confirmOnly, std::optional<std::string_view> okButtonText) {
  // Must come before the callbacks are stored, since a close that finishes later would clear them.
  // If an overload has already made this call, no close is pending here, and its timer or picture
  // survives.
  FinishClosingNow();
  // `showTimer` is true here only if the timed overload has set it. Otherwise a countdown from an
  // earlier use is hidden.
  if (!showTimer && timerHolder) timerHolder->SetActive(false);
  if (headlineHolder) {
    headlineHolder->SetActive(!headLine.empty());
    if (!headLine.empty()) headlineText->Set(headLine);
  }
  if (textHolder && text) {
    // The builder wins if both are given.
    if (stringBuilder)
      stringBuilder->Draw(*text);
    else if (body)
      text->Set(*body);
    // An empty headline hides its holder, but an empty body that was passed still counts as text
    // and keeps the holder visible.
    textHolder->SetActive(stringBuilder || body);
  }
  // The label is written each time, because the dialog may still carry one from an earlier use.
  if (confirmButtonText) {
    if (okButtonText)
      confirmButtonText->Set(*okButtonText);
    else
      confirmButtonText->SetKey("Misc/Ok");
  }
  // A cancel callback brings up the second button even with `confirmOnly`. `onConfirm` alone shows
  // it too, but `onConfirm` with `confirmOnly`, or no callback at all, hides it. This must be
  // worked out before the moves below take the callbacks out of the arguments.
  cancelButton->Object().SetActive(onCancel || (onConfirm && !confirmOnly));
  confirm = std::move(onConfirm);
  cancel = std::move(onCancel);
  Show();
}

void ConfirmUI::OnConfirm() {
  // Close is virtual: an offline notice is shown without callbacks, so this press reaches
  // OfflineNoticeUI::Close and through it `onClosed`.
  if (!confirm) return Close();
  const Callback callback = confirm;  // a copy, since closing clears `confirm`
  callback(*this);
  PlayButtonSound();
}

void ConfirmUI::OnCancel() {
  if (!cancel) return Close();
  const Callback callback = cancel;  // a copy, since closing clears `cancel`
  callback(*this);
}

void ConfirmUI::Close() {
  PlayButtonSound();
  UIContainer::Close();
}

void ConfirmUI::Closed() {
  // The reset comes first, so the base class already finds a dialog without callbacks or timer.
  Clear();
  UIContainer::Closed();
}

// Undoes what one use leaves behind, as the same object may be shown again. A time of 0 also stops
// the counting in Update.
void ConfirmUI::Clear() {
  confirm = cancel = {};
  cancelButton->Object().SetActive(true);
  showTimer = false;
  time = 0;
  if (centralImageToShow) ShowImage(nullptr);
}

// An empty asset, such as Clear passes, hides the picture's object.
void ConfirmUI::ShowImage(const Engine::Asset<Engine::Sprite>& image) {
  centralImageToShow->SetSprite(image);
  centralImageToShow->Object().SetActive(bool(image));
}

// Counts down, if the dialog has a timer.
void ConfirmUI::Update() {
  if (time <= 0) return;
  time -= Vexo::Time::GamePlay::DeltaTime();
  // Rounding down makes 4.98 show as 4, and 0 stands through the last second. The final step may
  // go below zero, say to -0.01, which rounds down to -1; the limit keeps 0 on display and
  // prevents one more sound.
  const int secondsLeft = std::max(static_cast<int>(std::floor(time)), 0);
  // Plays a sound each second, but not for the first number: the old number is still -1 then.
  if (secondsLeft < oldDisplayedTimerNumber)
    Audio::PlaySound(Audio::AudioActionNames::PlayDesperateBuyCounterSound);
  timeStringBuilder.Overwrite(secondsLeft).Draw(*timer);
  oldDisplayedTimerNumber = secondsLeft;
}

void ConfirmUI2Buttons::Describe(Engine::Description<ConfirmUI2Buttons>& d) {
  d.Base<ConfirmUI>().Fields<&ConfirmUI2Buttons::cancelButtonText>();
}

// The labels come before the body here, while ConfirmUI::Show takes the body first. Without either
// callback the cancel button is hidden, even though its label is set.
void ConfirmUI2Buttons::Show(std::string_view headLine, std::string_view confirmLabel,
                             std::string_view cancelLabel, std::string_view body, Callback onConfirm,
                             Callback onCancel) {
  if (cancelButtonText) cancelButtonText->Set(cancelLabel);
  ConfirmUI::Show(headLine, body, confirmLabel, std::move(onConfirm), std::move(onCancel),
                  /*confirmOnly=*/false);
}

void OfflineNoticeUI::ShowOfflineNotice(std::function<void()> callback) {
  onClosed = std::move(callback);
  Show(Terms::Error::OfflineMessageTitle(), Terms::Error::OfflineMessageText());
}

void OfflineNoticeUI::Close() {
  ConfirmUI::Close();
  // Follows the call of Close and doesn't wait for Closed. The member is emptied before the
  // callback runs, so a callback that shows the notice again can store a new one without losing
  // it.
  const auto callback = std::exchange(onClosed, {});
  if (callback) callback();
}

void OfflineNoticeUI::ShowGoogleOfflineNotice() {
  onClosed = {};  // may still hold the callback of an earlier notice
  Show(Terms::Error::OfflineMessageTitle(), Terms::Error::GoogleOfflineMessageText());
}

}  // namespace QIV

ENGINE_REGISTER(UpdateAppUI);

// Overrides the plain Show that ShowConfirmUI calls last, so `graphicRaycaster` is enabled
// whichever overload opens the dialog.
void UpdateAppUI::Show() {
  ConfirmUI::Show();
  graphicRaycaster->SetEnabled(true);
}
