// The dialog that tells the player something, or asks for a yes or no.
//
//   auto& dialog = ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>();
//   dialog.Show("Sell the tree?", "It was a gift.", [this](ConfirmUI& d) { Sell(); d.Close(); });
//
// Without callbacks, the dialog has one button, which closes it. A callback must close the dialog itself. The
// back key closes the dialog without a callback.
#pragma once
#include <functional>
#include <optional>

#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/ids/item_type.h"
#include "game/core/ids/soft_notification_opt_in.h"
#include "game/core/pools/pool.h"
#include "game/ui/ui_container.h"
#include "game/util/string_builder.h"

namespace QIV {

class ConfirmUI : public UI::UIContainer {
 public:
  using Callback = std::function<void(ConfirmUI&)>;
  using OptInCallback = std::function<void(bool accepted, SoftNotificationOptIn choice)>;
  using StringBuilder = Vexo::GCFree::Strings::StringBuilder;
  static void Describe(Engine::Description<ConfirmUI>& d);

  using UIContainer::Show;
  /// `confirmOnly` omits the second button, unless `cancel` is set.
  void Show(std::string_view headLine, std::string_view text, Callback confirm = {}, Callback cancel = {},
            bool confirmOnly = false);
  /// Shows `time` as a countdown in whole seconds. Nothing happens at its end.
  void Show(std::string_view headLine, float time, const StringBuilder& text, Callback confirm,
            Callback cancel, bool confirmOnly);
  void Show(std::string_view headLine, const StringBuilder& text, Callback confirm, Callback cancel,
            bool confirmOnly, std::string_view okButtonText);
  void Show(std::string_view headLine, std::string_view text, std::string_view buttonText, Callback confirm,
            Callback cancel, bool confirmOnly);
  void Show(std::string_view headLine, const Engine::Asset<Engine::Sprite>& image, std::string_view text,
            Callback confirm, Callback cancel, bool confirmOnly);
  void ShowItemLimitReached(ItemType item, Callback confirm, Callback cancel, bool confirmOnly);
  void ShowCloseApplicationDialog();
  /// Asks whether the game may send notifications.
  void ShowRegisterNotificationDialog(OptInCallback onUserActionCallback);
  void ShowGenericRegisterForPushNotifDialog(OptInCallback onUserActionCallback);
  /// Called with each answer to the two notification dialogs, before the caller's callback. The UserService
  /// stores the answer, and registers the device after a yes.
  static EventList<SoftNotificationOptIn>& OnSoftNotificationOptIn();

  /// All the Show functions above call this in the end.
  void ShowConfirmUI(std::string_view headLine, std::optional<std::string_view> text,
                     const StringBuilder* stringBuilder, Callback confirm, Callback cancel, bool confirmOnly,
                     std::optional<std::string_view> okButtonText = {});

  void Close() override;
  void Created() override;
  void Update() override;

 protected:
  void Closed() override;

 private:
  void ShowNotificationPrompt(std::string_view headLine, std::string_view text, OptInCallback callback);
  void ShowImage(const Engine::Asset<Engine::Sprite>& image);
  void Clear();
  void OnConfirm();
  void OnCancel();

  Engine::Ref<Engine::Text> headlineText, text, timer, confirmButtonText;
  Engine::Ref<Engine::SceneObject> headlineHolder, textHolder, timerHolder;
  Engine::Ref<Engine::Button> confirmButton, cancelButton;
  Engine::Ref<Engine::Image> centralImageToShow;
  StringBuilder timeStringBuilder{2}, itemLimitStringBuilder{100};
  Callback confirm, cancel;
  int oldDisplayedTimerNumber = -1;
  float time = 0;
  bool showTimer = false;
};

/// Lets the caller name both buttons.
class ConfirmUI2Buttons : public ConfirmUI {
 public:
  static void Describe(Engine::Description<ConfirmUI2Buttons>& d);
  using ConfirmUI::Show;
  void Show(std::string_view headLine, std::string_view confirmButtonText, std::string_view cancelButtonText,
            std::string_view text, Callback confirm, Callback cancel);

 private:
  Engine::Ref<Engine::Text> cancelButtonText;
};

class OfflineNoticeUI : public ConfirmUI {
 public:
  static void Describe(Engine::Description<OfflineNoticeUI>& d);
  /// `onClosed` is called when the player closes it, also with the back key.
  void ShowOfflineNotice(std::function<void()> onClosed = {});
  void ShowGoogleOfflineNotice();
  void Close() override;

 private:
  std::function<void()> onClosed;
};

class ConfirmUIPool : public Vexo::PoolSystem::ScenePool<ConfirmUI> {
 public:
  static void Describe(Engine::Description<ConfirmUIPool>& d);
};

}  // namespace QIV

/// Blocks an outdated game until the player updates it.
class UpdateAppUI : public QIV::ConfirmUI {
 public:
  static void Describe(Engine::Description<UpdateAppUI>& d) { d.Base<ConfirmUI>(); }
  using ConfirmUI::Show;
  void Show() override;
  void BackButtonPressed() override {}
};
