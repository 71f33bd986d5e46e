/*
 * Shows the ranking of the player's group, a row for each member, with a button to invite friends
 * or connect to Facebook. Show fills the rows and then lets ShowWith of the base class reskin and
 * open the popup. The rows stay alive between openings and are reused, so Fill hides or rewrites
 * them each time. Nothing here sorts: a member's place is their position in the list that the
 * event service returns.
 */
#include "game/metagame/events/collection/collection_event_participants_view.h"

#include "game/events/collection/collection_event_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/sprite_configuration.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

ENGINE_REGISTER(CollectionEventParticipantsEntry, CollectionEventParticipantsView);

void CollectionEventParticipantsEntry::Describe(Engine::Description<CollectionEventParticipantsEntry>& d) {
  using E = CollectionEventParticipantsEntry;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&E::amountText, &E::rankText, &E::nameText, &E::profilePicture, &E::medals>();
}

void CollectionEventParticipantsEntry::Show(int rank,
                                            const CollectionEventService::ParticipantVO& participant) {
  Object().SetActive(true);
  // Reskin ignores its argument and looks up the active theme, so None doesn't take the look away.
  Reskin(CollectionEventThemeId::None);
  profilePicture->SetSprite(SpriteConfiguration::Instance()->GetProfilePicture(
      participant.facebookId, participant.playfabId, /*useDefaultImage=*/true));
  // Compares PlayFab ids, so this doesn't depend on a Facebook connection.
  const bool isLocalPlayer = participant.playfabId == Backend::UserService::Instance().PlayFabUserId();
  nameText->Set(isLocalPlayer ? Loc::ScriptLocalization::Get("CollectionEvent/You")
                              : FacebookService::Instance().GetFbFirstNameById(participant.facebookId));
  rankText->Set(std::to_string(rank + 1));
  amountText->Set(std::to_string(std::max(participant.collectedItems, 0)));
  // Medal 0 goes with rank 0 and so on, so at most one is lit and ranks past the last medal get
  // none. A player without items gets none either, even in first place.
  for (std::size_t i = 0; i < medals.size(); ++i)
    medals[i]->SetActive(static_cast<int>(i) == rank && participant.collectedItems > 0);
}

void CollectionEventParticipantsEntry::Reskin(CollectionEventThemeId) {
  if (const auto theme = ThemedGraphic::ActiveTheme())
    ThemedGraphic::ReskinAll(Object(), theme->Contributors());
}

void CollectionEventParticipantsView::Describe(Engine::Description<CollectionEventParticipantsView>& d) {
  using V = CollectionEventParticipantsView;
  d.Base<CollectionEventPopup>()
      .Fields<&V::scrollContent, &V::entryTemplate, &V::facebookButtonText>()
      .Operations<&V::FacebookButtonAction>();
}

void CollectionEventParticipantsView::Show(Callback cancel) {
  Fill();
  ShowWith(/*play=*/{}, std::move(cancel));
}

void CollectionEventParticipantsView::Reskin(CollectionEventThemeId) {
  if (const auto theme = ThemedGraphic::ActiveTheme())
    ThemedGraphic::ReskinAll(Object(), theme->Contributors());
}

void CollectionEventParticipantsView::Update() {
  facebookButtonText->SetKey(CollectionEventInvitations::ButtonKey());
}

/// Shows a row for each member of the group. Has as many rows as the largest group needs, and hides the spare
/// ones.
void CollectionEventParticipantsView::Fill() {
  const CollectionEventService& event = CollectionEventService::Instance();
  if (!event.IsAllowedToPlay()) return;
  auto& rows = collectionEventParticipantsList;
  // Only ever adds rows: with 10 rows and a maximum of 15 it creates 5, with a maximum of 8 none.
  while (std::ssize(rows) < event.MaxParticipants())
    rows.push_back(&entryTemplate.Instantiate({.parent = scrollContent.Get(), .inactive = true}));
  const auto group = event.GetParticipants();
  for (std::size_t i = 0; i < rows.size(); ++i) {
    rows[i]->Deactivate();  // Show activates the row again
    // With 10 rows and a group of 7, rows 0 to 6 are shown and 7 to 9 stay hidden.
    if (i < group.size()) rows[i]->Show(static_cast<int>(i), group[i]);
  }
}

void CollectionEventParticipantsView::FacebookButtonAction() {
  // The list closes only if the player still has to connect; it stays open for an invitation.
  CollectionEventInvitations::ButtonClicked(/*beforeConnecting=*/[this] { Close(); });
}

}  // namespace QIV::Metagame
