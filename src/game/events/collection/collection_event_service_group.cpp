// The functions of CollectionEventService that join a group, read its message, and handle invitations.
#include <algorithm>
#include <climits>

#include "engine/system/settings.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/events/collection/collection_event_actions.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/player/user_service/user_service.h"
#include "game/services/messages/message_service.h"
#include "game/services/social/facebook_service.h"
#include "game/util/script_localization.h"

namespace com::kvib::qiv::service {

using lib::facebook::FacebookService;
using lib::message::MessageService;
using QIV::Backend::UserService;

namespace {
constexpr int memberPictureSize = 100;  // pixels

int SaturatedSum(int a, int b) {
  return static_cast<int>(std::clamp<std::int64_t>(std::int64_t{a} + b, INT_MIN, INT_MAX));
}

/// Adds the items that are still to be submitted, as the item count from the backend doesn't include them
/// yet.
void AddWaitingSubmissions() {
  vo::CurrencyVO* own = InventoryService::Instance().GetCurrency(CollectionEventService::PLAYFAB_CURRENCY);
  if (!own) return;
  for (const auto* submission :
       ActionService::Instance().Waiting<action::PlayFabSubmitCollectionEventItemsAction>())
    own->Amount = SaturatedSum(own->Amount, submission->Record().collectedItems);
}
}  // namespace

int CollectionEventService::CollectedItemAmount() const {
  return InventoryService::Instance().GetCurrencyAmount(PLAYFAB_CURRENCY);
}

std::vector<CollectionEventService::ParticipantVO> CollectionEventService::GetParticipants() const {
  return IsAllowedToPlay() ? participants : std::vector<ParticipantVO>();
}

int CollectionEventService::Total(const std::vector<ParticipantVO>& group) {
  int total = 0;
  for (const ParticipantVO& member : group) total = SaturatedSum(total, member.collectedItems);
  return total;
}

bool CollectionEventService::HoldsGroupOfCurrentEvent() const {
  return collectionEvent && messagePayload && messagePayload->id == collectionEvent->id;
}

void CollectionEventService::Clear() {
  ++account;
  messagePayload.reset();
  participants.clear();
  acceptedFacebookRequestsDuringThisSession.clear();
  waitingInvitations.clear();
  messagesAreKnown = isJoining = false;
  lastTriedEventId.clear();
  finish.reset();
  for (const std::string_view key : {PLAYER_PREFS_LAST_ID_KEY, PLAYER_PREFS_WELCOME_UI_SHOWN_KEY,
                                     PLAYER_PREFS_FTUE_UI_SHOWN_KEY, PLAYER_PREFS_SHOWN_ITEMS_KEY})
    Engine::Settings::Delete(key);
}

// ---- joining

bool CollectionEventService::MayJoin() const {
  return !isJoining && QIV::ServiceLocator::GetGameService() && IsFeatureEnabled() &&
         IsMatchingLevelRequirement(UserService::Instance().CurrentLevel) && IsCollectionEventAvailable() &&
         !HoldsGroupOfCurrentEvent();
}

void CollectionEventService::TryToJoinCollectionEvent() {
  if (!MayJoin()) return;
  isJoining = true;
  lastTriedEventId = collectionEvent->id;
  participants.clear();
  auto join = std::make_shared<action::PlayFabJoinCollectionEventAction>();
  join->OnDone().RegisterListener([this, forAccount = account] {
    if (forAccount == account) OnJoinedEvent();
  });
  join->RegisterErrorEvent([this, forAccount = account](const std::string& error) {
    Engine::Log::Warning("The collection event could not be joined: " + error);
    if (forAccount == account) isJoining = false;
  });
  ActionService::Instance().ExecuteImmediate(join);
}

/// Sets the player's item count to 0. The backend did the same when the player joined the group.
void CollectionEventService::OnJoinedEvent() {
  isJoining = false;
  if (!HoldsGroupOfCurrentEvent()) return;
  if (vo::CurrencyVO* own = InventoryService::Instance().GetCurrency(PLAYFAB_CURRENCY)) own->Amount = 0;
  UpdateParticipants();
  CheckForChanges();
}

// ---- the group's message

void CollectionEventService::OnMessagesUpdated() {
  if (!IsFeatureEnabled()) return;
  messagesAreKnown = true;
  const auto* message =
      MessageService::Instance().GetFirstMessage(MessageService::MessageType::CollectionEvent);
  const Payload* payload = message ? message->Payload<Payload>() : nullptr;
  messagePayload = payload ? std::optional(*payload) : std::nullopt;
  if (!payload) return TryToJoinCollectionEvent();

  PrepareCurrentRewards();
  UpdateParticipants();
  if (!HoldsGroupOfCurrentEvent()) return FinishCollectionEventAndGrantRewards();
  LoadAndCacheFacebookInformation();
  ActionService::Instance().ExecuteImmediate(
      std::make_shared<action::PlayFabUpdateCollectionEventMessageCollectedItemsAction>());
}

/// A pull updates the messages before the inventory. So only now are both the group and the player's item
/// count known, and the event can start.
void CollectionEventService::InvetoryUpdated(InventoryService::Update update) {
  if (!update.updatedFromCache && !update.itemUpdateOnly) AddWaitingSubmissions();
  PrepareCurrentRewards();
  if (!messagePayload) return;
  UpdateParticipants();
  if (finish) finish->total = std::max(finish->total, Total(participants));
  if (!isJoining) CheckForChanges();
}

void CollectionEventService::UpdateParticipants() {
  const UserService& user = UserService::Instance();
  participants.clear();
  for (const auto& other : messagePayload->participants)
    participants.push_back({other.facebookId, other.playfabId, other.collectedItems});
  participants.push_back({user.PlayFabFacebookId, user.PlayFabUserId(), std::max(CollectedItemAmount(), 0)});
  SortByCollectedEventItems();
}

/// The player comes before members with the same count.
void CollectionEventService::SortByCollectedEventItems() {
  const std::string ownId = UserService::Instance().PlayFabUserId();
  std::ranges::stable_sort(participants, std::greater{}, [&](const ParticipantVO& member) {
    return std::pair(member.collectedItems, member.playfabId == ownId);
  });
}

CollectionEventService::ParticipantVO* CollectionEventService::OwnEntry() {
  const auto own =
      std::ranges::find(participants, UserService::Instance().PlayFabUserId(), &ParticipantVO::playfabId);
  return own == participants.end() ? nullptr : &*own;
}

void CollectionEventService::SubmitItems(int collectedItems) {
  ParticipantVO* own = collectedItems > 0 && IsAllowedToPlay() ? OwnEntry() : nullptr;
  if (!own) return;
  own->collectedItems = SaturatedSum(own->collectedItems, collectedItems);
  SortByCollectedEventItems();
  InventoryService::Instance().AddToCurrency(PLAYFAB_CURRENCY, collectedItems);
  ActionService::Instance().ExecuteImmediate(util::ActionFactory::CreateActionForVO(
      action::vo::PlayFabSubmitCollectionEventItemsVO{collectedItems}));
}

void CollectionEventService::LoadAndCacheFacebookInformation() const {
  if (!IsAllowedToPlay()) return;
  std::vector<std::string> ids;
  for (const ParticipantVO& member : participants) ids.push_back(member.facebookId);
  FacebookService::Instance().LoadAndCachedProfilePictures(ids, memberPictureSize);
  FacebookService::Instance().LoadFirstNamesBasedOnIds(ids);
}

// ---- invitations

void CollectionEventService::InviteFriends(ErrorCallback onError) {
  if (!IsAllowedToPlay() || !FacebookService::Instance().IsLoggedIn()) {
    if (onError) onError("No config found or not logged into facebook");
    return;
  }
  const std::string& text = Loc::ScriptLocalization::Get(LocalizationPrefix() + "/CEBannerText");
  Platform::SocialRequest request{
      .message = text, .title = text, .data = FacebookService::AppRequestData(FB_APP_REQUEST_TYPE)};
  for (const auto& other : messagePayload->participants) request.excludeIds.push_back(other.facebookId);
  FacebookService::Instance().AppRequest(std::move(request), {.onError = std::move(onError)});
}

void CollectionEventService::OnAppRequestProcessed(const std::string& requestId,
                                                   const vo::FbAppRequestVO& request) {
  if (request.type != FB_APP_REQUEST_TYPE) return;
  if (!IsAllowedToPlay()) {
    waitingInvitations[requestId] = request;
    manager::CollectionEventViewManager::Instance().ShowLevelNotReachedWarningPopup = true;
    return OnLevelNotReached.CallListeners();
  }
  FacebookService::Instance().DeleteAppRequest(requestId);
  if (std::ranges::count(acceptedFacebookRequestsDuringThisSession, requestId) > 0) return;
  const auto& others = messagePayload->participants;
  const bool isInGroup = std::ranges::count(others, request.pfId,
                                            &vo::message::CollectionEventParticipantMessageVO::playfabId) > 0;
  if (isInGroup && std::ssize(others) <= config->maxFriendInvites) return;
  acceptedFacebookRequestsDuringThisSession.push_back(requestId);
  ActionService::Instance().ExecuteImmediate(util::ActionFactory::CreateActionForVO(
      action::vo::PlayFabAcceptCollectionEventInviteVO{request.pfId, request.fbId}));
}

void CollectionEventService::AcceptWaitingInvitations() {
  manager::CollectionEventViewManager::Instance().ShowLevelNotReachedWarningPopup = false;
  for (const auto& [requestId, request] : std::exchange(waitingInvitations, {}))
    OnAppRequestProcessed(requestId, request);
}

}  // namespace com::kvib::qiv::service
