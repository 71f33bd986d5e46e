// The three popups that explain a collection event.
#pragma once
#include "engine/ui/text.h"
#include "game/metagame/events/collection/collection_event_popup.h"
#include "game/metagame/pets/pet_ui_display.h"

namespace QIV::Metagame {

/// Welcomes the player before the event's main screen opens for the first time. Shows the event's pet and the
/// time left. Both buttons close the popup before they run their callback.
class CollectionEventWelcomeView : public CollectionEventPopup {
 public:
  static void Describe(Engine::Description<CollectionEventWelcomeView>& d);

  using UIContainer::Show;
  void Show(Callback play, Callback cancel);
  void Reskin(CollectionEventThemeId) override;
  void UpdateTimer();
  float PhysicalThickness() const override { return physicalThickness; }
  void Disabled() override;

 private:
  Engine::Ref<QIV::UI::PetUIDisplay> petDisplay;
  Engine::Ref<Engine::Image> fallbackImage;
  Engine::Ref<Engine::Text> timerText;
  float physicalThickness = 1.2f;
};

/// Explains the rules. Opened by the main screen's information button.
class CollectionEventInformationView : public CollectionEventPopup {
 public:
  static void Describe(Engine::Description<CollectionEventInformationView>& d);

  using UIContainer::Show;
  /// The popup closes itself after calling `ok`, but `cancel` must close it. Without a callback, a button
  /// only closes the popup.
  void Show(Callback ok, Callback cancel);
  void Reskin(CollectionEventThemeId) override;
  float PhysicalThickness() const override { return physicalThickness; }

 private:
  Engine::Ref<QIV::UI::PetUIDisplay> petDisplay;
  Engine::Ref<Engine::Image> fallbackImage;
  float physicalThickness = 1.2f;
};

/// Shown before a level of the event, until the player has won one of the event's levels.
class CollectionEventFTUEView : public CollectionEventPopup {
 public:
  static void Describe(Engine::Description<CollectionEventFTUEView>& d) { d.Base<CollectionEventPopup>(); }

  using UIContainer::Show;
  void Show(Callback play, Callback cancel) { ShowWith(std::move(play), std::move(cancel)); }
  void Reskin(CollectionEventThemeId) override;
};

}  // namespace QIV::Metagame
