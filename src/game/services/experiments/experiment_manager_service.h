// Which variant of an experiment this player has: asked for once at the start, and kept for offline starts.
#pragma once
#include <functional>
#include <map>
#include <memory>

#include "game/core/singleton.h"
#include "game/services/experiments/i_experiment_unlock_service.h"

namespace Engine {
struct HttpReply;
}

namespace com::kvib::lib::expmgr::service {

class ExperimentManagerService : public Vexo::Singleton<ExperimentManagerService> {
 public:
  static constexpr const char* SAVE_FILE = "expmgmt.dat";

  /// After the player's record was read. `onSuccess`: an answer or the cache was read.
  void Init(std::unique_ptr<IExperimentUnlockService> unlockService, std::function<void()> onSuccess = {});
  /// Empty when the experiment is locked or no variant is known.
  std::string GetVariant(std::string_view experimentName) const;
  IExperimentUnlockService* ExperimentUnlockService() const { return experimentUnlockService.get(); }

 private:
  void Download();
  void TakeReply(const Engine::HttpReply& reply);
  void LoadCache();
  /// False when there is none.
  bool ReadCache();
  /// False when the text holds no list of experiments.
  bool ProcessResponse(const std::string& text);

  std::unique_ptr<IExperimentUnlockService> experimentUnlockService;
  std::function<void()> onSuccess;
  std::map<std::string, std::string, std::less<>> experimentInfo;
};

}  // namespace com::kvib::lib::expmgr::service

namespace QIV {
using com::kvib::lib::expmgr::service::ExperimentManagerService;
}
