// Runs queued backend actions when they can run, and keeps them across restarts.
#pragma once
#include <limits>
#include <map>
#include <optional>
#include <typeindex>

#include "game/backend/queue/action_base.h"

namespace com::kvib::qiv::service {

/// Writes each persisted action to the queue file before sending it, and removes it after the backend has
/// answered. So if the game is killed, unanswered actions are sent again, with the same action ids.
class ActionService : public Vexo::Singleton<ActionService> {
 public:
  using ActionPtr = QIV::Backend::ActionPtr;
  static constexpr const char* saveFilename = "actions.dat";
  static constexpr float actionQueueExecutionDelayInSec = 0.2f;

  /// Keeps actions together: those added during its lifetime reach the queue file in one write, and are not
  /// sent before that.
  class Batch {
   public:
    Batch() { ++Instance().openBatches; }
    ~Batch();
    Batch(const Batch&) = delete;
    Batch& operator=(const Batch&) = delete;
  };

  /// The first call restores the queue file and starts the routine that sends the waiting actions.
  void Init();
  /// Runs the action now if possible. Otherwise, for example without a network, queues it.
  void ExecuteImmediate(const ActionPtr& action);
  /// Runs the action now, even before older inventory changes, and even offline. The action itself must
  /// handle the failure of its request.
  void ExecuteOutOfTurn(const ActionPtr& action);
  void EnqueueAction(const ActionPtr& action);
  /// Called after a login. Sends all waiting actions, and calls `onFlushComplete` when the backend has
  /// answered them, or when `longestWait` seconds have passed. `hasFlushed` is false if there was nothing to
  /// send.
  void FlushActionQueue(std::function<void(bool hasFlushed)> onFlushComplete,
                        double longestWait = std::numeric_limits<double>::infinity());
  /// Called after a login. Sets other accounts' persisted actions aside until those accounts log in again,
  /// and drops their other actions.
  void SwitchToCurrentAccount();

  /// Whether an action of exactly this class is waiting.
  template <class T>
  bool IsInQueue() const {
    return FindWaiting(typeid(T)) != nullptr;
  }
  /// Returns the account's first waiting action of this class. If none is waiting, returns the first running
  /// one, or null.
  template <class T>
  const T* FindUnanswered(std::string_view accountId) const {
    for (const auto& actions : {Waiting<T>(), Running<T>()})
      for (const T* action : actions)
        if (AccountOf(*action) == accountId) return action;
    return nullptr;
  }
  /// Removes the waiting actions of exactly this class.
  template <class T>
  void Drop() {
    const auto isOfClass = [](const ActionPtr& queued) {
      const Action& action = *queued;
      return typeid(action) == typeid(T);
    };
    if (std::erase_if(actionQueue, isOfClass) > 0) isQueueFileOutdated = true;
  }
  /// All waiting actions of exactly this class.
  template <class T>
  std::vector<const T*> Waiting() const {
    return OfClass<T>(actionQueue);
  }
  /// All unfinished actions of exactly this class that were sent.
  template <class T>
  std::vector<const T*> Running() const {
    return OfClass<T>(runningActions);
  }
  int ActionQueueCount() const { return static_cast<int>(actionQueue.size() + runningActions.size()); }
  /// Whether no action is waiting or running. Ignores actions for the level server.
  bool IsBackendUpToDate() const;
  /// Whether inventory changes are waiting for the backend's answer. Ignores `answeredAction`, whose answer
  /// has just arrived.
  bool HasPendingInventoryChanges(const QIV::Backend::ActionBaseGeneric* answeredAction = nullptr) const;
  /// Whether an inventory change has ended while another one is still running. The balances in the answer to
  /// the running one may then be outdated.
  bool AnswerMayLackInventoryChange() const;
  /// Increases whenever an inventory change ends. If it has increased since a request was sent, the balances
  /// and items in the answer may be outdated.
  int InventoryVersion() const { return inventoryVersion; }
  /// The names of the waiting actions, one a line.
  std::string GetActionQueueEntriesAsString() const;

  bool IsQueueProcessingPaused() const { return isQueueProcessingPaused; }
  void SetQueueProcessingPaused(bool value) { isQueueProcessingPaused = value; }

  /// Writes the queue file, or deletes it if it would be empty. Returns whether a file was written.
  bool Save();
  /// Saves the queue file if it is outdated. Call this before you save the player's progress. Otherwise, if
  /// the game were killed in between, the progress would be saved without its actions.
  void SaveQueueFile() {
    if (isQueueFileOutdated) Save();
  }
  /// Called when the game quits. Calls Save, and stops the service if Save returns true.
  void Destroy();

 private:
  using Action = QIV::Backend::ActionBaseGeneric;
  friend class QIV::Backend::ActionBaseGeneric;

  // ---- from the actions
  void HandleFinished(const Action& action);
  void Requeue(const ActionPtr& action);
  void ReportError(const Action& action, const std::string& text) const;

  static const std::string& AccountOf(const Action& action) { return action.accountId; }
  template <class T>
  static std::vector<const T*> OfClass(const std::vector<ActionPtr>& actions) {
    std::vector<const T*> found;
    for (const ActionPtr& listed : actions)
      if (const Action& action = *listed; typeid(action) == typeid(T))
        found.push_back(static_cast<const T*>(&action));
    return found;
  }
  void MarkActionsAwaitedByLogin();
  void MoveToCurrentAccount(Action& action);
  void AssignSequenceAndAccount(Action& action);
  void AddToQueue(const ActionPtr& action);
  const ActionPtr* FindWaiting(const std::type_info& type) const;
  void MarkOlderActionsAsReplaced(const Action& action);
  /// Whether a newer action has replaced this one.
  bool IsReplaced(const Action& action);
  /// Whether the action belongs to an account that isn't logged in.
  bool IsOfOtherAccount(const Action& action) const;
  std::vector<ActionPtr> AllActionsInOrder() const;
  void ReturnToQueue(const ActionPtr& action);
  void SetAsideOrDrop(const ActionPtr& action);
  static ActionPtr ToActionAfterRestart(const ActionPtr& action);
  bool CanStart(const Action& action) const;
  void RemoveFromRunning(const Action& action);
  Engine::Routine ExecuteQueuedActions();
  void StartWaitingActions();
  bool ExecuteNextActionInQueue();
  bool MustWaitForTurn(const Action& action) const;
  void LetOthersWaitFor(const Action& action);
  void ExecuteFromQueue(const ActionPtr& action);
  void ContinueLoginIfQueueIsSent();
  void Restore();
  bool RestoreFrom(const std::string& path);

  std::vector<ActionPtr> actionQueue, runningActions;
  std::vector<ActionPtr> otherAccountsActions;  // no listener waits for these
  std::string queueAccountId;                   // empty before the very first login
  /// The running actions from the queue: one for the backend, and one for the level server. While such an
  /// action runs, other queued actions for the same server must wait, except for inventory changes.
  const Action* blockingActions[2] = {};
  std::uint64_t lastSequence = 0;
  /// For actions that replace older ones: the newest `sequence` for each pair of action class and account id.
  std::map<std::pair<std::type_index, std::string>, std::uint64_t> newestOverrideSequences;
  std::function<void(bool)> onFlushCompleteCallback;
  double flushDeadline = 0;
  Engine::RoutineHandle routine;
  bool isServiceRunning = false, isQueueProcessingPaused = false, isStartingActions = false,
       hasFlushed = false;
  bool isQueueFileOutdated = false;
  std::optional<double> nextTryToSave;  // set after a save has failed
  int openBatches = 0, inventoryVersion = 0;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::ActionService;
}
