#include "platform/analytics/experiment_server.h"

#include <nlohmann/json.hpp>

#include "engine/base/state.h"
#include "engine/system/crypto.h"
#include "engine/system/settings.h"
#include "platform/service_settings.h"

namespace Platform {

ENGINE_REGISTER(ExperimentTable);

namespace {
constexpr std::string_view experimentPath = "/1/experiment_status";

std::string ForcedKey(std::string_view experiment) { return "Experiments/Forced/" + std::string(experiment); }

std::string ChooseVariant(const ExperimentTable::Experiment& experiment, const std::string& deviceTag) {
  if (std::string forced = ExperimentServer::Forced(experiment.name); !forced.empty()) return forced;
  const std::string digest = Engine::Crypto::Hex(Engine::Crypto::Sha256(deviceTag + experiment.name));
  int place = static_cast<int>(std::stoul(digest.substr(0, 7), nullptr, 16) % 100);
  for (const auto& variant : experiment.variants)
    if ((place -= variant.percent) < 0) return variant.name;
  return std::string(ExperimentServer::control);
}

Engine::HttpReply ExperimentStatus(const Engine::HttpCall& call) {
  if (!call.body || !call.address.ends_with(experimentPath)) return Engine::HttpReply::WithStatus(404);
  Engine::Json request = Engine::Json::parse(*call.body, nullptr, false);
  if (!request.is_object() || !request["device_tag"].is_string() || !request["new_gate_list"].is_array())
    return Engine::HttpReply::WithStatus(400);

  Engine::Json list = Engine::Json::array();
  if (const auto table = ExperimentTable::Load())
    for (const Engine::Json& name : request["new_gate_list"])
      for (const auto& experiment : table->experiments) {
        if (name != experiment.name) continue;
        const std::string variant = ChooseVariant(experiment, request.at("device_tag"));
        list.push_back({{"experiment", name},
                        {"variant", variant == ExperimentServer::control ? Engine::Json(false)
                                                                         : Engine::Json(variant)}});
      }
  return Engine::HttpReply::WithStatus(200, Engine::Json{{"experiment_list", list}}.dump());
}
}  // namespace

std::string Addresses::ExperimentEndPoint(std::string_view configured) {
  std::string host = ServiceSettings::Text("experiments_address");
  if (host.empty()) {
    if (!configured.empty()) return std::string(configured);
    host = Engine::State::Part<ExperimentServer>().address;
  }
  return host + "/{0}" + std::string(experimentPath);
}

Engine::Asset<ExperimentTable> ExperimentTable::Load() {
  return Engine::Load<ExperimentTable>("Configurations/Experiments");
}

void ExperimentServer::Force(std::string_view experiment, std::string_view variant) {
  Engine::Settings::SetText(ForcedKey(experiment), variant);
}

std::string ExperimentServer::Forced(std::string_view experiment) {
  return Engine::Settings::Text(ForcedKey(experiment));
}

ExperimentServer::ExperimentServer()
    : server(Service::Experiments, std::string(address) + '/', &ExperimentStatus,
             EmbeddedServer::Thread::Main) {}

}  // namespace Platform
