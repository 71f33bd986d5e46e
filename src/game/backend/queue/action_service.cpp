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
constexpr std::size_t maxQueueFileBytes = 16 << 20;  // enough for months of play without a network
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

/// Throws if the file can't be read, is damaged or has another version.
QueueFile ReadQueueFile(const std::string& path) {
  const auto text = Engine::Files::Read(path);
  if (!text) throw std::runtime_error(path + " can't be read");
  if (text->size() > maxQueueFileBytes) throw std::runtime_error("the queue file is too large");
  lib::util::JsonDigest::Check(*text);
  QueueFile file;
  Engine::FromJsonText(file, *text);
  if (file.version != queueFileVersion)
    throw std::runtime_error("expected version " + std::to_string(queueFileVersion) +
                             " of the queue file, got " + std::to_string(file.version));
  return file;
}

/// If the file can't be written, reports that and returns false.
bool WriteQueueFile(const QueueFile& file) {
  std::string json = Engine::ToJsonText(file);
  lib::util::JsonDigest::Append(json);
  if (Engine::Files::WriteKeepingOlderCopy(QueueFilePath(), json)) return true;
  const std::string reason = "FileStream is NULL, Unable to Open File: " + QueueFilePath();
  Platform::ReportCrash("ActionService.Save filestream is NULL", reason);
  Engine::Log::Error("[ActionService.SaveQueue] " + reason);
  return false;
}

/// Called when no waiting action needs to be saved. `hasTemporaryActions` is true if others are waiting.
void DeleteQueueFile(bool hasTemporaryActions) {
  const bool hadFile = Engine::Files::Delete(QueueFilePath());
  if (!hadFile && hasTemporaryActions)
    Engine::Log::Info("<b><color=fuchsia>Nothing Saved, No Actions Found.</color></b>");
}

/// Before the first login since the start of the game, returns the account of the last session.
std::string CurrentAccountId() {
  const std::string& sessionAccountId = BackendClient::Instance().PlayFabId();
  return sessionAccountId.empty() ? Engine::Settings::Text("PlayfabId") : sessionAccountId;
}
}  // namespace

ActionService::Batch::~Batch() {
  ActionService& queue = Instance();
  if (--queue.openBatches > 0) return;
  queue.SaveQueueFile();
  queue.StartWaitingActions();
}

void ActionService::Init() {
  if (isServiceRunning) return;
  isServiceRunning = true;
  queueAccountId = CurrentAccountId();
  Restore();
  if (actionQueue.empty())
    Engine::Log::Info("[ActionService.Init] Action Queue is Null, creating Empty Queue.");
  routine = Vexo::ServiceLocator::GetRoutineService()->StartRoutine(ExecuteQueuedActions());
}

void ActionService::ExecuteImmediate(const ActionPtr& action) {
  if (!action) return;
  AssignSequenceAndAccount(*action);
  if (!CanStart(*action)) return EnqueueAction(action);
  runningActions.push_back(action);
  if (action->IsPersisted()) Save();
  action->Execute();
}

void ActionService::ExecuteOutOfTurn(const ActionPtr& action) {
  AssignSequenceAndAccount(*action);
  runningActions.push_back(action);
  action->Execute();
}

void ActionService::EnqueueAction(const ActionPtr& action) {
  if (!action) return;
  if (!isServiceRunning)
    return Platform::ReportCrash(
        "ActionService.EnqueueAction exception",
        "Tried to add " + action->GetName() + " to the action queue but the actionQueue was null");
  AssignSequenceAndAccount(*action);
  AddToQueue(action);
  if (!action->IsPersisted()) return;
  isQueueFileOutdated = true;
  if (openBatches == 0) Save();  // else the end of the batch saves the file
}

void ActionService::FlushActionQueue(std::function<void(bool)> onFlushComplete, double longestWait) {
  onFlushCompleteCallback = std::move(onFlushComplete);
  flushDeadline = Engine::Frame::Time() + longestWait;
  SwitchToCurrentAccount();
  MarkActionsAwaitedByLogin();
  for (const ActionPtr& action : actionQueue) action->setDelay(0);  // don't wait for the time of its next try
  // `hasFlushed` tells the login whether any action was sent. Running actions were sent already. When a
  // queued one is sent, ExecuteFromQueue sets `hasFlushed` to true.
  const bool wasAnySentBefore = std::ranges::any_of(runningActions, &Action::isAwaitedByLogin);
  hasFlushed = wasAnySentBefore;
  StartWaitingActions();
}

/// The login waits for all queued actions and, of the running ones, for those that must not get lost. It
/// never waits for the level server.
void ActionService::MarkActionsAwaitedByLogin() {
  for (const ActionPtr& action : actionQueue) action->isAwaitedByLogin = !action->IsForLevelServer();
  for (const ActionPtr& action : runningActions)
    action->isAwaitedByLogin =
        action->IsPersisted() && action->NeedsPlayFabLogin() && !action->IsForLevelServer();
}

void ActionService::SwitchToCurrentAccount() {
  const std::string& sessionAccountId = BackendClient::Instance().PlayFabId();
  if (sessionAccountId.empty() || sessionAccountId == queueAccountId) return;
  queueAccountId = sessionAccountId;
  // Sort all waiting actions anew into those of the current account, and those of other accounts.
  std::vector<ActionPtr> allActions = std::exchange(otherAccountsActions, {});
  allActions.insert(allActions.end(), actionQueue.begin(), actionQueue.end());
  actionQueue.clear();
  for (const ActionPtr& action : allActions) {
    const bool isFromBeforeFirstLogin = action->accountId.empty();
    if (isFromBeforeFirstLogin || action->IsForAnyAccount()) MoveToCurrentAccount(*action);
    if (IsOfOtherAccount(*action))
      SetAsideOrDrop(action);
    else
      actionQueue.push_back(action);
  }
}

void ActionService::MoveToCurrentAccount(Action& action) {
  action.accountId = queueAccountId;
  MarkOlderActionsAsReplaced(action);  // the older ones of this account
}

bool ActionService::HasPendingInventoryChanges(const Action* answeredAction) const {
  return std::ranges::any_of(actionQueue, &Action::ChangesInventory) ||
         std::ranges::any_of(runningActions, [&](const ActionPtr& action) {
           return action.get() != answeredAction && action->ChangesInventory();
         });
}

bool ActionService::AnswerMayLackInventoryChange() const {
  return std::ranges::any_of(runningActions, [&](const ActionPtr& action) {
    return action->ChangesInventory() && action->inventoryVersion != inventoryVersion;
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

std::vector<ActionService::ActionPtr> ActionService::AllActionsInOrder() const {
  std::vector<ActionPtr> actions = runningActions;
  actions.insert(actions.end(), actionQueue.begin(), actionQueue.end());
  actions.insert(actions.end(), otherAccountsActions.begin(), otherAccountsActions.end());
  std::ranges::sort(actions, {}, [](const ActionPtr& action) { return action->sequence; });
  return actions;
}

bool ActionService::Save() {
  if (!isServiceRunning) return false;  // the file has not been read yet
  const std::vector<ActionPtr> actions = AllActionsInOrder();
  try {
    QueueFile file{queueFileVersion, {}};
    for (const ActionPtr& action : actions)
      if (auto record = action->GetActionVO())
        file.actions.push_back({record->type, action->actionId, action->accountId, std::move(record->json)});
    isQueueFileOutdated = false;
    nextTryToSave.reset();
    if (file.actions.empty()) {
      DeleteQueueFile(/*hasTemporaryActions=*/!actions.empty());
      return false;
    }
    const bool isWritten = WriteQueueFile(file);
    if (!isWritten) nextTryToSave = Engine::Frame::Time() + secondsBetweenTriesToSave;
    return isWritten;
  } catch (const std::exception& fault) {
    Platform::ReportCrash("ActionService.Save exception", fault.what(), Engine::StackOfThrow());
    Engine::Log::Exception(this);
    return false;
  }
}

void ActionService::Destroy() {
  // Without a queue file, the next start couldn't send the remaining actions. So the service continues to
  // send them until the process ends.
  const bool hasQueueFile = Save();
  if (!hasQueueFile) return;
  isServiceRunning = false;
  actionQueue.clear();
  runningActions.clear();
  otherAccountsActions.clear();
  std::ranges::fill(blockingActions, nullptr);
  Engine::Routines::Current().Stop(routine);
}

/// Called when an action has ended and won't be sent again.
void ActionService::HandleFinished(const Action& action) {
  // The queue file is written later. If the game is killed before that, the action is sent again, but the
  // backend carries it out only once.
  if (action.IsPersisted()) isQueueFileOutdated = true;
  if (action.ChangesInventory()) ++inventoryVersion;
  RemoveFromRunning(action);
  StartWaitingActions();
}

/// Called when an action has failed and will be sent again.
void ActionService::Requeue(const ActionPtr& action) {
  RemoveFromRunning(*action);
  SwitchToCurrentAccount();  // another account may have logged in since the action was sent
  // An action that was sent by its own Execute(), without this service, isn't numbered yet.
  const bool wasSentWithoutService = action->sequence == 0;
  if (wasSentWithoutService)
    EnqueueAction(action);
  else
    ReturnToQueue(action);
  StartWaitingActions();
}

/// Lets the action wait for its next try, unless it belongs to another account or was replaced.
void ActionService::ReturnToQueue(const ActionPtr& action) {
  if (!isServiceRunning) return;  // Destroy has already saved the actions that must not get lost
  if (IsOfOtherAccount(*action))
    SetAsideOrDrop(action);
  else if (!IsReplaced(*action))
    actionQueue.push_back(action);
}

void ActionService::ReportError(const Action& action, const std::string& text) const {
  if (action.wasStartedFromQueue) Platform::ReportCrash("ActionService " + action.GetName() + " error", text);
}

/// `sequence` numbers the actions in the order in which they were added.
void ActionService::AssignSequenceAndAccount(Action& action) {
  if (action.sequence != 0) return;  // already assigned
  action.sequence = ++lastSequence;
  if (action.accountId.empty()) action.accountId = CurrentAccountId();
  MarkOlderActionsAsReplaced(action);
}

/// Adds the action, or replaces or extends a waiting action of the same class, if the class asks for that.
void ActionService::AddToQueue(const ActionPtr& action) {
  const Action& newAction = *action;
  for (ActionPtr& queueEntry : actionQueue) {
    Action& waitingAction = *queueEntry;
    if (typeid(waitingAction) != typeid(newAction) || waitingAction.accountId != newAction.accountId)
      continue;
    if (newAction.OverrideExistingActionOnEnqueue()) {
      action->isAwaitedByLogin = waitingAction.isAwaitedByLogin;  // the login now waits for the new action
      queueEntry = action;
      return;
    }
    // Don't merge actions that may have been sent: the backend may already have carried them out.
    if (newAction.CombineExistingActionsOnEnqueue() && !newAction.mayHaveBeenSent &&
        !waitingAction.mayHaveBeenSent)
      return waitingAction.CombineAction(newAction);
  }
  actionQueue.push_back(action);
}

const ActionService::ActionPtr* ActionService::FindWaiting(const std::type_info& type) const {
  for (const ActionPtr& queued : actionQueue)
    if (const Action& action = *queued; typeid(action) == type) return &queued;
  return nullptr;
}

/// In some classes, a new action replaces the older ones of its account. IsReplaced then returns true for
/// them, and the queue drops them later.
void ActionService::MarkOlderActionsAsReplaced(const Action& action) {
  if (action.OverrideExistingActionOnEnqueue())
    newestOverrideSequences[{typeid(action), action.accountId}] = action.sequence;
}

bool ActionService::IsReplaced(const Action& action) {
  return action.OverrideExistingActionOnEnqueue() &&
         newestOverrideSequences[{typeid(action), action.accountId}] > action.sequence;
}

bool ActionService::IsOfOtherAccount(const Action& action) const {
  return action.NeedsPlayFabLogin() && !action.IsForAnyAccount() && !action.accountId.empty() &&
         !queueAccountId.empty() && action.accountId != queueAccountId;
}

/// Keeps another account's action until that account logs in again. Drops it if it isn't persisted.
void ActionService::SetAsideOrDrop(const ActionPtr& action) {
  if (!action->IsPersisted() || IsReplaced(*action)) return;
  action->Clear(/*force=*/true);
  action->isAwaitedByLogin = false;
  otherAccountsActions.push_back(ToActionAfterRestart(action));
}

/// Returns the action that a restart of the game would create from the queue file. This is the same action,
/// except for a purchase of more shots: PlayFabLateContinueAction replaces it.
ActionService::ActionPtr ActionService::ToActionAfterRestart(const ActionPtr& action) {
  const auto record = action->GetActionVO();
  if (!record) return action;
  const ActionPtr restored = util::ActionFactory::CreateActionForVO(*record);
  if (restored->GetName() == action->GetName()) return action;
  restored->actionId = action->actionId;
  restored->accountId = action->accountId;
  restored->sequence = action->sequence;
  return restored;
}

/// While a Batch is open, no action starts, as its actions must be saved first. An inventory change also
/// waits for all older ones.
bool ActionService::CanStart(const Action& action) const {
  if (openBatches > 0 || action.IsDelayed() || !action.CanExecute()) return false;
  if (!action.ChangesInventory()) return true;
  const auto isOlderInventoryChange = [&](const ActionPtr& other) {
    return other->ChangesInventory() && other->sequence < action.sequence;
  };
  return std::ranges::none_of(runningActions, &Action::ChangesInventory) &&
         std::ranges::none_of(actionQueue, isOlderInventoryChange);
}

void ActionService::RemoveFromRunning(const Action& action) {
  for (const Action*& blockingAction : blockingActions)
    if (blockingAction == &action) blockingAction = nullptr;
  std::erase_if(runningActions, [&](const ActionPtr& running) { return running.get() == &action; });
}

Engine::Routine ActionService::ExecuteQueuedActions() {
  for (;;) {
    StartWaitingActions();
    // Files are written in the background, so the last write may have failed only after Save returned.
    if (!nextTryToSave && Engine::Files::HasFailedToSave())
      nextTryToSave = Engine::Frame::Time() + secondsBetweenTriesToSave;
    const bool mustTryAgain = nextTryToSave && Engine::Frame::Time() >= *nextTryToSave;
    if (isQueueFileOutdated || mustTryAgain) Save();  // also clears `nextTryToSave`
    co_await Engine::Seconds(actionQueueExecutionDelayInSec);
  }
}

/// Starts all waiting actions that can start now.
void ActionService::StartWaitingActions() {
  // An action that finishes immediately calls this function again. Return then, as the loop below goes on
  // with the next action. Recursion could overflow the stack.
  if (isStartingActions) return;
  isStartingActions = true;
  while (!isQueueProcessingPaused && ExecuteNextActionInQueue()) continue;
  isStartingActions = false;
  ContinueLoginIfQueueIsSent();
}

/// Starts the first waiting action that can start now. Returns false if there is none.
bool ActionService::ExecuteNextActionInQueue() {
  SwitchToCurrentAccount();
  // Drop the actions that newer ones have replaced.
  if (std::erase_if(actionQueue, [&](const ActionPtr& action) { return IsReplaced(*action); }) > 0)
    isQueueFileOutdated = true;
  const auto next = std::ranges::find_if(
      actionQueue, [&](const ActionPtr& action) { return !MustWaitForTurn(*action) && CanStart(*action); });
  if (next == actionQueue.end()) return false;
  const ActionPtr action = *next;
  actionQueue.erase(next);
  ExecuteFromQueue(action);
  return true;
}

/// Queued actions for the same server run one after another. Inventory changes needn't wait for their turn,
/// as the player may be waiting for a purchase. CanStart only lets them wait for each other.
bool ActionService::MustWaitForTurn(const Action& action) const {
  const bool isServerBusy = blockingActions[action.IsForLevelServer()] != nullptr;
  return isServerBusy && !action.ChangesInventory();
}

/// Lets other queued actions for the same server wait until this one has ended. But if this is an inventory
/// change that has started before its turn, they keep waiting for the action that was running before.
void ActionService::LetOthersWaitFor(const Action& action) {
  const Action*& blockingAction = blockingActions[action.IsForLevelServer()];
  if (!blockingAction) blockingAction = &action;
}

void ActionService::ExecuteFromQueue(const ActionPtr& action) {
  runningActions.push_back(action);
  LetOthersWaitFor(*action);
  action->wasStartedFromQueue = true;
  if (action->isAwaitedByLogin) hasFlushed = true;  // tells the waiting login that something was sent
  try {
    action->Execute();
  } catch (const std::exception& fault) {
    Platform::ReportCrash(fault.what(), action->GetName(), Engine::StackOfThrow());
  }
}

/// After a login, FlushActionQueue lets the next step of the login wait for the queued actions. Ends this
/// wait when the backend has answered them, or when it has taken too long.
void ActionService::ContinueLoginIfQueueIsSent() {
  if (!onFlushCompleteCallback) return;
  const auto isAwaited = [](const ActionPtr& action) { return action->isAwaitedByLogin; };
  // A waiting action that can't run now, for example without a network, doesn't prolong the wait.
  const auto isAwaitedAndCanRun = [](const ActionPtr& action) {
    return action->isAwaitedByLogin && action->CanExecute();
  };
  const bool isDone = std::ranges::none_of(runningActions, isAwaited) &&
                      std::ranges::none_of(actionQueue, isAwaitedAndCanRun);
  if (!isDone && Engine::Frame::Time() < flushDeadline) return;
  const auto callback = std::exchange(onFlushCompleteCallback, {});
  Engine::CatchAndLog(this, [&] { callback(hasFlushed); });  // whether any action was sent
}

/// Restores the actions of the queue file or, if it is damaged, those of its older copy.
void ActionService::Restore() {
  const std::string path = QueueFilePath();
  if (!Engine::Files::Exists(path) || RestoreFrom(path)) return;
  // Keep the damaged file: somebody may want to repair it.
  if (const auto damaged = Engine::Files::Read(path)) Engine::Files::Write(path + ".broken", *damaged);
  const std::string olderCopy = Engine::Files::OlderCopy(path);
  // Replace the damaged file, or the next save would keep it as the older copy.
  if (Engine::Files::Exists(olderCopy) && Engine::Files::Rename(olderCopy, path)) RestoreFrom(path);
}

/// Restores all actions of the file. If that fails, restores none and returns false.
bool ActionService::RestoreFrom(const std::string& path) {
  try {
    QueueFile file = ReadQueueFile(path);
    std::vector<ActionPtr> restored;
    for (QueueFileEntry& entry : file.actions) {
      if (entry.actionId.empty()) throw std::runtime_error("an action in the queue file has no id");
      const ActionPtr stored = util::ActionFactory::CreateActionForVO({entry.type, entry.record});
      // Older versions of the game stored a purchase of more shots as an ordinary purchase.
      const ActionPtr action = ToActionAfterRestart(stored);
      action->actionId = std::move(entry.actionId);
      action->accountId = std::move(entry.accountId);
      action->mayHaveBeenSent = true;  // perhaps the game ended before the answer arrived
      restored.push_back(action);
    }
    for (const ActionPtr& action : restored) {
      AssignSequenceAndAccount(*action);  // keeps the account from the file, if there is one
      if (IsOfOtherAccount(*action))
        SetAsideOrDrop(action);
      else
        AddToQueue(action);
    }
    return true;
  } catch (const std::exception& fault) {
    Platform::ReportCrash("ActionService.Init exception", fault.what(), Engine::StackOfThrow());
    Engine::Log::Warning(std::string("[ActionService.Init] no actions are restored: ") + fault.what());
    return false;
  }
}

}  // namespace com::kvib::qiv::service
