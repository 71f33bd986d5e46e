// What the popups around a collection event's main screen share.
#pragma once
#include <functional>

#include "game/events/collection/themed_graphic.h"
#include "game/ui/ui_container.h"

namespace QIV::Metagame {

/// Holds the island's gestures and camera from its opening until it closes. Its theme is always that of the
/// running event.
class CollectionEventPopup : public QIV::UI::UIContainer, public IReskinnable {
 public:
  using Callback = std::function<void(CollectionEventPopup&)>;
  static void Describe(Engine::Description<CollectionEventPopup>& d);

  /// Without a callback a button closes the popup; a callback closes it itself.
  virtual void PlayButtonClicked() { Answer(playCallback); }
  virtual void CloseButtonClicked() { Answer(closeCallback); }
  void Close() override;

 protected:
  void ShowWith(Callback play, Callback close);
  void Closed() override;

  Callback playCallback, closeCallback;

 private:
  void Answer(Callback callback);
};

/// The Facebook button of the main screen and of the participants list.
namespace CollectionEventInvitations {
/// The term of its label.
std::string_view ButtonKey();
/// Invites friends, or else connects; `beforeConnecting` may be empty.
void ButtonClicked(const std::function<void()>& beforeConnecting);
}  // namespace CollectionEventInvitations

}  // namespace QIV::Metagame
