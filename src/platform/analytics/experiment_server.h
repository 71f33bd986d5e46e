// The embedded experiment service. It chooses the variants of experiments for each device.
#pragma once
#include <vector>

#include "engine/assets/asset.h"
#include "platform/embedded_server.h"

namespace Platform {

namespace Addresses {
/// Returns the address of the experiment service, in which "{0}" stands for the organisation. The setting
/// "experiments_address" comes first, then `configured`. If both are empty, starts the embedded server.
std::string ExperimentEndPoint(std::string_view configured = {});
}  // namespace Addresses

/// Read from content/game/Configurations/Experiments.tree.
class ExperimentTable : public Engine::Resource {
 public:
  struct Variant {
    static void Describe(Engine::Description<Variant>& d) { d.Fields<&Variant::name, &Variant::percent>(); }
    std::string name;
    int percent = 0;  // of all devices; the rest are the control group
  };
  struct Experiment {
    static void Describe(Engine::Description<Experiment>& d) {
      d.Fields<&Experiment::name, &Experiment::variants>();
    }
    std::string name;
    std::vector<Variant> variants;
  };
  static void Describe(Engine::Description<ExperimentTable>& d) {
    d.Base<Resource>().Fields<&ExperimentTable::experiments>();
  }
  /// Null when content has no such table.
  static Engine::Asset<ExperimentTable> Load();

  std::vector<Experiment> experiments;
};

/// Answers POST /ORGANISATION/1/experiment_status. A device always gets the same variant.
/// Faults::Of(Service::Experiments) can make requests fail.
class ExperimentServer {
 public:
  static constexpr std::string_view address = "http://experiments.invalid";
  static constexpr std::string_view control = "control";
  /// Gives this profile the variant when the game starts the next time. An empty variant undoes this.
  static void ForceVariant(std::string_view experiment, std::string_view variant);
  /// Returns an empty text if no variant is forced.
  static std::string ForcedVariant(std::string_view experiment);

  ExperimentServer();

 private:
  EmbeddedServer server;
};

}  // namespace Platform
