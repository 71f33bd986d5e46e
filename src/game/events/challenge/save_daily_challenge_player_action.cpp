/*
 * Sends the progress that the service holds at the moment of sending as a single entry of the
 * player's user data, or ends without a call if there is none.
 */
#include "game/events/challenge/save_daily_challenge_player_action.h"

#include <nlohmann/json.hpp>

#include "game/events/challenge/daily_challenge_service.h"

namespace com::kvib::qiv::action {

void PlayFabSaveDailyChallengePlayerAction::Send() {
  using service::DailyChallengeService;
  const auto& progress = DailyChallengeService::Instance().PlayerData();
  if (!progress) return EndSilently();  // there is nothing to save
  Engine::Json request;
  // PlayFab's user data values are strings, so the progress is JSON text within the JSON request.
  request["Data"][std::string(DailyChallengeService::PLAYFAB_USER_TITLE_DATA_KEY)] =
      Engine::ToJsonText(*progress);
  Call("UpdateUserData", std::move(request), [this](const Engine::Json&) { Succeed(); });
}

}  // namespace com::kvib::qiv::action
