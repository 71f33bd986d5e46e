// Posts a bundle of analytics records that an earlier version has left in the action queue.
#pragma once
#include "game/backend/queue/action_base.h"
#include "game/services/analytics/data_cortex_bundle_vo.h"

namespace com::kvib::qiv::action {

/// Tries again until the analytics service accepts the bundle. Drops a bundle without valid records.
class DataCortexSendAction : public QIV::Backend::PersistedAction<vo::impl::DataCortexBundleVO> {
 public:
  static constexpr std::chrono::seconds SEND_RETRY_MIN_WAIT_IN_SEC{30};
  using PersistedAction::PersistedAction;

  bool NeedsPlayFabLogin() const override { return false; }
  bool CanExecute() const override;

 private:
  void Send() override;
  void HandleReply(const Engine::HttpReply& reply);
  void TryAgain(const std::string& error);
};

}  // namespace com::kvib::qiv::action
