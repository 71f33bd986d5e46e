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

std::string ForcedVariantKey(std::string_view experiment) {
  return "Experiments/Forced/" + std::string(experiment);
}

/// Returns the variant that ForceVariant has set, or else one that depends on a hash: a device always gets
/// the same variant, and each variant its percentage of all devices.
std::string ChooseVariant(const ExperimentTable::Experiment& experiment, const std::string& deviceTag) {
  if (std::string forced = ExperimentServer::ForcedVariant(experiment.name); !forced.empty()) return forced;
  // The percentile looks random, but never changes for the same device and experiment. Seven digits of the
  // digest are enough for it.
  const std::string digest = Engine::Crypto::Hex(Engine::Crypto::Sha256(deviceTag + experiment.name));
  const int devicePercentile = static_cast<int>(std::stoul(digest.substr(0, 7), nullptr, 16) % 100);
  int percentSoFar = 0;
  for (const auto& variant : experiment.variants) {
    percentSoFar += variant.percent;
    if (devicePercentile < percentSoFar) return variant.name;
  }
  return std::string(ExperimentServer::control);
}

/// Returns the device's variants of the requested experiments, where false means the control group. Skips
/// unknown experiments.
Engine::HttpReply AnswerStatusRequest(const Engine::HttpCall& call) {
  if (!call.body || !call.address.ends_with(experimentPath)) return Engine::HttpReply::WithStatus(404);
  Engine::Json request = Engine::Json::parse(*call.body, nullptr, /*allow_exceptions=*/false);
  if (!request.is_object() || !request["device_tag"].is_string() || !request["new_gate_list"].is_array())
    return Engine::HttpReply::WithStatus(400);

  Engine::Json chosenVariants = Engine::Json::array();
  if (const auto table = ExperimentTable::Load())
    for (const Engine::Json& name : request["new_gate_list"])
      for (const auto& experiment : table->experiments) {
        if (name != experiment.name) continue;
        const std::string variant = ChooseVariant(experiment, request.at("device_tag"));
        const bool isControl = variant == ExperimentServer::control;
        chosenVariants.push_back(
            {{"experiment", name}, {"variant", isControl ? Engine::Json(false) : Engine::Json(variant)}});
      }
  return Engine::HttpReply::WithStatus(200, Engine::Json{{"experiment_list", chosenVariants}}.dump());
}
}  // namespace

/// The game replaces "{0}" by the organisation.
std::string Addresses::ExperimentEndPoint(std::string_view configured) {
  std::string host = ServiceSettings::Text("experiments_address");
  if (host.empty() && !configured.empty()) return std::string(configured);
  if (host.empty())
    host = Engine::State::Get<ExperimentServer>().address;  // the first call starts the server
  return host + "/{0}" + std::string(experimentPath);
}

Engine::Asset<ExperimentTable> ExperimentTable::Load() {
  return Engine::Load<ExperimentTable>("Configurations/Experiments");
}

void ExperimentServer::ForceVariant(std::string_view experiment, std::string_view variant) {
  Engine::Settings::SetText(ForcedVariantKey(experiment), variant);
}

std::string ExperimentServer::ForcedVariant(std::string_view experiment) {
  return Engine::Settings::Text(ForcedVariantKey(experiment));
}

ExperimentServer::ExperimentServer()
    : server(Service::Experiments, std::string(address) + '/', &AnswerStatusRequest,
             EmbeddedServer::Thread::Main) {}

}  // namespace Platform
