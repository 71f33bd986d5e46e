// The base class of a collection event's popups, except its main screen.
#pragma once
#include <functional>

#include "game/events/collection/themed_graphic.h"
#include "game/ui/ui_container.h"

namespace QIV::Metagame {

/// A popup in the look of the running event. While it is open, the island's gestures and camera are paused.
class CollectionEventPopup : public QIV::UI::UIContainer, public IReskinnable {
 public:
  using Callback = std::function<void(CollectionEventPopup&)>;
  static void Describe(Engine::Description<CollectionEventPopup>& d);

  /// Calls the button's callback, which must close the popup. If there is no callback, closes the popup.
  virtual void PlayButtonClicked() { CallOrClose(playCallback); }
  virtual void CloseButtonClicked() { CallOrClose(closeCallback); }
  void Close() override;

 protected:
  void ShowWith(Callback play, Callback close);
  void Closed() override;

  Callback playCallback, closeCallback;

 private:
  void CallOrClose(Callback callback);
};

/// The Facebook button of the main screen and of the participants list.
namespace CollectionEventInvitations {
/// Returns the term of the button's label.
std::string_view ButtonKey();
/// If the player is connected to Facebook, invites friends. Otherwise, connects the player.
/// `beforeConnecting` may be empty.
void ButtonClicked(const std::function<void()>& beforeConnecting);
}  // namespace CollectionEventInvitations

}  // namespace QIV::Metagame
