/*
 * Passes the backend's data on to the services of the daily challenge and the collection event,
 * and clears both. It also answers the player record's questions about the collection event and
 * finds event texts for the tutorials. Register connects it to both users: UserService gets this
 * object, the tutorials only a static function.
 */
#include "game/events/live_events.h"

#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV {

void LiveEvents::Register() {
  Backend::UserService::Instance().SetLiveEvents(this);
  FTUE::FTUEService::EventText() = &EventText;
}

void LiveEvents::ImportTitleData(std::string_view key, const std::string& json) {
  // The switch blocks only this title data. ImportPlayerData still passes on the player's
  // challenge data.
  if (key == dailyChallengeTitleKey && importsChallenges)
    DailyChallengeService::Instance().DeserializeRemoteConfig(json);
  if (key == collectionEventTitleKey) CollectionEventService::Instance().DeserializeConfig(json);
}

void LiveEvents::ImportPlayerData(const std::string& json) {
  DailyChallengeService::Instance().DeserializeRemotePlayerData(json);
}

void LiveEvents::Clear() {
  CollectionEventService::Instance().Clear();
  CollectionEventViewManager::Instance().TakeRewardsToShow();  // drops them
  CollectionEventViewManager::Instance().ShowLevelNotReachedWarningPopup = false;
  DailyChallengeService::Instance().Clear();
}

bool LiveEvents::IsCollectionEventOpen() const {
  return CollectionEventService::Instance().IsAllowedToPlay();
}

// Tells only whether a locked reward is left, not whether the event is open; IsCollectionEventOpen
// answers that.
bool LiveEvents::CanUnlockCollectionEventReward() const {
  return CollectionEventService::Instance().IsAnyRewardLocked();
}

/// Returns the text for `key` from the daily challenge's terms, with the name of the threatened pet. If the
/// challenge has no such term, returns the collection event's text.
std::string LiveEvents::EventText(std::string_view key) {
  const DailyChallengeService& challenge = DailyChallengeService::Instance();
  // The pet's name comes from the player data, so a running challenge without such data is skipped
  // like one that isn't running.
  if (challenge.IsRunning() && challenge.PlayerData()) {
    const std::string text = FormatTerm(
        Loc::ScriptLocalization::Get(challenge.LocalizationPrefix() + '/' + std::string(key)),
        Backend::Data::PetData::PetIdExtension::ToTranslation(challenge.PlayerData()->AffectedPetId));
    if (!text.empty()) return text;
  }
  const CollectionEventService& collection = CollectionEventService::Instance();
  if (collection.GetThemeId(/*ignoreActivity=*/true) == CollectionEventService::ThemeId::None)
    return {};  // no event is running or planned
  return Loc::ScriptLocalization::Get(collection.LocalizationPrefix() + '/' + std::string(key));
}

}  // namespace QIV
