/*
 * Keeps the event's button, highlight and time label in step with CollectionEventService. A
 * routine polls the service at a fixed interval, while the start of an event, the app's return
 * from a pause and the enabling of this component cause a Refresh, which also applies the theme. A
 * tap is tracked and then handed to the main screen, which decides whether to open.
 */
#include "game/metagame/events/collection/collection_event_icon_view.h"

#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

using Engine::Listen;
ENGINE_REGISTER(CollectionEventIconView);

void CollectionEventIconView::Describe(Engine::Description<CollectionEventIconView>& d) {
  using I = CollectionEventIconView;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&I::eventButton, &I::highlighter, &I::eventImage, &I::timerText>()
      .Operations<&I::ShowCollectionEventMainUI>();
}

void CollectionEventIconView::Created() {
  // Runs on the routine service, because an inactive object can't run routines itself.
  ServiceLocator::GetRoutineService()->StartRoutine(DataPolling());  // stops when this component is destroyed
  // Calls Refresh and not just Poll, as a new event may bring another theme.
  CollectionEventService::Instance().OnCollectionEventStarted.RegisterListener(
      Listen<&CollectionEventIconView::Refresh>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(
      Listen<&CollectionEventIconView::OnApplicationPause>(this));
}

Engine::Routine CollectionEventIconView::DataPolling() {
  while (true) {
    Poll();
    co_await Engine::Seconds(SECONDS_BETWEEN_DATA_POLLING);
  }
}

void CollectionEventIconView::Poll() {
  const CollectionEventService& event = CollectionEventService::Instance();
  const bool allowed = event.IsAllowedToPlay();
  eventButton->Object().SetActive(allowed);
  highlighter->SetActive(event.IsAbleToCollectReward());
  // Otherwise the label keeps its last text. A time left of 0 is still written.
  if (allowed && event.EventTimeLeft() >= 0) timerText->Set(event.FormatedEventTimeLeft());
}

void CollectionEventIconView::Refresh() {
  // The argument has no effect, since Reskin ignores it and asks for the active theme.
  Reskin(CollectionEventThemeId::None);
  Poll();
}

void CollectionEventIconView::OnApplicationPause(bool paused) {
  // The event may have changed during the pause, so this doesn't wait for the next poll.
  if (!paused) Refresh();
}

void CollectionEventIconView::Reskin(CollectionEventThemeId) {
  const auto theme = ThemedGraphic::ActiveTheme();
  // Without a theme, the button keeps its last look.
  if (!theme) return;
  eventImage->SetSprite(theme->General().MetagameButtonIcon);
  eventButton->SetColours(theme->General().MetagameButtonColor);
}

void CollectionEventIconView::ShowCollectionEventMainUI() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  // Sent before the screen is asked to open, so the tap counts even if the event has ended since
  // the last poll and nothing opens.
  DataCortexTrackingService::Instance().SendCollectionEventEvent(CollectionEventService::Instance().Id(),
                                                                 "metagame_icon");
  IGameService& game = *ServiceLocator::GetGameService();
  game.UI()->GetUIContainer<CollectionEventMainUI>().ShowMainScreenIfFtueIsFinished(game);
}

}  // namespace QIV::Metagame
