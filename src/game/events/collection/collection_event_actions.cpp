/*
 * Calls the backend's scripts for a collection event and applies their answers to the player's
 * data. Most Send methods only build the parameters and hand them to a shared method:
 * CallAndUpdateMessages for the group's messages, or CallAndUpdateInventory for rewards. Both
 * apply the answer first and then report success. The action that refreshes the collected item
 * counts calls its script directly and doesn't use the answer. All calls carry the build's
 * version.
 */
#include "game/events/collection/collection_event_actions.h"

#include <nlohmann/json.hpp>

#include "game/backend/queue/action_helper.h"
#include "game/core/build_info.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::action {

using Engine::Json;
using QIV::Backend::ExecuteCloudScriptResult;

namespace {
// Lets the action queue restore these actions after a restart.
const util::ActionFactory::Registered<vo::PlayFabAcceptCollectionEventInviteVO,
                                      vo::PlayFabSubmitCollectionEventItemsVO,
                                      vo::PlayFabGrantCollectionEventRewardVO>
    persistedEventActions;

const std::string& OwnFacebookId() { return QIV::Backend::UserService::Instance().PlayFabFacebookId; }

// A null value, as made from {}, becomes an object when the key is added. So a script without
// parameters of its own gets just the version.
Json WithVersion(Json parameter) {
  parameter["Version"] = gen::buildsystem::BuildInfo::VersionRawNumber;
  return parameter;
}
}  // namespace

void vo::PlayFabAcceptCollectionEventInviteVO::Describe(
    Engine::Description<PlayFabAcceptCollectionEventInviteVO>& d) {
  using T = PlayFabAcceptCollectionEventInviteVO;
  d.Fields<&T::invitorPlayFabId, &T::invitorFacebookId>();
}

void vo::PlayFabSubmitCollectionEventItemsVO::Describe(
    Engine::Description<PlayFabSubmitCollectionEventItemsVO>& d) {
  d.Fields<&PlayFabSubmitCollectionEventItemsVO::collectedItems>();
}

void vo::PlayFabGrantCollectionEventRewardVO::Describe(
    Engine::Description<PlayFabGrantCollectionEventRewardVO>& d) {
  d.Fields<&PlayFabGrantCollectionEventRewardVO::rewardIndex>();
}

// Base is a template parameter, so inherited members are only found through `this->`. The body is
// in this source file, so a Send in another one that uses a new Base would not link.
template <class Base>
void CollectionEventMessagesAction<Base>::CallAndUpdateMessages(std::string_view function, Json parameter) {
  this->CallScript(function, WithVersion(std::move(parameter)),
                   [this](const ExecuteCloudScriptResult& answer) {
                     // Replaces the player's messages with those in the answer.
                     util::ActionHelper::UpdateRawInventoryDataMessagesWithFunctionResult(answer);
                     // Comes after the update, so that whoever reacts to the success finds the new
                     // messages.
                     this->Succeed();
                   });
}

void PlayFabJoinCollectionEventAction::Send() {
  // Unlike accepting an invite, joining doesn't stop at an empty Facebook id, but sends it as it
  // is.
  CallAndUpdateMessages("joinCollectionEvent", {{"FacebookId", OwnFacebookId()}});
}

void PlayFabAcceptCollectionEventInviteAction::Send() {
  if (OwnFacebookId().empty()) return Fail("PlayFabFacebookId is null or empty");
  Json parameter;
  // The record goes under a key of its own, which keeps the inviting player's ids apart from the
  // player's FacebookId beside it.
  Engine::WriteJson(record, parameter["Invitor"]);
  parameter["FacebookId"] = OwnFacebookId();
  CallAndUpdateMessages("acceptCollectionEventInvite", std::move(parameter));
}

void PlayFabSubmitCollectionEventItemsAction::Send() {
  // The count comes from the stored record, so an action that the queue restores after a restart
  // submits the same number.
  CallAndUpdateMessages("submitCollectionEventItems", {{"CollectedItems", record.collectedItems}});
}

void PlayFabUpdateCollectionEventMessageCollectedItemsAction::Send() {
  CallScript("updateCollectionEventMessageCollectedItems", WithVersion({}),
             [this](const ExecuteCloudScriptResult&) { Succeed(); });
}

// Adds the catalog's name for both reward scripts. An empty answer is a failure here, while the
// OnScriptError of the message actions treats it as a success.
void CollectionEventInventoryAction::CallAndUpdateInventory(std::string_view function, Json parameter) {
  parameter["Catalog"] = QIV::Backend::BackendSettings::Instance().catalogName;
  CallScript(function, WithVersion(std::move(parameter)), [this](const ExecuteCloudScriptResult& result) {
    // The answer must contain the new inventory. If it is empty, there is no error text either.
    if (result.Text().empty()) return OnScriptError(/*error=*/"");
    util::ActionHelper::UpdateInventoryItemsWithFunctionResult(result, *this);
    Succeed();
  });
}

// Handles both an error of the script and an empty answer. Only the first has a text, and it goes
// to the log alone: Fail gets the same message in both cases.
void CollectionEventInventoryAction::OnScriptError(const std::string& error) {
  if (!error.empty()) Engine::Log::Warning(GetName() + ": " + error);
  Fail("Couldn't grant the collection event reward!");
}

void PlayFabGrantCollectionEventRewardAction::Send() {
  CallAndUpdateInventory("grantCollectionEventReward", {{"RewardIndex", record.rewardIndex}});
}

void PlayFabFinishCollectionEventAndGrantRewards::Send() {
  CallAndUpdateInventory("finishCollectionEventAndGrantRewards", {});
}

}  // namespace com::kvib::qiv::action
