/*
 * Runs the analytics client between Initialize and Destroy. Two paths lead to StartClient: the
 * player's id stored in the settings, and the listener that hears of a new id; whichever brings a
 * non-empty id first starts the client. RecordEvent passes events on only while the client is
 * running.
 */
#include "game/services/delta_dna_service.h"

#include "engine/app/app.h"
#include "engine/system/settings.h"
#include "game/core/build_info.h"
#include "game/player/records/user_data.h"

namespace com::kvib::lib::deltadna {

using Client = Platform::Provided<Platform::IAnalytics>;

using QIV::Backend::UserData;

void DeltaDNAService::Initialize(const Platform::IAnalytics::Configuration& clientConfiguration) {
  if (initialized) return;
  // Set before StartClient is called below, which does nothing while this is false.
  initialized = true;
  const bool isStoreBuild =
      gen::buildsystem::BuildInfo::Environment() == gen::buildsystem::BuildEnvironment::Store;
  configuration = clientConfiguration;
  configuration.live = isStoreBuild;
  configuration.onlyErrors = isStoreBuild;
  Engine::App::OnQuit().Add(Engine::Listen<&DeltaDNAService::Destroy>(this));
  UserData::OnPlayfabIdSet().RegisterListener(Engine::Listen<&DeltaDNAService::StartClient>(this));
  StartClient(Engine::Settings::Text(UserData::SETTINGS_PLAYFAB_ID_KEY));
}

void DeltaDNAService::RecordEvent(const Platform::IAnalytics::Event& event) {
  if (initialized && Client::Get().HasStarted()) return Client::Get().Record(event);
  Engine::Log::Error("Tried to record a game event while the DeltaDNA Service was not initialized!");
}

/// Does nothing while the player's id is unknown, or if the client is already running.
void DeltaDNAService::StartClient(const std::string& playerId) {
  if (initialized && !playerId.empty() && !Client::Get().HasStarted())
    Client::Get().Start(configuration, playerId);
}

void DeltaDNAService::Destroy() {
  if (!initialized) return;
  // Once this is false, an id that arrives later can't start the client again.
  initialized = false;
  if (Client::Get().HasStarted()) Client::Get().Stop();
}

}  // namespace com::kvib::lib::deltadna
