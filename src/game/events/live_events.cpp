#include "game/events/live_events.h"

#include "game/events/challenge/daily_challenge_service.h"
#include "game/player/user_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/util/script_localization.h"
#include "game/util/string_builder.h"

namespace QIV {

using com::kvib::qiv::service::DailyChallengeService;

void LiveEvents::Join() {
  Backend::UserService::Instance().SetLiveEvents(this);
  FTUE::FTUEService::EventText() = &EventText;
}

void LiveEvents::ImportTitleData(std::string_view key, const std::string& json) {
  if (key == dailyChallengeTitleKey) DailyChallengeService::Instance().DeserializeRemoteConfig(json);
}

void LiveEvents::ImportPlayerData(const std::string& json) {
  DailyChallengeService::Instance().DeserializeRemotePlayerData(json);
}

void LiveEvents::Clear() {}

bool LiveEvents::IsCollectionEventOpen() const { return false; }

/// A challenge's term gets the name of the threatened pet.
std::string LiveEvents::EventText(std::string_view key) {
  const DailyChallengeService& challenge = DailyChallengeService::Instance();
  Vexo::GCFree::Strings::StringBuilder text(100);
  if (challenge.IsRunning() && challenge.PlayerData())
    text.OverwriteWithFormat(
        Loc::ScriptLocalization::Get(challenge.LocalizationPrefix() + '/' + std::string(key)),
        Backend::Data::PetData::PetIdExtension::ToTranslation(challenge.PlayerData()->AffectedPetId));
  return std::string(text.ToString());
}

}  // namespace QIV
