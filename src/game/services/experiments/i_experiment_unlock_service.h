// Says in which experiments a player may take part.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace com::kvib::lib::expmgr::service {

class IExperimentUnlockService {
 public:
  virtual ~IExperimentUnlockService() = default;
  virtual bool IsExperimentUnlocked(std::string_view name) = 0;
  /// Returns the names of the unlocked experiments. Also reports to analytics which experiments the player
  /// has joined or left since the last report.
  virtual std::vector<std::string> GetUnlockedExperimentList() = 0;
};

}  // namespace com::kvib::lib::expmgr::service
