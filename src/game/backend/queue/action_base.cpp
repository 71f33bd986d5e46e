#include "game/backend/queue/action_base.h"

#include <cmath>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/device.h"
#include "engine/system/http.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"

namespace QIV::Backend {

namespace {
constexpr float firstRetryDelay = 0.25f, longestRetryDelay = 30;  // seconds
}

ActionBaseGeneric::ActionBaseGeneric() : actionId(Engine::Crypto::Hex(Engine::Crypto::RandomBytes(16))) {}

void ActionBaseGeneric::Clear(bool force) {
  if (retry != 0 && !force) return;  // the listeners wait for the outcome of the next try
  ClearDoneListeners();
  onError.Clear();
  OnTimedOut.Clear();
  OnClear();
}

void ActionBaseGeneric::Execute() {
  const ActionPtr keptAlive = shared_from_this();  // if the action ends in Send, nobody else owns it
  isRunning = true;
  mayHaveBeenSent = true;
  // The balances in the answer may be as old as the first attempt: perhaps the backend carried out the action
  // then, and only its answer was lost. So later attempts keep the inventory's version of the first one.
  const bool isFirstAttempt = failedAttempts == 0;
  if (isFirstAttempt) inventoryVersion = ActionService::Instance().InventoryVersion();
  try {
    Send();
  } catch (...) {
    EndSilently();
    throw;
  }
}

std::string ActionBaseGeneric::GetName() const { return Engine::FullNameOf(typeid(*this)); }

bool ActionBaseGeneric::IsOffline() const {
  const bool hasNetwork = Engine::Device::Network() != Engine::Reachability::None;
  return NeedsPlayFabLogin() && !(hasNetwork && BackendClient::Instance().IsClientLoggedIn());
}

void ActionBaseGeneric::OnTimeout() { throw std::logic_error("ActionBase.OnTimeout() has been removed!"); }

void ActionBaseGeneric::setDelay(float seconds) {
  delayedStart = Engine::Clock::SecondsSinceStart() + seconds;
}
bool ActionBaseGeneric::IsDelayed() const { return delayedStart > Engine::Clock::SecondsSinceStart(); }

/// The request owns the action until the answer arrives.
void ActionBaseGeneric::Call(std::string_view operation, Engine::Json request,
                             BackendClient::OnResult onResult) {
  if (!IsReadOnly()) request["CustomTags"]["actionId"] = actionId;
  const ActionPtr self = shared_from_this();
  BackendClient::Instance().Call(
      operation, request,
      [self, onResult = std::move(onResult)](const Engine::Json& data) {
        self->RunOrFail([&] { onResult(data); });
      },
      [self](const PlayFabError& error) { self->RunOrFail([&] { self->OnPlayFabError(error); }); });
}

void ActionBaseGeneric::CallScript(std::string_view function, const Engine::Json& parameter,
                                   BackendClient::OnScriptResult onResult) {
  Call("ExecuteCloudScript", BackendClient::MakeScriptRequest(function, parameter),
       [this, onResult = std::move(onResult)](const Engine::Json& data) {
         const auto result = ExecuteCloudScriptResult::From(data);
         if (result.Error.empty() && result.HasFunctionResult())
           onResult(result);
         else
           OnScriptError(result.Error);
       });
}

void ActionBaseGeneric::Get(const std::string& address,
                            std::function<void(const Engine::HttpReply&)> onReply) {
  Request({.address = address, .secondsInAll = BackendClient::RequestTimeoutMs / 1000.0}, std::move(onReply));
}

void ActionBaseGeneric::Request(Engine::HttpCall call,
                                std::function<void(const Engine::HttpReply&)> onReply) {
  const auto handleReply = [self = shared_from_this(), onReply = std::move(onReply)](
                               const Engine::HttpReply& reply) { self->RunOrFail([&] { onReply(reply); }); };
  Engine::HttpRequest::Start(std::move(call), {&BackendClient::Instance(), handleReply});
}

void ActionBaseGeneric::HandlePlayFabActionError(const PlayFabError& error) {
  if (error.IsTemporary()) {
    Engine::Log::Info(GetName() + " will be sent again: " + error.ErrorName + ", " + error.HttpStatus);
    RetryAfterTemporaryFailure();
  } else if (error.IsSessionLost()) {
    RenewSession();
    NotifyAndRetry();  // in the new session
  } else {
    Fail(error.ErrorMessage);
  }
}

/// A login may be waiting until all queued actions are sent. It goes on waiting for this one only if the
/// action must not get lost.
void ActionBaseGeneric::RetryAfterTemporaryFailure() {
  const bool mustNotGetLost = IsPersisted();
  if (!mustNotGetLost) isAwaitedByLogin = false;
  RequeueWithDelay();
}

void ActionBaseGeneric::RenewSession() {
  BackendClient::Instance().ForgetAllCredentials();
  if (auto* backend = ServiceLocator::GetBackendService()) backend->ReLoginToPlayFab(/*showSpinner=*/false);
}

void ActionBaseGeneric::OnScriptError(const std::string& error) {
  Fail(error.empty() ? "Cloud Script error" : error);
}

void ActionBaseGeneric::Fail(const std::string& text) {
  ActionService::Instance().ReportError(*this, text);
  onError.CallListeners(text);
  EndSilently();
}

void ActionBaseGeneric::Retry() {
  isAwaitedByLogin = false;
  RequeueWithDelay();
}

void ActionBaseGeneric::NotifyAndRetry() {
  OnTimedOut.CallListeners();
  Retry();
}

void ActionBaseGeneric::EndSilently() {
  if (!isRunning) return;
  isRunning = false;
  ActionService::Instance().HandleFinished(*this);
}

void ActionBaseGeneric::GiveUp() {
  Clear(/*force=*/false);
  EndSilently();
}

/// The delay doubles with each failed attempt, up to a limit.
void ActionBaseGeneric::RequeueWithDelay() {
  isRunning = false;
  setDelay(std::min(std::ldexp(firstRetryDelay, failedAttempts), longestRetryDelay));
  ++failedAttempts;
  ActionService::Instance().Requeue(shared_from_this());
}

/// Runs the function that handles the answer. If it throws, the action fails.
void ActionBaseGeneric::RunOrFail(const Callback& handleAnswer) {
  try {
    handleAnswer();
  } catch (const std::exception& fault) {
    if (isRunning) Fail(fault.what());
  }
}

}  // namespace QIV::Backend
