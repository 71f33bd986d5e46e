#include "game/services/delta_dna_service.h"

#include "engine/app/app.h"
#include "engine/system/settings.h"
#include "game/core/build_info.h"

namespace com::kvib::lib::deltadna {

using Client = Platform::Provided<Platform::IAnalytics>;

static constexpr const char* playerIdKey = "PlayfabId";

void DeltaDNAService::Initialize(const Platform::IAnalytics::Configuration& clientConfiguration) {
  if (std::exchange(initialized, true)) return;
  configuration = clientConfiguration;
  configuration.live = configuration.onlyErrors =
      gen::buildsystem::BuildInfo::Environment() == gen::buildsystem::BuildEnvironment::Store;
  Engine::App::OnQuit().Add(Engine::Listen<&DeltaDNAService::Destroy>(this));
  if (const std::string id = Engine::Settings::Text(playerIdKey); !id.empty()) PlayerIsKnown(id);
}

void DeltaDNAService::PlayerIsKnown(const std::string& playerId) {
  if (initialized && !Client::Get().HasStarted()) Client::Get().Start(configuration, playerId);
}

void DeltaDNAService::Destroy() {
  if (std::exchange(initialized, false) && Client::Get().HasStarted()) Client::Get().Stop();
}

}  // namespace com::kvib::lib::deltadna
