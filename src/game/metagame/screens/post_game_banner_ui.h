// The banner on the island after a won level. It shows the won coins, which then fly to the coin counter.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/core/input/i_event_input.h"
#include "game/core/time/duration.h"
#include "game/ui/ui_container.h"

namespace QIV::Metagame::UI {

/// Closes by itself after the coins have flown, or on a tap. Then the welcome chain runs.
class PostGameBannerUI : public QIV::UI::UIContainer {
 public:
  static void Describe(Engine::Description<PostGameBannerUI>& d);

  using UIContainer::Show;
  /// Opens the banner. After the very first level, the banner waits until the tutorial is ready for it.
  void Show(IGameService& game);
  void ShowPopupFromQueue() override { Show(*gameService); }
  void Close() override;

  void Enabled() override;
  void Update() override;
  void Disabled() override;

 protected:
  void Opened() override;
  void Closed() override;

 private:
  void FireEventsForTutorial();
  void SetUpAndShow();
  void ShowEventItems();
  void ShowAfterCongratulation();
  Engine::Routine AwaitCongratulation();
  void StartCoinFlight();
  bool IsOnTop();
  void TapInputReleased(const Vexo::Input::IInputInformation&);
  void ClearReward();
  void FireLevelFinishedEvent();

  Engine::Ref<Engine::Text> coinAmount, collectionEventCurrencyAmount, collectionEventCurrencyLabel;
  Engine::Ref<Engine::SceneObject> coinParticleTransform, collectionEventContainer,
      collectionEventCurrencyParticleTransform;
  Engine::Ref<Engine::Image> collectionEventCurrencyImage;

  Vexo::DurationUI animationDuration{1}, autoCloseAfterSeconds{1};
  float animationDelay = 0;
  bool animationIsDone = false, dooberingStarted = false;
  int totalCoinsToGrant = 0, totalCollectionEventCurrencyToGrant = 0;
  Engine::Ref<IGameService> gameService;
  Engine::RoutineHandle delayedShow;
};

}  // namespace QIV::Metagame::UI
