// The button on the island screen that leads to the running collection event.
#pragma once
#include "engine/ui/text.h"
#include "game/events/collection/themed_graphic.h"

namespace QIV::Metagame {

/// The button of the collection event, with the time left, and a highlight while a reward can be claimed.
/// Belongs on the button's parent, as it must also run while the button is hidden.
class CollectionEventIconView : public Vexo::SceneBehaviour, public IReskinnable {
 public:
  static constexpr float SECONDS_BETWEEN_DATA_POLLING = 1;
  static void Describe(Engine::Description<CollectionEventIconView>& d);

  void Reskin(CollectionEventThemeId) override;
  void ShowCollectionEventMainUI();

  void Created() override;
  void Enabled() override { Refresh(); }

 private:
  Engine::Routine DataPolling();
  void Poll();
  void Refresh();
  void OnApplicationPause(bool paused);

  Engine::Ref<Engine::Button> eventButton;
  Engine::Ref<Engine::SceneObject> highlighter;
  Engine::Ref<Engine::Image> eventImage;
  Engine::Ref<Engine::Text> timerText;
};

}  // namespace QIV::Metagame
