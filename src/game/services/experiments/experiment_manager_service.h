// Downloads the player's variants of experiments when the game starts, and caches them for starts without a
// network.
#pragma once
#include <functional>
#include <map>
#include <memory>

#include "engine/describe/value_type.h"
#include "game/core/singleton.h"
#include "game/services/experiments/i_experiment_unlock_service.h"

namespace Engine {
struct HttpReply;
}

namespace com::kvib::lib::expmgr::service {

class ExperimentManagerService : public Vexo::Singleton<ExperimentManagerService> {
 public:
  static constexpr const char* SAVE_FILE = "expmgmt.dat";

  /// Call this after the player's record has been read. Calls `onSuccess` when the server has replied. If the
  /// request fails, reads the cache, and calls `onSuccess` if there is one.
  void Init(std::unique_ptr<IExperimentUnlockService> unlockService, std::function<void()> onSuccess = {});
  /// Empty when the experiment is locked or no variant is known.
  std::string GetVariant(std::string_view experimentName) const;
  IExperimentUnlockService* ExperimentUnlockService() const { return experimentUnlockService.get(); }

 private:
  void Download();
  void HandleReply(const Engine::HttpReply& reply);
  /// Reads the cache instead of the server's reply.
  void FallBackToCache();
  /// False when there is no cache.
  bool ReadCache();
  bool ProcessResponse(const std::string& json);
  void StoreVariant(const Engine::Json& experiment);

  std::unique_ptr<IExperimentUnlockService> experimentUnlockService;
  std::function<void()> onSuccess;
  std::map<std::string, std::string, std::less<>> experimentInfo;  // variants by the experiment's name
};

}  // namespace com::kvib::lib::expmgr::service

namespace QIV {
using com::kvib::lib::expmgr::service::ExperimentManagerService;
}
