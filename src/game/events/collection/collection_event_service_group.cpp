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

/// Adds the items that are still to be submitted to the player's item count, as the backend's count doesn't
/// include them yet.
void AddUnsubmittedItemsToCount() {
  vo::CurrencyVO* ownItems =
      InventoryService::Instance().GetCurrency(CollectionEventService::PLAYFAB_CURRENCY);
  if (!ownItems) return;
  for (const auto* submission :
       ActionService::Instance().Waiting<action::PlayFabSubmitCollectionEventItemsAction>())
    ownItems->Amount = SaturatedSum(ownItems->Amount, submission->Record().collectedItems);
}
}  // namespace

int CollectionEventService::CollectedItemAmount() const {
  return InventoryService::Instance().GetCurrencyAmount(PLAYFAB_CURRENCY);
}

std::vector<CollectionEventService::ParticipantVO> CollectionEventService::GetParticipants() const {
  return IsAllowedToPlay() ? participants : std::vector<ParticipantVO>();
}

int CollectionEventService::TotalItems(const std::vector<ParticipantVO>& group) {
  int total = 0;
  for (const ParticipantVO& member : group) total = SaturatedSum(total, member.collectedItems);
  return total;
}

bool CollectionEventService::HasJoined(const EventVO& event) const {
  return PlayersGroup() && PlayersGroup()->id == event.id;
}

void CollectionEventService::Clear() {
  ++accountGeneration;  // answers for the old account are ignored
  messagePayload.reset();
  participants.clear();
  acceptedFacebookRequestsDuringThisSession.clear();
  waitingInvitations.clear();
  messagesAreKnown = false;
  isJoining = false;
  lastTriedEventId.clear();
  pastGroup.reset();
  for (const std::string_view key : {PLAYER_PREFS_LAST_ID_KEY, PLAYER_PREFS_WELCOME_UI_SHOWN_KEY,
                                     PLAYER_PREFS_FTUE_UI_SHOWN_KEY, PLAYER_PREFS_SHOWN_ITEMS_KEY})
    Engine::Settings::Delete(key);
}

// ---- joining

bool CollectionEventService::MayJoin() const {
  return !isJoining && QIV::ServiceLocator::GetGameService() && IsFeatureEnabled() &&
         IsMatchingLevelRequirement(UserService::Instance().CurrentLevel) && IsCollectionEventAvailable() &&
         !HasJoinedCurrentEvent();
}

void CollectionEventService::TryToJoinCollectionEvent() {
  if (!MayJoin()) return;
  isJoining = true;
  lastTriedEventId = collectionEvent->id;
  participants.clear();  // of an earlier group
  auto join = std::make_shared<action::PlayFabJoinCollectionEventAction>();
  // If the player changes the account before the answer comes, the answer is ignored.
  join->OnDone().RegisterListener([this, generationAtRequest = accountGeneration] {
    if (generationAtRequest == accountGeneration) OnJoinedEvent();
  });
  join->RegisterErrorEvent([this, generationAtRequest = accountGeneration](const std::string& error) {
    Engine::Log::Warning("The collection event could not be joined: " + error);
    if (generationAtRequest == accountGeneration) isJoining = false;
  });
  ActionService::Instance().ExecuteImmediate(join);
}

/// Sets the player's item count to 0. The backend did the same when the player joined the group.
void CollectionEventService::OnJoinedEvent() {
  isJoining = false;
  if (!HasJoinedCurrentEvent()) return;
  if (vo::CurrencyVO* ownItems = InventoryService::Instance().GetCurrency(PLAYFAB_CURRENCY))
    ownItems->Amount = 0;
  UpdateParticipants();
  UpdateEventState();
}

// ---- the group's message

/// Reads the player's group from its message. Without a message, the player isn't in a group yet.
void CollectionEventService::OnMessagesUpdated() {
  if (!IsFeatureEnabled()) return;
  messagesAreKnown = true;
  const auto* message =
      MessageService::Instance().GetFirstMessage(MessageService::MessageType::CollectionEvent);
  const GroupVO* group = message ? message->Payload<GroupVO>() : nullptr;
  messagePayload = group ? std::optional(*group) : std::nullopt;
  if (!group) return TryToJoinCollectionEvent();

  PrepareCurrentRewards();
  UpdateParticipants();
  const bool isGroupOfPastEvent = !HasJoinedCurrentEvent();
  if (isGroupOfPastEvent) return FinishCollectionEventAndGrantRewards();
  LoadAndCacheFacebookInformation();
  // Makes the backend update the members' item counts. The game gets them with its next download of messages.
  ActionService::Instance().ExecuteImmediate(
      std::make_shared<action::PlayFabUpdateCollectionEventMessageCollectedItemsAction>());
}

/// The event can only start when the game knows the player's group and item count. The group is in one of the
/// player's messages, which the backend sends first. The item count is in the inventory, which arrives now.
void CollectionEventService::InvetoryUpdated(InventoryService::Update update) {
  const bool hasBackendSentItemCount = !update.updatedFromCache && !update.itemUpdateOnly;
  if (hasBackendSentItemCount) AddUnsubmittedItemsToCount();
  PrepareCurrentRewards();
  if (!PlayersGroup()) return;
  UpdateItemsOfGroup();
  // While the player joins a group, waits for OnJoinedEvent, which resets the player's item count first.
  if (!isJoining) UpdateEventState();
}

/// Called when the player's item count may have changed.
void CollectionEventService::UpdateItemsOfGroup() {
  UpdateParticipants();
  // The rewards of a past event depend on how many items its group has collected. While the backend grants
  // them, it sets the player's item count to 0, so a lower total is ignored.
  if (pastGroup) pastGroup->totalItems = std::max(pastGroup->totalItems, TotalItems(participants));
}

void CollectionEventService::UpdateParticipants() {
  const UserService& user = UserService::Instance();
  participants.clear();
  // The group's message lists only the other members, so the player is added below.
  for (const auto& other : PlayersGroup()->participants)
    participants.push_back({other.facebookId, other.playfabId, other.collectedItems});
  // CollectedItemAmount() is -1 while the number is unknown.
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

CollectionEventService::ParticipantVO* CollectionEventService::FindPlayer() {
  const auto player =
      std::ranges::find(participants, UserService::Instance().PlayFabUserId(), &ParticipantVO::playfabId);
  return player == participants.end() ? nullptr : &*player;
}

void CollectionEventService::SubmitItems(int collectedItems) {
  if (collectedItems <= 0 || !IsAllowedToPlay()) return;
  ParticipantVO* player = FindPlayer();
  if (!player) return;
  player->collectedItems = SaturatedSum(player->collectedItems, collectedItems);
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
  // Doesn't offer friends who are in the group already.
  for (const auto& other : PlayersGroup()->participants) request.excludeIds.push_back(other.facebookId);
  FacebookService::Instance().AppRequest(std::move(request), {.onError = std::move(onError)});
}

/// Accepts an invitation to another player's group, or keeps it until the player can accept it.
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
  const auto& others = PlayersGroup()->participants;
  using Member = vo::message::CollectionEventParticipantMessageVO;
  const bool isInviterInGroup = std::ranges::count(others, request.pfId, &Member::playfabId) > 0;
  const bool isGroupTooLarge = std::ssize(others) > config->maxFriendInvites;
  if (isInviterInGroup && !isGroupTooLarge) return;
  acceptedFacebookRequestsDuringThisSession.push_back(requestId);
  ActionService::Instance().ExecuteImmediate(util::ActionFactory::CreateActionForVO(
      action::vo::PlayFabAcceptCollectionEventInviteVO{request.pfId, request.fbId}));
}

void CollectionEventService::AcceptWaitingInvitations() {
  manager::CollectionEventViewManager::Instance().ShowLevelNotReachedWarningPopup = false;
  const std::map<std::string, vo::FbAppRequestVO> invitations = std::move(waitingInvitations);
  waitingInvitations.clear();
  for (const auto& [requestId, request] : invitations) OnAppRequestProcessed(requestId, request);
}

}  // namespace com::kvib::qiv::service
