// Every call to the backend is an object of its own, an action.
//
//   auto action = std::make_shared<PlayFabAddCoinsAction>(PlayFabAddCoinsVO{10});
//   action->OnDone().RegisterListener([](bool status, int balance) { … });
//   ActionService::Instance().ExecuteImmediate(action);
//
// A new one derives from ActionBase or PersistedAction, sends its request in Send, and ends each run with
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
// Callers name an action and its record without their address.
using namespace com::kvib::qiv::action;
using namespace com::kvib::qiv::action::vo;
}  // namespace QIV

namespace QIV::Backend {

/// An action's request record, as the queue file holds it.
struct SerializedActionVO {
  std::string type, json;
};

/// What the queue knows of an action. Always owned by a shared pointer: a request on its way keeps it alive.
class ActionBaseGeneric : public std::enable_shared_from_this<ActionBaseGeneric> {
 public:
  using Callback = std::function<void()>;
  virtual ~ActionBaseGeneric() = default;

  // ---- for callers
  /// Not called while a retry is due.
  void RegisterErrorEvent(std::function<void(const std::string&)> callback) {
    onError.RegisterListener(std::move(callback));
  }
  void RegisterErrorEvent(const Engine::Listener<const std::string&>& listener) {
    onError.RegisterListener(listener);
  }
  void UnregisterErrorEvent(const Engine::Listener<const std::string&>& listener) {
    onError.DeregisterListener(listener);
  }
  /// A sending has failed, and the action is back in the queue.
  void RegisterOnTimeoutCallback(Callback callback) { OnTimedOut.RegisterListener(std::move(callback)); }
  /// For listeners that don't need the payload.
  virtual void RegisterOnDoneCallback(Callback callback) = 0;
  /// Forgets all listeners. Without force, not while it has retries left.
  void Clear(bool force);

  /// Sends the request now, past the queue. What Send throws ends the run and is thrown on.
  void Execute();

  // ---- how the queue treats it
  /// The full name of its class.
  std::string GetName() const;
  virtual bool NeedsPlayFabLogin() const { return true; }
  bool IsOffline() const;
  virtual bool CanExecute() const { return !IsOffline(); }
  /// BackendService::Execute starts it at once.
  virtual bool Prioritize() const { return false; }
  /// BackendService::GetAction may make one.
  virtual bool IsStandalone() const { return false; }
  /// Only the newest of its class counts: it takes the place of a waiting one.
  virtual bool OverrideExistingActionOnEnqueue() const { return false; }
  /// A waiting one of its class takes it in, with CombineAction.
  virtual bool CombineExistingActionsOnEnqueue() const { return false; }
  virtual void CombineAction(const ActionBaseGeneric&) {}
  /// It changes currencies or items. Such actions reach the backend one by one and in their order, so that
  /// nothing is spent there before it was earned, and no older balance replaces a newer one.
  virtual bool ChangesInventory() const { return false; }
  /// It only asks: the request carries no action id.
  virtual bool IsReadOnly() const { return false; }
  /// After a change of account it is sent for the new one. All others are for the account that made them.
  virtual bool IsForAnyAccount() const { return IsReadOnly(); }
  /// No login, no other action and no change of account waits for such an answer.
  virtual bool IsForLevelServer() const { return false; }
  /// It outlives the process in the queue file, as GetActionVO gives it.
  virtual bool IsPersisted() const { return false; }
  virtual std::optional<SerializedActionVO> GetActionVO() const { return {}; }

  // ---- declared for callers: the queue consults none of these
  virtual bool AllowMultipleInstances() const { return false; }
  virtual bool IsQueueable() const { return true; }
  /// Seconds. Requests end by BackendClient::RequestTimeoutMs whatever it is.
  void SetTimeout(int seconds) { timeout = seconds; }
  int GetTimeout() const { return timeout; }
  /// For a caller that gives up waiting for a running action. Throws unless its class has a rule for that.
  virtual void OnTimeout();

  /// Of real time. The queue doesn't start it while it is delayed.
  void setDelay(float seconds);
  bool IsDelayed() const;
  /// The same for every sending, also after a restart: the backend carries out each id once.
  const std::string& ActionId() const { return actionId; }

 protected:
  ActionBaseGeneric();

  /// False when no request went out: the action is finished then.
  virtual bool Send() = 0;
  virtual void OnClear() {}
  virtual void ClearDoneListeners() = 0;

  /// What `onResult` throws fails the action. An error goes to OnPlayFabError.
  void Call(std::string_view operation, Engine::Json request, BackendClient::OnResult onResult);
  /// A script error, or an answer without a function result, goes to OnScriptError.
  void CallScript(std::string_view function, const Engine::Json& parameter,
                  BackendClient::OnScriptResult onResult);
  /// A plain GET, for the level server.
  void Get(const std::string& address, std::function<void(const Engine::HttpReply&)> onReply);
  /// Any other request that does not go to the backend.
  void Request(Engine::HttpCall call, std::function<void(const Engine::HttpReply&)> onReply);
  /// By default HandlePlayFabActionError.
  virtual void OnPlayFabError(const PlayFabError& error) { HandlePlayFabActionError(error); }
  /// The shared policy: a temporary failure is retried without limit, a lost session after a new login, and
  /// anything else fails the action.
  void HandlePlayFabActionError(const PlayFabError& error);
  /// After a refusal because the session is lost.
  static void RenewSession();
  /// `error` is empty when only the function result is missing.
  virtual void OnScriptError(const std::string& error);

  // ---- the ends of a run, beside Succeed
  void Fail(const std::string& text);
  /// Back into the queue, with a delay that doubles each time.
  void Retry();
  /// Calls the timeout listeners too.
  void RetryAfterTimeout();
  void Finish();
  /// Ends the run without an outcome. Its listeners are forgotten unless it has retries left.
  void GiveUp();

  /// Sendings left, for actions that count them.
  int retry = 0;
  int timeout = 0;
  ActionListeners<const std::string&> onError;
  ActionListeners<> OnTimedOut;

 private:
  friend class com::kvib::qiv::service::ActionService;
  void BackOff();
  void Answered(const Callback& takeAnswer);

  std::string actionId;
  std::string accountId;       // of the player for whom it was made
  std::uint64_t sequence = 0;  // counts the actions in the order in which the queue first saw them
  double delayedStart = 0;
  int failedSendings = 0;
  int changesBefore = 0;  // ActionService::EndedInventoryChanges at its first sending in this run
  bool isRunning = false;
  bool startedByPump = false;
  bool mayHaveBeenSent = false;  // its record must not change any more: the backend may know its id
  bool holdsUpFlush = false;
};

using ActionPtr = std::shared_ptr<ActionBaseGeneric>;

/// An action whose done listeners get these values.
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
    Finish();
  }

 private:
  void ClearDoneListeners() override { onDone.Clear(); }
  DoneListeners onDone;
};

/// An action that waits in the queue file until the backend has answered. Its record is a described one,
/// names it as `Action`, and is registered with the ActionFactory.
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
