// The queue of backend actions: runs them when they can run, and keeps them over the end of the process.
#pragma once
#include <limits>
#include <map>
#include <optional>
#include <typeindex>

#include "game/backend/queue/action_base.h"

namespace com::kvib::qiv::service {

/// A persisted action is in the queue file from before it is sent until after its answer, so the game may be
/// killed at any moment: what was not answered is sent again, under the same action id.
class ActionService : public Vexo::Singleton<ActionService> {
 public:
  using ActionPtr = QIV::Backend::ActionPtr;
  static constexpr const char* saveFilename = "actions.dat";
  static constexpr float actionQueueExecutionDelayInSec = 0.2f;

  /// Actions that belong together. What is handed in while it lives reaches the queue file in one write, and
  /// none of it is sent before.
  class Batch {
   public:
    Batch() { ++Instance().openBatches; }
    ~Batch();
    Batch(const Batch&) = delete;
    Batch& operator=(const Batch&) = delete;
  };

  /// The first call restores the queue file and starts the pump, which runs one waiting action at a time for
  /// each server.
  void Init();
  /// Now, beside whatever runs; into the queue when it can't start yet.
  void ExecuteImmediate(const ActionPtr& action);
  /// Now, out of turn and whatever the state of the network. For an action that fails by itself offline.
  void ExecuteOutOfTurn(const ActionPtr& action);
  void EnqueueAction(const ActionPtr& action);
  /// After a login: runs all that waits now, without delays, and tells whether anything ran. What can't
  /// execute stays in the queue, and so does what has no answer after `longestWait` seconds.
  void FlushActionQueue(std::function<void(bool hasFlushed)> onFlushComplete,
                        double longestWait = std::numeric_limits<double>::infinity());
  /// After a login: lays aside what waits for another account, in the queue file too, until that one logs in
  /// again, and takes back what was laid aside for this one. The pump does the same by itself.
  void FollowAccount();

  /// One of exactly this class waits.
  template <class T>
  bool IsInQueue() const {
    return FindWaiting(typeid(T)) != nullptr;
  }
  /// The first of this account that waits, else the first that runs.
  template <class T>
  const T* FindUnanswered(std::string_view accountId) const {
    for (const auto& actions : {Waiting<T>(), Running<T>()})
      for (const T* action : actions)
        if (AccountOf(*action) == accountId) return action;
    return nullptr;
  }
  /// Those of exactly this class that wait are not sent any more.
  template <class T>
  void Drop() {
    const auto isOfClass = [](const ActionPtr& place) {
      const Action& waiting = *place;
      return typeid(waiting) == typeid(T);
    };
    fileIsStale |= std::erase_if(actionQueue, isOfClass) > 0;
  }
  /// All of exactly this class that wait.
  template <class T>
  std::vector<const T*> Waiting() const {
    return OfClass<T>(actionQueue);
  }
  /// All of exactly this class that were sent and are not finished yet.
  template <class T>
  std::vector<const T*> Running() const {
    return OfClass<T>(runningActions);
  }
  /// Those that wait and those that run.
  int ActionQueueCount() const { return static_cast<int>(actionQueue.size() + runningActions.size()); }
  /// The backend has heard all that it is to hear, whatever the level server does.
  bool IsBackendUpToDate() const;
  /// The backend's balances and items are behind those of the game. `answered` is a change whose own answer
  /// is just being taken in.
  bool HasPendingInventoryChanges(const QIV::Backend::ActionBaseGeneric* answered = nullptr) const;
  /// One that ended since has overtaken a change that still runs, whose answer may hold the balance from before.
  bool HasOvertakenInventoryChange() const;
  /// In this run.
  int EndedInventoryChanges() const { return endedInventoryChanges; }
  /// The names of the waiting actions, one a line.
  std::string GetActionQueueEntriesAsString() const;

  bool IsQueueProcessingPaused() const { return isQueueProcessingPaused; }
  void SetQueueProcessingPaused(bool value) { isQueueProcessingPaused = value; }

  /// Brings the queue file up to date. False when there is nothing to keep, or it can't be written.
  bool Save();
  /// The same, if anything has changed: for a caller that writes a file that must not be ahead of this one.
  void SaveChanges() {
    if (fileIsStale) Save();
  }
  /// At quit: saves, and stops if something was saved.
  void Destroy();

 private:
  using Action = QIV::Backend::ActionBaseGeneric;
  friend class QIV::Backend::ActionBaseGeneric;

  // ---- from the actions
  void Finished(const Action& action);
  void PutBack(const ActionPtr& action);
  void ReportError(const Action& action, const std::string& text) const;

  static const std::string& AccountOf(const Action& action) { return action.accountId; }
  template <class T>
  static std::vector<const T*> OfClass(const std::vector<ActionPtr>& actions) {
    std::vector<const T*> found;
    for (const ActionPtr& place : actions)
      if (const Action& action = *place; typeid(action) == typeid(T))
        found.push_back(static_cast<const T*>(&action));
    return found;
  }
  void Adopt(Action& action);
  void AddToQueue(const ActionPtr& action);
  const ActionPtr* FindWaiting(const std::type_info& type) const;
  std::uint64_t& NewestOverride(const Action& action);
  /// A newer one counts in its place.
  bool IsOverridden(const Action& action);
  /// It was made for another account than the one that plays.
  bool IsForeign(const Action& action) const;
  void LayAside(const ActionPtr& action);
  /// The action that the queue file would bring back: for a continue's order another one.
  static ActionPtr AsRestored(const ActionPtr& action);
  bool CanStart(const Action& action) const;
  const Action*& PumpedAction(const Action& ofServer) { return pumpedActions[ofServer.IsForLevelServer()]; }
  void TakeOutOfRunning(const Action& action);
  Engine::Routine ExecuteQueuedActions();
  void Pump();
  bool ExecuteNextActionInQueue();
  void EndFlushIfDone();
  void Restore();
  bool RestoreFrom(const std::string& path);

  std::vector<ActionPtr> actionQueue, runningActions;
  std::vector<ActionPtr> laidAside;  // of other accounts; no listener waits for these
  std::string account;               // to which the queue belongs; empty before the first login of all
  /// For the backend and for the level server. While it runs, the pump starts changes of the inventory alone.
  const Action* pumpedActions[2] = {};
  std::uint64_t lastSequence = 0;
  /// The sequence, for each class that overrides, and each account.
  std::map<std::pair<std::type_index, std::string>, std::uint64_t> newestOverrides;
  std::function<void(bool)> onFlushCompleteCallback;
  double endOfPatience = 0;  // with the flush
  Engine::RoutineHandle routine;
  bool isServiceRunning = false, isQueueProcessingPaused = false, isPumping = false, hasFlushed = false;
  bool fileIsStale = false;
  std::optional<double> nextTryToSave;  // after a write that has failed
  int openBatches = 0, endedInventoryChanges = 0;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::ActionService;
}
