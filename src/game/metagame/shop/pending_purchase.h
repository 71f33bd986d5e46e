// Prevents buying the same item twice. The spinner disappears after some seconds, but the backend's answer
// may come much later. Until then, Begin refuses to buy the item again.
//
//   const auto purchase = PendingPurchase::Begin(item.ItemId);
//   if (!purchase) return;
//   UserService::Instance().PurchaseItem(item, purchase->WhenAnswered([] { … }),
//                                        purchase->WhenRefused());
#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "game/core/loading/i_loading_screen.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// Owned by its callbacks, which the action queue keeps until the answer has arrived.
class PendingPurchase : public Engine::Tracked, public std::enable_shared_from_this<PendingPurchase> {
 public:
  struct Options {
    float spinnerSeconds = 20;            // at most; the purchase stays pending after that
    Vexo::UIContainer* dialog = nullptr;  // the screen that sells the item
  };
  /// Shows the spinner. While a purchase of this item is pending, returns null and tells the player to wait.
  static std::shared_ptr<PendingPurchase> Begin(std::string_view itemId) { return Begin(itemId, Options{}); }
  static std::shared_ptr<PendingPurchase> Begin(std::string_view itemId, Options options);

  /// A callback for the answer: it hides the spinner, and then calls `onAnswer`.
  template <class Act>
  auto WhenAnswered(Act onAnswer) {
    return [purchase = shared_from_this(), onAnswer = std::move(onAnswer)](const auto&... answer) {
      purchase->spinner = {};
      Call(onAnswer, answer...);
    };
  }
  /// A callback for a refused purchase. It hides the spinner, and calls `notice` only if the player is still
  /// waiting. Nothing was paid, so a player who has left needs no notice.
  template <class Notice = void (*)()>
  auto WhenRefused(Notice notice = ShowFailure) {
    return [purchase = shared_from_this(), notice = std::move(notice)](const auto&... error) {
      const bool isAwaited = purchase->IsAwaited();
      purchase->spinner = {};
      if (isAwaited) Call(notice, error...);
    };
  }
  /// Closes the dialog that was passed to Begin, and the popups above it. Does nothing if the player has
  /// closed that dialog since, even if it is open again.
  void CloseDialog();
  static void ShowFailure();
  /// Asks the player to wait until the last purchase is finished.
  static void ShowWaitNotice();

 private:
  /// Whether the player still waits for the answer: the spinner is shown, the dialog is open, or both.
  bool IsAwaited() const;
  /// Calls `onAnswer` with the answer, or without it if `onAnswer` takes none.
  template <class Act, class... Answer>
  static void Call(const Act& onAnswer, const Answer&... answer) {
    if constexpr (std::is_invocable_v<const Act&, const Answer&...>)
      onAnswer(answer...);
    else
      onAnswer();
  }
  void DialogCloses(Vexo::UIContainer*) { dialog = nullptr; }

  std::string itemId;
  Vexo::SpinnerToken spinner;
  Engine::Ref<Vexo::UIContainer> dialog;
};

}  // namespace QIV
