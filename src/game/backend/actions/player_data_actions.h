// Reading and writing the player's own data on the backend, and messages between players.
#pragma once
#include "game/backend/actions/action_records.h"
#include "game/backend/queue/action_factory.h"
#include "game/player/records/play_fab_models.h"

namespace com::kvib::qiv::action {

/// After the first two errors, sends the request again. HandlePlayFabActionError handles later errors.
class PlayFabGetPlayerCombinedInfoAction
    : public QIV::Backend::ActionBase<PlayFab::GetPlayerCombinedInfoResultPayload> {
 public:
  /// With `waitForInventoryChanges` it waits until no inventory change is pending.
  explicit PlayFabGetPlayerCombinedInfoAction(bool waitForInventoryChanges = false)
      : waitForInventoryChanges(waitForInventoryChanges) {
    retry = retries;
  }
  bool CanExecute() const override;
  bool OverrideExistingActionOnEnqueue() const override { return true; }
  bool IsReadOnly() const override { return true; }
  void OnTimeout() override;
  /// The value of ActionService::InventoryVersion when the request was sent.
  int InventoryVersion() const { return inventoryVersion; }

 private:
  static constexpr int retries = 2;
  const bool waitForInventoryChanges;
  int inventoryVersion = 0;
  void Send() override;
  void OnClear() override { retry = retries; }
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
};

/// Replaces an older save in the queue. If the save contains no data, sends nothing and calls no listener.
/// Lets a waiting pull go first: it may bring progress from another device, which the save would overwrite.
class PlayFabSaveUserDataAndIslandProgressAction
    : public QIV::Backend::PersistedAction<vo::PlayFabSaveUserDataAndIslandProgressVO> {
 public:
  using PersistedAction::PersistedAction;
  bool CanExecute() const override;
  bool OverrideExistingActionOnEnqueue() const override { return true; }

 private:
  void Send() override;
};

/// After the first two errors, sends the request again. HandlePlayFabActionError handles later errors.
class PlayFabUpdateUserDataAction : public QIV::Backend::PersistedAction<vo::PlayFabUpdateUserDataVO> {
 public:
  explicit PlayFabUpdateUserDataAction(vo::PlayFabUpdateUserDataVO record)
      : PersistedAction(std::move(record)) {
    retry = 3;
  }

 private:
  void Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
};

class PlayFabSendLivesAction : public QIV::Backend::ActionBase<> {
 public:
  explicit PlayFabSendLivesAction(vo::PlayFabSendLivesVO record) : record(std::move(record)) {}

 private:
  void Send() override;
  void OnScriptError(const std::string& error) override { error.empty() ? Succeed() : Fail(error); }
  vo::PlayFabSendLivesVO record;
};

/// Removes messages on the backend, and replaces the local messages with those that remain.
class PlayFabRemoveMessagesAction : public QIV::Backend::PersistedAction<vo::PlayFabRemoveMessagesVO> {
 public:
  using PersistedAction::PersistedAction;
  /// Returns true so that the game ignores answers that the backend sent before the removal. Such answers
  /// still contain the removed messages.
  bool ChangesInventory() const override { return true; }

 private:
  void Send() override;
  void OnScriptError(const std::string&) override { Fail("Message removal failed!"); }
};

}  // namespace com::kvib::qiv::action
