#include "game/player/store/paid_continue.h"

#include <nlohmann/json.hpp>

#include "engine/system/settings.h"
#include "game/backend/queue/action_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::action {

using Engine::Settings;
using QIV::Backend::BackendSettings;

// Lets the action queue restore this action after a restart.
static const util::ActionFactory::Registered<vo::PlayFabLateContinueVO> persistedContinue;

namespace {
std::string PaidContinueKey() {
  return "ContinuePaidAhead " + QIV::Backend::UserService::Instance().PlayFabUserId();
}
}  // namespace

void PaidContinue::SaveForLater() {
  Settings::SetInt(PaidContinueKey(), 1);
  Settings::Save();
}

bool PaidContinue::Redeem() {
  const bool isPaid = Settings::Has(PaidContinueKey());
  if (isPaid) Settings::Delete(PaidContinueKey());
  return isPaid;
}

/// The queue holds a PlayFabLateContinueAction until the backend has said whether the player has paid.
bool PaidContinue::MayStillArrive() {
  return service::ActionService::Instance().FindUnanswered<PlayFabLateContinueAction>(
      QIV::Backend::UserService::Instance().PlayFabUserId());
}

/// Finds out whether an interrupted order of more shots was paid. Sends the order again with the same action
/// id, but with the price 0. If the order was already carried out, the backend repeats its first answer.
/// Otherwise, the backend refuses the wrong price, and the player buys nothing.
void PlayFabLateContinueAction::Send() {
  const Engine::Json request{{"ItemId", BackendSettings::PlayFabDesperateBuy},
                             {"VirtualCurrency", BackendSettings::PlayFabGemsCurrency},
                             {"Price", 0},
                             {"CatalogVersion", BackendSettings::Instance().catalogName}};
  // Call also sends the id of this action, which it has taken over from the interrupted order.
  Call("PurchaseItem", request, [this](const Engine::Json&) {
    PaidContinue::SaveForLater();  // the order was paid, so the player's next purchase of more shots is free
    Succeed();
  });
}

/// An error is an answer, too, unless the request has to be repeated.
void PlayFabLateContinueAction::OnPlayFabError(const QIV::Backend::PlayFabError& error) {
  if (error.IsTemporary() || error.IsSessionLost()) return HandlePlayFabActionError(error);
  // The error ActionAlreadyDone means that the order was paid. Any other error means that it wasn't.
  if (error.Error == QIV::Backend::PlayFabErrorCode::ActionAlreadyDone) PaidContinue::SaveForLater();
  EndSilently();
}

}  // namespace com::kvib::qiv::action
