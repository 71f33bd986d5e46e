/*
 * Fills the event's welcome, information and tutorial popups with the active theme, and adds the
 * event's pet to the first two. ShowWith calls Reskin before a popup opens; without an active
 * theme, Reskin changes nothing. The welcome popup also runs a timer that rewrites the remaining
 * time each second until the popup is disabled.
 */
#include "game/metagame/events/collection/collection_event_views.h"

#include "game/events/collection/collection_event_service.h"

namespace QIV::Metagame {

using Engine::Listen;
ENGINE_REGISTER(CollectionEventWelcomeView, CollectionEventInformationView, CollectionEventFTUEView);

namespace {
void ShowEventPet(QIV::UI::PetUIDisplay& display, Engine::Image& fallback, Vexo::UIContainer& screen) {
  display.Initialize(CollectionEventService::Instance().GetEventPetId(), screen,
                     {.fallbackImage = &fallback, .colors = PetShadowingColors::Default()});
}
}  // namespace

// ---- Welcome

void CollectionEventWelcomeView::Describe(Engine::Description<CollectionEventWelcomeView>& d) {
  using W = CollectionEventWelcomeView;
  d.Base<CollectionEventPopup>()
      .Fields<&W::petDisplay, &W::fallbackImage, &W::timerText, &W::physicalThickness>();
}

void CollectionEventWelcomeView::Show(Callback play, Callback cancel) {
  // The wrapper is never empty, even around an empty callback, so CallOrClose won't close the
  // popup itself and the wrapper has to. It closes first, so the callback can open another screen
  // after that.
  const auto afterClosing = [](Callback callback) {
    return [callback = std::move(callback)](CollectionEventPopup& popup) {
      popup.Close();
      if (callback) callback(popup);
    };
  };
  ShowWith(afterClosing(std::move(play)), afterClosing(std::move(cancel)));
  // Replaces the timer of an earlier call.
  CancelDelayedCalls(Listen<&CollectionEventWelcomeView::UpdateTimer>(this));
  // The first call comes after a second; until then the text is the one that Reskin wrote.
  CallLater(Listen<&CollectionEventWelcomeView::UpdateTimer>(this), /*seconds=*/1, /*repeatInterval=*/1);
}

void CollectionEventWelcomeView::Reskin(CollectionEventThemeId) {
  const auto theme = ThemedGraphic::ActiveTheme();
  if (!theme) return;
  ThemedGraphic::ReskinAll(Object(), theme->WelcomeScreen());
  ShowEventPet(*petDisplay, *fallbackImage, *this);
  UpdateTimer();
}

void CollectionEventWelcomeView::UpdateTimer() {
  const CollectionEventService& event = CollectionEventService::Instance();
  // Only a negative time gives "-"; exactly 0 is still formatted.
  timerText->Set(event.EventTimeLeft() < 0 ? "-" : event.FormatedEventTimeLeft());
}

void CollectionEventWelcomeView::Disabled() {
  CancelDelayedCalls(Listen<&CollectionEventWelcomeView::UpdateTimer>(this));
  CollectionEventPopup::Disabled();
}

// ---- Information

void CollectionEventInformationView::Describe(Engine::Description<CollectionEventInformationView>& d) {
  using I = CollectionEventInformationView;
  d.Base<CollectionEventPopup>().Fields<&I::petDisplay, &I::fallbackImage, &I::physicalThickness>();
}

void CollectionEventInformationView::Show(Callback ok, Callback cancel) {
  // The reverse of the welcome popup's order: `ok` runs while this popup is still open, and the
  // popup closes afterwards.
  auto callOkAndClose = [ok = std::move(ok)](CollectionEventPopup& popup) {
    if (ok) ok(popup);
    popup.Close();
  };
  // `cancel` is passed on unwrapped: if given, it must close the popup itself; if empty,
  // CallOrClose does.
  ShowWith(std::move(callOkAndClose), std::move(cancel));
}

void CollectionEventInformationView::Reskin(CollectionEventThemeId) {
  const auto theme = ThemedGraphic::ActiveTheme();
  if (!theme) return;
  ThemedGraphic::ReskinAll(Object(), theme->InformationScreen());
  ShowEventPet(*petDisplay, *fallbackImage, *this);
}

// ---- Tutorial

void CollectionEventFTUEView::Reskin(CollectionEventThemeId) {
  if (const auto theme = ThemedGraphic::ActiveTheme())
    ThemedGraphic::ReskinAll(Object(), theme->FTUEScreen());
}

}  // namespace QIV::Metagame
