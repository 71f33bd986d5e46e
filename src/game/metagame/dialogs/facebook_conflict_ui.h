// Asks which game to keep when the account that the player connects already has one.
#pragma once
#include <functional>

#include "engine/ui/text.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// A button closes the dialog and then runs its callback. The dialog also closes, without a callback, when
/// the game returns from the background.
class FacebookConflictUI : public UI::UIContainer {
 public:
  static void Describe(Engine::Description<FacebookConflictUI>& d);
  using UIContainer::Show;
  void Show(std::function<void()> restore, std::function<void()> cancel);
  /// Called by both buttons. `restore` chooses the account's game, after asking once more.
  void OnButtonClicked(bool restore);

  void BackButtonPressed() override {}
  void Close() override;

 private:
  void Answer(std::function<void()> callback);
  void OnApplicationPause(bool paused);

  Engine::Ref<Engine::Text> body;
  std::function<void()> restoreCallback, cancelCallback;
  Engine::Ref<UIContainer> confirmation;
};

}  // namespace QIV
