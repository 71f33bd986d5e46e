#include "game/backend/queue/action_service.h"

#include <algorithm>

#include "engine/scene/frame.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "game/backend/queue/action_factory.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/util/json_digest.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::service {

using QIV::Backend::BackendClient;

namespace {
constexpr int queueFileVersion = 1;
constexpr std::size_t largestQueueFile = 16 << 20;  // bytes; enough for months of play without a network
constexpr double secondsBetweenTriesToSave = 10;

struct QueueFileEntry {
  static void Describe(Engine::Description<QueueFileEntry>& d) {
    using E = QueueFileEntry;
    d.Fields<&E::type, &E::actionId, &E::accountId, &E::record>();
  }
  std::string type, actionId, accountId, record;
};

struct QueueFile {
  static void Describe(Engine::Description<QueueFile>& d) {
    d.Fields<&QueueFile::version, &QueueFile::actions>();
  }
  int version = 0;
  std::vector<QueueFileEntry> actions;
};

std::string QueueFilePath() { return Engine::Files::DataFolder() + '/' + ActionService::saveFilename; }

/// Before the first login since the start of the game, returns the account of the last session.
std::string CurrentAccountId() {
  const std::string& ofSession = BackendClient::Instance().PlayFabId();
  return ofSession.empty() ? Engine::Settings::Text("PlayfabId") : ofSession;
}
}  // namespace

ActionService::Batch::~Batch() {
  ActionService& queue = Instance();
  if (--queue.openBatches > 0) return;
  queue.SaveChanges();
  queue.Pump();
}

void ActionService::Init() {
  if (isServiceRunning) return;
  isServiceRunning = true;
  account = CurrentAccountId();
  Restore();
  if (actionQueue.empty())
    Engine::Log::Info("[ActionService.Init] Action Queue is Null, creating Empty Queue.");
  routine = Vexo::ServiceLocator::GetRoutineService()->StartRoutine(ExecuteQueuedActions());
}

void ActionService::ExecuteImmediate(const ActionPtr& action) {
  if (!action) return;
  Adopt(*action);
  if (!CanStart(*action)) return EnqueueAction(action);
  runningActions.push_back(action);
  if (action->IsPersisted()) Save();
  action->Execute();
}

void ActionService::ExecuteOutOfTurn(const ActionPtr& action) {
  Adopt(*action);
  runningActions.push_back(action);
  action->Execute();
}

void ActionService::EnqueueAction(const ActionPtr& action) {
  if (!action) return;
  if (!isServiceRunning)
    return Platform::ReportCrash(
        "ActionService.EnqueueAction exception",
        "Tried to add " + action->GetName() + " to the action queue but the actionQueue was null");
  Adopt(*action);
  AddToQueue(action);
  fileIsStale |= action->IsPersisted();
  if (action->IsPersisted() && openBatches == 0) Save();
}

void ActionService::FlushActionQueue(std::function<void(bool)> onFlushComplete, double longestWait) {
  onFlushCompleteCallback = std::move(onFlushComplete);
  flushDeadline = Engine::Frame::Time() + longestWait;
  hasFlushed = false;
  FollowAccount();
  for (const ActionPtr& action : actionQueue) {
    action->holdsUpFlush = !action->IsForLevelServer();
    action->setDelay(0);
  }
  for (const ActionPtr& action : runningActions) {
    action->holdsUpFlush =
        action->IsPersisted() && action->NeedsPlayFabLogin() && !action->IsForLevelServer();
    hasFlushed |= action->holdsUpFlush;
  }
  Pump();
}

void ActionService::FollowAccount() {
  const std::string& ofSession = BackendClient::Instance().PlayFabId();
  if (ofSession.empty() || ofSession == account) return;
  account = ofSession;
  std::vector<ActionPtr> all = std::exchange(laidAside, {});
  all.insert(all.end(), actionQueue.begin(), actionQueue.end());
  actionQueue.clear();
  for (const ActionPtr& action : all) {
    // Two kinds of actions now belong to this account: those from before the very first login, and those that
    // can be sent for any account.
    if (action->accountId.empty() || action->IsForAnyAccount()) {
      action->accountId = account;
      if (action->OverrideExistingActionOnEnqueue()) NewestOverride(*action) = action->sequence;
    }
    IsForeign(*action) ? LayAside(action) : actionQueue.push_back(action);
  }
}

bool ActionService::HasPendingInventoryChanges(const Action* answered) const {
  return std::ranges::any_of(actionQueue, &Action::ChangesInventory) ||
         std::ranges::any_of(runningActions, [&](const ActionPtr& action) {
           return action.get() != answered && action->ChangesInventory();
         });
}

bool ActionService::HasOvertakenInventoryChange() const {
  return std::ranges::any_of(runningActions, [&](const ActionPtr& action) {
    return action->ChangesInventory() && action->changesBefore != endedInventoryChanges;
  });
}

bool ActionService::IsBackendUpToDate() const {
  return std::ranges::all_of(actionQueue, &Action::IsForLevelServer) &&
         std::ranges::all_of(runningActions, &Action::IsForLevelServer);
}

std::string ActionService::GetActionQueueEntriesAsString() const {
  std::string names;
  for (const ActionPtr& action : actionQueue) names += action->GetName() + '\n';
  return names;
}

bool ActionService::Save() {
  if (!isServiceRunning) return false;  // the file has not been read yet
  std::vector<ActionPtr> actions = runningActions;
  actions.insert(actions.end(), actionQueue.begin(), actionQueue.end());
  actions.insert(actions.end(), laidAside.begin(), laidAside.end());
  std::ranges::sort(actions, {}, [](const ActionPtr& action) { return action->sequence; });
  try {
    QueueFile file{queueFileVersion, {}};
    for (const ActionPtr& action : actions)
      if (auto record = action->GetActionVO())
        file.actions.push_back({record->type, action->actionId, action->accountId, std::move(record->json)});
    fileIsStale = false;
    nextTryToSave.reset();
    if (file.actions.empty()) {
      if (!Engine::Files::Delete(QueueFilePath()) && !actions.empty())
        Engine::Log::Info("<b><color=fuchsia>Nothing Saved, No Actions Found.</color></b>");
      return false;
    }
    std::string json = Engine::ToJsonText(file);
    lib::util::JsonDigest::Append(json);
    if (Engine::Files::WriteKeepingOlderCopy(QueueFilePath(), json)) return true;
    nextTryToSave = Engine::Frame::Time() + secondsBetweenTriesToSave;
    const std::string reason = "FileStream is NULL, Unable to Open File: " + QueueFilePath();
    Platform::ReportCrash("ActionService.Save filestream is NULL", reason);
    Engine::Log::Error("[ActionService.SaveQueue] " + reason);
  } catch (const std::exception& fault) {
    Platform::ReportCrash("ActionService.Save exception", fault.what(), Engine::StackOfThrow());
    Engine::Log::Exception(this);
  }
  return false;
}

void ActionService::Destroy() {
  if (!Save()) return;
  isServiceRunning = false;
  actionQueue.clear();
  runningActions.clear();
  laidAside.clear();
  std::ranges::fill(pumpedActions, nullptr);
  Engine::Routines::Running().Stop(routine);
}

void ActionService::Finished(const Action& action) {
  // The queue file is written later. If the game is killed before that, the action is sent again, but the
  // backend carries it out only once.
  fileIsStale |= action.IsPersisted();
  endedInventoryChanges += action.ChangesInventory();
  TakeOutOfRunning(action);
  Pump();
}

void ActionService::PutBack(const ActionPtr& action) {
  TakeOutOfRunning(*action);
  FollowAccount();
  if (action->sequence == 0)  // the action was executed without the queue
    EnqueueAction(action);
  else if (isServiceRunning && IsForeign(*action))
    LayAside(action);
  else if (isServiceRunning && !IsOverridden(*action))
    actionQueue.push_back(action);
  Pump();
}

void ActionService::ReportError(const Action& action, const std::string& text) const {
  if (action.startedByPump) Platform::ReportCrash("ActionService " + action.GetName() + " error", text);
}

void ActionService::Adopt(Action& action) {
  if (action.sequence != 0) return;
  action.sequence = ++lastSequence;
  if (action.accountId.empty()) action.accountId = CurrentAccountId();
  if (action.OverrideExistingActionOnEnqueue()) NewestOverride(action) = action.sequence;
}

void ActionService::AddToQueue(const ActionPtr& action) {
  const Action& added = *action;
  for (ActionPtr& place : actionQueue) {
    Action& waiting = *place;
    if (typeid(waiting) != typeid(added) || waiting.accountId != added.accountId) continue;
    if (added.OverrideExistingActionOnEnqueue()) {
      action->holdsUpFlush = waiting.holdsUpFlush;
      place = action;
      return;
    }
    if (added.CombineExistingActionsOnEnqueue() && !added.mayHaveBeenSent && !waiting.mayHaveBeenSent)
      return waiting.CombineAction(added);
  }
  actionQueue.push_back(action);
}

const ActionService::ActionPtr* ActionService::FindWaiting(const std::type_info& type) const {
  for (const ActionPtr& place : actionQueue)
    if (const Action& waiting = *place; typeid(waiting) == type) return &place;
  return nullptr;
}

std::uint64_t& ActionService::NewestOverride(const Action& action) {
  return newestOverrides[{typeid(action), action.accountId}];
}

bool ActionService::IsOverridden(const Action& action) {
  return action.OverrideExistingActionOnEnqueue() && NewestOverride(action) > action.sequence;
}

bool ActionService::IsForeign(const Action& action) const {
  return action.NeedsPlayFabLogin() && !action.IsForAnyAccount() && !action.accountId.empty() &&
         !account.empty() && action.accountId != account;
}

/// Keeps another account's action until that account logs in again. Drops it if it isn't persisted.
void ActionService::LayAside(const ActionPtr& action) {
  if (!action->IsPersisted() || IsOverridden(*action)) return;
  action->Clear(/*force=*/true);
  action->holdsUpFlush = false;
  laidAside.push_back(AsRestored(action));
}

ActionService::ActionPtr ActionService::AsRestored(const ActionPtr& action) {
  const auto record = action->GetActionVO();
  if (!record) return action;
  const ActionPtr restored = util::ActionFactory::CreateActionForVO(*record);
  if (restored->GetName() == action->GetName()) return action;
  restored->actionId = action->actionId;
  restored->accountId = action->accountId;
  restored->sequence = action->sequence;
  return restored;
}

bool ActionService::CanStart(const Action& action) const {
  if (openBatches > 0 || action.IsDelayed() || !action.CanExecute()) return false;
  if (!action.ChangesInventory()) return true;
  const auto comesFirst = [&](const ActionPtr& other) {
    return other->ChangesInventory() && other->sequence < action.sequence;
  };
  return std::ranges::none_of(runningActions, &Action::ChangesInventory) &&
         std::ranges::none_of(actionQueue, comesFirst);
}

void ActionService::TakeOutOfRunning(const Action& action) {
  if (const Action*& pumped = PumpedAction(action); pumped == &action) pumped = nullptr;
  std::erase_if(runningActions, [&](const ActionPtr& running) { return running.get() == &action; });
}

Engine::Routine ActionService::ExecuteQueuedActions() {
  for (;;) {
    Pump();
    // The last write may have failed after its return.
    if (!nextTryToSave && Engine::Files::HasFailedToSave())
      nextTryToSave = Engine::Frame::Time() + secondsBetweenTriesToSave;
    fileIsStale |= nextTryToSave && Engine::Frame::Time() >= *nextTryToSave;
    SaveChanges();
    co_await Engine::Seconds(actionQueueExecutionDelayInSec);
  }
}

/// A loop, as recursion could overflow the stack: many actions in a row may finish immediately.
void ActionService::Pump() {
  if (isPumping) return;
  isPumping = true;
  while (!isQueueProcessingPaused && ExecuteNextActionInQueue()) continue;
  isPumping = false;
  EndFlushIfDone();
}

bool ActionService::ExecuteNextActionInQueue() {
  FollowAccount();
  fileIsStale |=
      std::erase_if(actionQueue, [&](const ActionPtr& action) { return IsOverridden(*action); }) > 0;
  // Inventory changes don't wait for other kinds of actions, because the player may be waiting for a
  // purchase.
  const auto next = std::ranges::find_if(actionQueue, [&](const ActionPtr& action) {
    return (!PumpedAction(*action) || action->ChangesInventory()) && CanStart(*action);
  });
  if (next == actionQueue.end()) return false;
  const ActionPtr action = *next;
  actionQueue.erase(next);
  runningActions.push_back(action);
  if (const Action*& pumped = PumpedAction(*action); !pumped) pumped = action.get();
  action->startedByPump = true;
  hasFlushed |= action->holdsUpFlush;
  try {
    action->Execute();
  } catch (const std::exception& fault) {
    Platform::ReportCrash(fault.what(), action->GetName(), Engine::StackOfThrow());
  }
  return true;
}

void ActionService::EndFlushIfDone() {
  if (!onFlushCompleteCallback) return;
  const auto runs = [](const ActionPtr& action) { return action->holdsUpFlush; };
  const auto willRun = [](const ActionPtr& action) { return action->holdsUpFlush && action->CanExecute(); };
  const bool isDone =
      std::ranges::none_of(runningActions, runs) && std::ranges::none_of(actionQueue, willRun);
  if (!isDone && Engine::Frame::Time() < flushDeadline) return;
  const auto callback = std::exchange(onFlushCompleteCallback, {});
  Engine::Guarded(this, [&] { callback(hasFlushed); });
}

void ActionService::Restore() {
  const std::string path = QueueFilePath();
  if (!Engine::Files::Exists(path) || RestoreFrom(path)) return;
  // Keep the damaged file: somebody may want to repair it.
  if (const auto damaged = Engine::Files::Read(path)) Engine::Files::Write(path + ".broken", *damaged);
  const std::string older = Engine::Files::OlderCopy(path);
  // Replace the damaged file, or the next save would keep it as the older copy.
  if (Engine::Files::Exists(older) && Engine::Files::Rename(older, path)) RestoreFrom(path);
}

/// Restores all actions of the file. If that fails, restores none and returns false.
bool ActionService::RestoreFrom(const std::string& path) {
  try {
    const auto text = Engine::Files::Read(path);
    if (!text) throw std::runtime_error(path + " can't be read");
    if (text->size() > largestQueueFile) throw std::runtime_error("the queue file is too large");
    lib::util::JsonDigest::Check(*text);
    QueueFile file;
    Engine::FromJsonText(file, *text);
    if (file.version != queueFileVersion)
      throw std::runtime_error("expected version " + std::to_string(queueFileVersion) +
                               " of the queue file, got " + std::to_string(file.version));
    std::vector<ActionPtr> restored;
    for (QueueFileEntry& entry : file.actions) {
      if (entry.actionId.empty()) throw std::runtime_error("an action in the queue file has no id");
      // Older versions stored a purchase of more shots as an ordinary purchase. AsRestored converts it.
      Action& action = *restored.emplace_back(AsRestored(util::ActionFactory::CreateActionForVO(
          QIV::Backend::SerializedActionVO{entry.type, entry.record})));
      action.actionId = std::move(entry.actionId);
      action.accountId = std::move(entry.accountId);
      action.mayHaveBeenSent = true;
    }
    for (const ActionPtr& action : restored) {
      Adopt(*action);
      IsForeign(*action) ? LayAside(action) : AddToQueue(action);
    }
    return true;
  } catch (const std::exception& fault) {
    Platform::ReportCrash("ActionService.Init exception", fault.what(), Engine::StackOfThrow());
    Engine::Log::Warning(std::string("[ActionService.Init] no actions are restored: ") + fault.what());
    return false;
  }
}

}  // namespace com::kvib::qiv::service
