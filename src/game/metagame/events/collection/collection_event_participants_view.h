// The ranking of the player's group in a collection event.
#pragma once
#include "engine/ui/text.h"
#include "game/events/collection/collection_event_records.h"
#include "game/metagame/events/collection/collection_event_popup.h"

namespace QIV::Metagame {

/// The row of one player in the ranking.
class CollectionEventParticipantsEntry : public Vexo::SceneBehaviour, public IReskinnable {
 public:
  static void Describe(Engine::Description<CollectionEventParticipantsEntry>& d);
  /// `rank` is counted from 0.
  void Show(int rank, const CollectionEventParticipantVO& participant);
  void Deactivate() { Object().SetActive(false); }
  void Reskin(CollectionEventThemeId) override;

 private:
  Engine::Ref<Engine::Text> amountText, rankText, nameText;
  Engine::Ref<Engine::Image> profilePicture;
  std::vector<Engine::Ref<Engine::SceneObject>> medals;  // for the first, second and third place
};

class CollectionEventParticipantsView : public CollectionEventPopup {
 public:
  static void Describe(Engine::Description<CollectionEventParticipantsView>& d);

  using UIContainer::Show;
  void Show(Callback cancel);
  void Reskin(CollectionEventThemeId) override;
  void Update() override;
  void FacebookButtonAction();

 private:
  void Fill();

  Engine::Ref<Engine::SceneObject> scrollContent;
  Engine::Template<CollectionEventParticipantsEntry> entryTemplate;
  Engine::Ref<Engine::Text> facebookButtonText;

  std::vector<Engine::Ref<CollectionEventParticipantsEntry>> collectionEventParticipantsList;
};

}  // namespace QIV::Metagame
