// Keeps a thing from being bought twice: the spinner gives up after some seconds, the action queue never
// does.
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

/// Pending until its answer has come. The callbacks hold it, and the queue lets go of them then.
class PendingPurchase : public Engine::Tracked, public std::enable_shared_from_this<PendingPurchase> {
 public:
  struct Options {
    float spinnerSeconds = 20;            // at most; the purchase stays pending after them
    Vexo::UIContainer* dialog = nullptr;  // from which it is bought
  };
  /// Shows the spinner. None while one of this item is pending; the player is then told to wait.
  static std::shared_ptr<PendingPurchase> Begin(std::string_view itemId) { return Begin(itemId, Options{}); }
  static std::shared_ptr<PendingPurchase> Begin(std::string_view itemId, Options options);

  /// A callback for the answer: it hides the spinner, and then calls `act`.
  template <class Act>
  auto WhenAnswered(Act act) {
    return [purchase = shared_from_this(), act = std::move(act)](const auto&... answer) {
      purchase->wait = {};
      Call(act, answer...);
    };
  }
  /// The same for a refusal that has nothing to undo: nothing was paid, so a player who has long gone on
  /// hears nothing of it.
  template <class Notice = void (*)()>
  auto WhenRefused(Notice notice = ShowFailure) {
    return [purchase = shared_from_this(), notice = std::move(notice)](const auto&... error) {
      const bool isAwaited = purchase->IsAwaited();
      purchase->wait = {};
      if (isAwaited) Call(notice, error...);
    };
  }
  /// With the popups above it. One that the player has closed meanwhile stays as it is: it may sell something
  /// else by now.
  void CloseDialog();
  static void ShowFailure();
  /// "Please wait until your last purchase is finished"
  static void ShowWaitNotice();

 private:
  /// The spinner turns, or the dialog is still open.
  bool IsAwaited() const;
  /// Without the answer, if it takes none.
  template <class Act, class... Answer>
  static void Call(const Act& act, const Answer&... answer) {
    if constexpr (std::is_invocable_v<const Act&, const Answer&...>)
      act(answer...);
    else
      act();
  }
  void DialogCloses(Vexo::UIContainer*) { dialog = nullptr; }

  std::string itemId;
  Vexo::SpinnerToken wait;
  Engine::Ref<Vexo::UIContainer> dialog;
};

}  // namespace QIV
