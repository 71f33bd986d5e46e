// Shown when the player connects a Facebook account that already has saved progress. Asks which progress to
// keep.
#pragma once
#include <functional>

#include "engine/ui/text.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// Closes without an answer when the game returns from the background.
class FacebookConflictUI : public UI::UIContainer {
 public:
  static void Describe(Engine::Description<FacebookConflictUI>& d);
  using UIContainer::Show;
  void Show(std::function<void()> restore, std::function<void()> cancel);
  /// Called by both buttons. To restore the account's progress, the player must confirm in a second dialog.
  void OnButtonClicked(bool restore);

  void BackButtonPressed() override {}
  void Close() override;

 private:
  void CloseAndCall(std::function<void()> callback);
  void OnApplicationPause(bool paused);

  Engine::Ref<Engine::Text> body;
  std::function<void()> restoreCallback, cancelCallback;
  Engine::Ref<UIContainer> confirmation;
};

}  // namespace QIV
