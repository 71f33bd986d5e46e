// The account that the player connects has a game of its own: which of the two does he keep?
#pragma once
#include <functional>

#include "engine/ui/text.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// Closes before it calls back. It closes without an answer when the game comes back from the background.
class FacebookConflictUI : public UI::UIContainer {
 public:
  static void Describe(Engine::Description<FacebookConflictUI>& d);
  using UIContainer::Show;
  void Show(std::function<void()> restore, std::function<void()> cancel);
  /// From the two buttons. Taking the other game is asked about once more.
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
