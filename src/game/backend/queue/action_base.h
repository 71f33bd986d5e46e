// Every call to the backend is an object of its own, an action.
//
//   auto action = std::make_shared<PlayFabAddCoinsAction>(PlayFabAddCoinsVO{10});
//   action->OnDone().RegisterListener([](bool status, int balance) { … });
//   ActionService::Instance().ExecuteImmediate(action);
//
// A new action derives from ActionBase or PersistedAction, sends its request in Send, and ends each run with
// one of Succeed, Fail and Retry.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>

#include "engine/describe/description.h"
#include "game/backend/backend_client.h"
#include "game/backend/queue/action_listeners.h"

namespace Engine {
struct HttpCall;
}
namespace com::kvib::qiv::service {
class ActionService;
}
namespace com::kvib::qiv::action::vo {}

namespace QIV {
// Lets callers name actions and their records without the namespace.
using namespace com::kvib::qiv::action;
using namespace com::kvib::qiv::action::vo;
}  // namespace QIV

namespace QIV::Backend {

/// An action as the queue file stores it.
struct SerializedActionVO {
  std::string type, json;
};

/// The part of an action that the queue sees. Always owned by a shared pointer: a pending request keeps it
/// alive.
class ActionBaseGeneric : public std::enable_shared_from_this<ActionBaseGeneric> {
 public:
  using Callback = std::function<void()>;
  virtual ~ActionBaseGeneric() = default;

  // ---- for callers
  /// `callback` isn't called for errors that lead to a retry.
  void RegisterErrorEvent(std::function<void(const std::string&)> callback) {
    onError.RegisterListener(std::move(callback));
  }
  void RegisterErrorEvent(const Engine::Listener<const std::string&>& listener) {
    onError.RegisterListener(listener);
  }
  void UnregisterErrorEvent(const Engine::Listener<const std::string&>& listener) {
    onError.DeregisterListener(listener);
  }
  /// `callback` is called when NotifyAndRetry sends the action again.
  void RegisterOnTimeoutCallback(Callback callback) { OnTimedOut.RegisterListener(std::move(callback)); }
  /// For listeners that don't need the payload.
  virtual void RegisterOnDoneCallback(Callback callback) = 0;
  /// Removes all listeners. Without `force`, does nothing while retries are left.
  void Clear(bool force);

  /// Sends the request now, bypassing the queue. If Send throws an exception, the action ends, and the
  /// exception is rethrown.
  void Execute();

  // ---- how the queue treats the action
  /// The full name of the action's class.
  std::string GetName() const;
  virtual bool NeedsPlayFabLogin() const { return true; }
  bool IsOffline() const;
  virtual bool CanExecute() const { return !IsOffline(); }
  /// Whether BackendService::Execute starts the action immediately.
  virtual bool Prioritize() const { return false; }
  /// Whether BackendService::GetAction can create actions of this class.
  virtual bool IsStandalone() const { return false; }
  /// Whether a new action replaces a waiting one of the same class.
  virtual bool OverrideExistingActionOnEnqueue() const { return false; }
  /// Whether the queue merges a new action into a waiting one of the same class, with CombineAction.
  virtual bool CombineExistingActionsOnEnqueue() const { return false; }
  virtual void CombineAction(const ActionBaseGeneric&) {}
  /// Whether the action changes currencies or items. Such actions reach the backend one by one and in order,
  /// so that nothing is spent there before it was earned, and no older balance replaces a newer one.
  virtual bool ChangesInventory() const { return false; }
  /// Whether the action changes nothing on the backend. Its request then has no action id.
  virtual bool IsReadOnly() const { return false; }
  /// Whether the action is still sent after the player has changed to another account. Other actions are sent
  /// only for the account that added them.
  virtual bool IsForAnyAccount() const { return IsReadOnly(); }
  /// Whether the action goes to the level server. No login, account switch or backend action waits for it.
  virtual bool IsForLevelServer() const { return false; }
  /// Whether the queue file keeps the action across restarts, in the form that GetActionVO returns.
  virtual bool IsPersisted() const { return false; }
  virtual std::optional<SerializedActionVO> GetActionVO() const { return {}; }

  // ---- declared for callers: the queue consults none of these
  virtual bool AllowMultipleInstances() const { return false; }
  virtual bool IsQueueable() const { return true; }
  /// In seconds. The value is stored but has no effect: requests end after BackendClient::RequestTimeoutMs.
  void SetTimeout(int seconds) { timeout = seconds; }
  int GetTimeout() const { return timeout; }
  /// Acts as if the running request had timed out: tries again or gives up. Throws in classes that don't
  /// override it.
  virtual void OnTimeout();

  /// The queue doesn't start the action until this much real time has passed.
  void setDelay(float seconds);
  bool IsDelayed() const;
  /// Stays the same when the action is sent again, even after a restart. So the backend carries out each
  /// action only once.
  const std::string& ActionId() const { return actionId; }

 protected:
  ActionBaseGeneric();

  /// Sends the request. If there is nothing to send or no answer to wait for, calls EndSilently or Fail.
  virtual void Send() = 0;
  virtual void OnClear() {}
  virtual void ClearDoneListeners() = 0;

  /// Calls `onResult` or, after an error, OnPlayFabError. If `onResult` throws, the action fails.
  void Call(std::string_view operation, Engine::Json request, BackendClient::OnResult onResult);
  /// A script error, or an answer without a function result, goes to OnScriptError.
  void CallScript(std::string_view function, const Engine::Json& parameter,
                  BackendClient::OnScriptResult onResult);
  /// A plain GET, for the level server.
  void Get(const std::string& address, std::function<void(const Engine::HttpReply&)> onReply);
  /// Any other request that does not go to the backend.
  void Request(Engine::HttpCall call, std::function<void(const Engine::HttpReply&)> onReply);
  virtual void OnPlayFabError(const PlayFabError& error) { HandlePlayFabActionError(error); }
  /// After a temporary failure, tries again, as often as needed. If the session was lost, logs in and tries
  /// again. Any other error fails the action.
  void HandlePlayFabActionError(const PlayFabError& error);
  static void RenewSession();
  /// Called after a script error, or with an empty `error` if the script has returned nothing.
  virtual void OnScriptError(const std::string& error);

  // ---- a run ends with Succeed, or with one of these
  void Fail(const std::string& text);
  /// Puts the action back into the queue, with a delay that doubles each time, up to a limit.
  void Retry();
  /// Calls the timeout listeners, then Retry.
  void NotifyAndRetry();
  /// Ends the run without calling any listener.
  void EndSilently();
  /// Ends the run without calling any listener. If `retry` is 0, also removes the listeners.
  void GiveUp();

  /// The remaining retries. Only some actions count them.
  int retry = 0;
  int timeout = 0;
  ActionListeners<const std::string&> onError;
  ActionListeners<> OnTimedOut;

 private:
  friend class com::kvib::qiv::service::ActionService;
  void RetryAfterTemporaryFailure();
  void RequeueWithDelay();
  void RunOrFail(const Callback& handleAnswer);

  std::string actionId;
  std::string accountId;       // the player's account; empty before the very first login
  std::uint64_t sequence = 0;  // numbers the actions in the order in which they were added
  double delayedStart = 0;
  int failedAttempts = 0;
  /// The value of ActionService::InventoryVersion when this action was first sent.
  int inventoryVersion = 0;
  bool isRunning = false;
  bool wasStartedFromQueue = false;
  bool mayHaveBeenSent = false;   // if true, the queue doesn't merge other actions into this one
  bool isAwaitedByLogin = false;  // see ActionService::FlushActionQueue
};

using ActionPtr = std::shared_ptr<ActionBaseGeneric>;

/// An action that passes values of these types to the listeners of OnDone().
template <class... Payload>
class ActionBase : public ActionBaseGeneric {
  template <class T>
  using Argument = std::conditional_t<std::is_scalar_v<T>, T, const T&>;

 public:
  using DoneListeners = ActionListeners<Argument<Payload>...>;
  DoneListeners& OnDone() { return onDone; }
  void RegisterOnDoneCallback(Callback callback) override {
    if (callback)
      onDone.RegisterListener([callback = std::move(callback)](Argument<Payload>...) { callback(); });
  }

 protected:
  void Succeed(Argument<Payload>... payload) {
    onDone.CallListeners(payload...);
    EndSilently();
  }

 private:
  void ClearDoneListeners() override { onDone.Clear(); }
  DoneListeners onDone;
};

/// An action that stays in the queue file until the backend has answered. Register its record class `VO` with
/// the ActionFactory. `VO` needs a function Describe, and an alias `Action` for the action's class.
template <class VO, class... Payload>
class PersistedAction : public ActionBase<Payload...> {
 public:
  explicit PersistedAction(VO record) : record(std::move(record)) {}
  const VO& Record() const { return record; }
  bool IsPersisted() const override { return true; }
  std::optional<SerializedActionVO> GetActionVO() const override {
    return SerializedActionVO{std::string(Engine::ClassOf<VO>().name), Engine::ToJsonText(record)};
  }

 protected:
  VO record;
};

}  // namespace QIV::Backend
