// Why the embedded backend refuses a request.
#pragma once
#include <stdexcept>
#include <string>

#include "engine/describe/names.h"

namespace Platform::Backend {

/// Don't change names or numbers: the game receives both.
enum class ErrorCode {
  InvalidParams = 1000,
  AccountNotFound = 1001,
  AccountAlreadyLinked = 1011,
  LinkedAccountAlreadyClaimed = 1012,
  InvalidFacebookToken = 1013,
  ItemNotFound = 1047,
  ItemNotOwned = 1048,
  InvalidVirtualCurrency = 1051,
  WrongVirtualCurrency = 1052,
  WrongPrice = 1053,
  InsufficientFunds = 1059,
  NoRemainingUses = 1062,
  NotAuthenticated = 1074,
  NotAuthorized = 1089,
  InvalidSessionTicket = 1100,
  LinkedDeviceAlreadyClaimed = 1119,
  ServiceUnavailable = 1123,
  CloudScriptNotFound = 1136,
  OperationNotFound = 9001,
  BodyTooLarge = 9002,
  InvalidJson = 9003,
  CatalogNotFound = 9004,
  LimitExceeded = 9005,
  ActionAlreadyDone = 9006,
};
Engine::Enum<ErrorCode::InvalidParams, ErrorCode::ActionAlreadyDone> Names(ErrorCode);

/// When a call throws this, its changes are undone, and the client gets an error. The message must not repeat
/// anything that the client has sent, as that could be a token.
struct Refusal : std::runtime_error {
  Refusal(ErrorCode code, const std::string& message) : std::runtime_error(message), code(code) {}
  ErrorCode code;
};

}  // namespace Platform::Backend
