// Answers requests about collection events, in which a group of players collects items. The game learns about
// the group from a message that each member gets. Each member claims the rewards separately.
#include <algorithm>

#include "platform/backend/call.h"

namespace Platform::Backend {

namespace {

constexpr const char* groupMessageType = "CollectionEvent";
/// How many collected items the game may submit at a time. A level contains far fewer than 1000.
constexpr Arguments::Range submittedItemsRange{.min = 1, .max = 1000};

/// A player who takes part in a collection event, as a row of the table group_members. A player must
/// finish one event before entering the next, so each account has at most one unfinished row.
struct Member {
  bool HasClaimed(std::size_t rewardIndex) const { return claimed >> rewardIndex & 1; }

  std::int64_t account = 0, eventStart = 0;
  std::int64_t group = 0;    // the account that founded the group
  std::int64_t items = 0;    // collected by this member; doesn't change after `finished`
  std::int64_t claimed = 0;  // a bit for each reward
  bool finished = false;
};

Member MemberOfRow(const Engine::Database::Rows& row) {
  return {.account = row.Int(0),
          .eventStart = row.Int(1),
          .group = row.Int(2),
          .items = row.Int(3),
          .claimed = row.Int(4),
          .finished = row.Int(5) != 0};
}

/// Returns the player as a member who hasn't finished the event. But the event itself may be over.
std::optional<Member> FindUnfinishedMember(const Call& call, std::int64_t account) {
  auto row = call.database.Query("SELECT * FROM group_members WHERE account = ? AND NOT finished", account);
  return row.Next() ? std::optional(MemberOfRow(row)) : std::nullopt;
}

std::vector<Member> MembersOfGroup(const Call& call, const Member& member) {
  std::vector<Member> group;
  auto rows = call.database.Query(
      "SELECT * FROM group_members WHERE event_start = ? AND group_number = ? ORDER BY account",
      member.eventStart, member.group);
  while (rows.Next()) group.push_back(MemberOfRow(rows));
  return group;
}

void StoreMember(const Call& call, const Member& member) {
  call.database.Run("INSERT OR REPLACE INTO group_members VALUES (?, ?, ?, ?, ?, ?)", member.account,
                    member.eventStart, member.group, member.items, member.claimed,
                    std::int64_t{member.finished});
}

CollectionEvent EventOf(const Call& call, const Member& member) {
  return call.title.collectionEvents.EventThatStartsAt(member.eventStart);
}

bool IsOfRunningEvent(const Call& call, const Member& member) {
  const auto event = call.title.collectionEvents.EventRunningAt(call.now);
  return event && event->start == member.eventStart;
}

// ---- the group's message

/// Returns a message that tells `reader` which rewards are claimed, and what the others in the group have
/// collected.
Json GroupMessageFor(const Call& call, const Member& reader, const std::vector<Member>& group) {
  const CollectionEvent event = EventOf(call, reader);
  Json claimedRewards = Json::array(), otherMembers = Json::array();
  for (std::size_t i = 0; i < event.rewards.size(); ++i)
    if (reader.HasClaimed(i)) claimedRewards.push_back(i);
  for (const Member& member : group) {
    if (member.account == reader.account) continue;
    const Account account = call.AccountOf(member.account);
    otherMembers.push_back({{"facebookId", account.FacebookId()},
                            {"playfabId", account.PlayFabId()},
                            {"collectedItems", member.items}});
  }
  const Json payload = {
      {"id", event.id}, {"collectedRewards", claimedRewards}, {"participants", otherMembers}};
  return {{"messageType", groupMessageType}, {"id", event.id}, {"payload", payload.dump()}};
}

/// Replaces the message that the player has about the group. A null message only removes the old one.
void SetGroupMessage(Account account, Json message) {
  const Json oldMessages = account.UserDataList(messagesKey, "messages");
  Json newMessages = Json::array();
  if (!message.is_null()) newMessages.push_back(std::move(message));
  for (const Json& other : oldMessages)
    if (other.at("messageType") != groupMessageType) newMessages.push_back(other);
  if (newMessages != oldMessages) account.SetUserDataList(messagesKey, "messages", std::move(newMessages));
}

void RemoveGroupMessage(Account account) { SetGroupMessage(account, /*message=*/nullptr); }

/// Stores how many items each member of the group has collected by now. Returns the members.
std::vector<Member> UpdateItemsOfGroup(const Call& call, const Member& anyMember) {
  std::vector<Member> group = MembersOfGroup(call, anyMember);
  for (Member& member : group) {
    const std::int64_t balance = call.AccountOf(member.account).Balance(collectedItemsCurrency);
    // A member who has finished keeps the old number: the balance now belongs to the next event.
    if (member.finished || member.items == balance) continue;
    member.items = balance;
    StoreMember(call, member);
  }
  return group;
}

/// Sends the group's message to all members who haven't finished the event.
void SendGroupMessages(const Call& call, const std::vector<Member>& group) {
  for (const Member& member : group)
    if (!member.finished)
      SetGroupMessage(call.AccountOf(member.account), GroupMessageFor(call, member, group));
}

/// Tells the members of a group how many items each of them has collected by now.
void UpdateGroupMessages(const Call& call, const Member& anyMember) {
  const std::vector<Member> group = UpdateItemsOfGroup(call, anyMember);
  SendGroupMessages(call, group);
}

/// All members together collect the items that a reward costs.
std::int64_t TotalItems(const std::vector<Member>& group) {
  std::int64_t total = 0;
  for (const Member& member : group) total += member.items;
  return total;
}

/// Returns the player's messages, including the one about the group.
std::string AnswerWithMessages(const Call& call) { return call.account->UserData(messagesKey).value_or(""); }

// ---- rewards

/// Grants one of the event's rewards, and marks it as claimed. If it is the pet and the player already owns
/// that pet, grants the fallback instead.
void GrantReward(Call& call, const CollectionEvent& event, std::size_t rewardIndex, Member& member) {
  const bool isPet = rewardIndex + 1 == event.rewards.size();  // the last reward
  const bool needsFallback = isPet && call.account->Owns(event.petId);
  const std::string& itemId =
      needsFallback ? call.title.collectionEvents.petFallbackItemId : event.rewards[rewardIndex].itemId;
  call.account->Grant(*call.title.FindItem(itemId));
  member.claimed |= std::int64_t{1} << rewardIndex;
}

/// Grants the rewards that cost at most `totalItems`, and that the member hasn't claimed.
void GrantUnclaimedRewards(Call& call, const CollectionEvent& event, std::int64_t totalItems,
                           Member& member) {
  for (std::size_t i = 0; i < event.rewards.size(); ++i)
    if (event.rewards[i].cost <= totalItems && !member.HasClaimed(i)) GrantReward(call, event, i, member);
}

/// Ends the calling player's part in an event, and grants the rewards that are still unclaimed. The collected
/// items still count for the rest of the group.
void FinishEventFor(Call& call, Member member) {
  const CollectionEvent event = EventOf(call, member);
  const std::vector<Member> group = UpdateItemsOfGroup(call, member);
  SendGroupMessages(call, group);  // tells the others what this member has collected in the end
  const std::int64_t totalItems = TotalItems(group);  // includes this member's latest items
  // The player's balance counts the items until now. It is set to 0 for the next event, so keep the number.
  member.items = call.account->Balance(collectedItemsCurrency);
  member.finished = true;
  GrantUnclaimedRewards(call, event, totalItems, member);
  StoreMember(call, member);
  call.account->SetBalance(collectedItemsCurrency, 0);
  RemoveGroupMessage(*call.account);  // this member no longer needs it
}

/// Returns the calling player as a member of the running event. Founds a group if the player doesn't take
/// part yet. Returns nothing if no event runs, or if the player has already finished it.
std::optional<Member> EnterRunningEvent(Call& call) {
  const auto event = call.title.collectionEvents.EventRunningAt(call.now);
  if (!event) return {};
  const std::int64_t account = call.account->Number();
  if (const auto member = FindUnfinishedMember(call, account)) {
    if (member->eventStart == event->start) return member;
    FinishEventFor(call, *member);  // of an earlier event
  }
  // A player who has already finished this event can't enter it again.
  if (call.database.Int("SELECT 1 FROM group_members WHERE account = ? AND event_start = ?", account,
                        event->start))
    return {};
  // A group is identified by the account that founded it.
  const Member founder{.account = account, .eventStart = event->start, .group = account};
  StoreMember(call, founder);
  call.account->SetBalance(collectedItemsCurrency, 0);  // players enter without items
  return founder;
}

// ---- the functions. The session says which player calls, whatever FacebookId the request contains.

std::string JoinCollectionEvent(Call& call) {
  if (const auto member = EnterRunningEvent(call)) UpdateGroupMessages(call, *member);
  return AnswerWithMessages(call);
}

/// Returns the member who sent the invitation. Empty if the two ids in the request belong to different
/// players, or if the sender takes no part in the running event.
std::optional<Member> FindInvitor(const Call& call) {
  const Arguments invitor = call.arguments.Object("Invitor");
  const std::string& facebookId = invitor.Text("invitorFacebookId");
  const auto account =
      call.database.Int("SELECT number FROM accounts WHERE id = ?", invitor.Text("invitorPlayFabId"));
  if (!account || call.AccountOf(*account).FacebookId() != facebookId) return {};
  const auto member = FindUnfinishedMember(call, *account);
  return member && IsOfRunningEvent(call, *member) ? member : std::nullopt;
}

/// Brings the player's whole group into the group of the player who sent the invitation, so that nobody loses
/// what the others have collected. If the groups don't fit into one, only the player moves. Items and claimed
/// rewards are kept.
std::string AcceptCollectionEventInvite(Call& call) {
  const auto invitor = FindInvitor(call);
  if (!invitor) return AnswerWithMessages(call);
  const std::int64_t friendsOfFounder = std::ssize(MembersOfGroup(call, *invitor)) - 1;
  const std::int64_t freePlaces = call.title.collectionEvents.maxFriendInvites - friendsOfFounder;
  if (freePlaces < 1) return AnswerWithMessages(call);
  // A player without a group first founds one. A player who has finished the event can't join any more.
  if (const auto player = EnterRunningEvent(call)) {
    std::vector<Member> newMembers = MembersOfGroup(call, *player);
    if (std::ssize(newMembers) > freePlaces) newMembers = {*player};
    for (Member& member : newMembers) {
      member.group = invitor->group;
      StoreMember(call, member);
    }
    UpdateGroupMessages(call, *player);  // for those who stay behind
    UpdateGroupMessages(call, *invitor);
  }
  return AnswerWithMessages(call);
}

/// Adds items that the player has collected in levels. Accepts them even after the event's end, as the game
/// may have been offline. But a player who has finished the event can't add more.
std::string SubmitCollectionEventItems(Call& call) {
  const int items = call.arguments.Int("CollectedItems", submittedItemsRange);
  if (const auto member = FindUnfinishedMember(call, call.account->Number())) {
    call.account->AddToBalance(collectedItemsCurrency, items);
    UpdateGroupMessages(call, *member);
  }
  return AnswerWithMessages(call);
}

/// Updates the messages that tell each member what the others in the group have collected.
std::string UpdateCollectedItems(Call& call) {
  if (const auto member = FindUnfinishedMember(call, call.account->Number()))
    UpdateGroupMessages(call, *member);
  return "{}";
}

/// Grants a reward that the player claims. No result if the group hasn't reached it yet, or if the player has
/// it already.
std::string GrantCollectionEventReward(Call& call) {
  call.CheckCatalogName("Catalog");
  // An event has one reward more than the calendar lists: the pet.
  const int lastIndex = static_cast<int>(call.title.collectionEvents.rewards.size());
  const auto rewardIndex =
      static_cast<std::size_t>(call.arguments.Int("RewardIndex", {.min = 0, .max = lastIndex}));
  auto member = FindUnfinishedMember(call, call.account->Number());
  if (!member || member->HasClaimed(rewardIndex)) return "";
  const CollectionEvent event = EventOf(call, *member);
  const std::vector<Member> group = UpdateItemsOfGroup(call, *member);
  const bool isReached = TotalItems(group) >= event.rewards[rewardIndex].cost;
  if (isReached) {
    GrantReward(call, event, rewardIndex, *member);
    StoreMember(call, *member);
  }
  UpdateGroupMessages(call, *member);  // the player's message also lists the claimed rewards
  return isReached ? ToText(call.account->InventoryJson()) : "";
}

/// Ends the player's part in an event that is over, and grants the reached rewards that are still unclaimed.
/// No result while the event still runs.
std::string FinishCollectionEvent(Call& call) {
  call.CheckCatalogName("Catalog");
  if (const auto member = FindUnfinishedMember(call, call.account->Number())) {
    if (IsOfRunningEvent(call, *member)) return "";
    FinishEventFor(call, *member);
  }
  return ToText(call.account->InventoryJson());
}

}  // namespace

std::span<const Handler> GroupHandlers() {
  static constexpr Handler all[] = {
      {Handler::Function, "joinCollectionEvent", Access::Changes, &JoinCollectionEvent},
      {Handler::Function, "acceptCollectionEventInvite", Access::Changes, &AcceptCollectionEventInvite},
      {Handler::Function, "submitCollectionEventItems", Access::Changes, &SubmitCollectionEventItems},
      {Handler::Function, "updateCollectionEventMessageCollectedItems", Access::Changes,
       &UpdateCollectedItems},
      {Handler::Function, "grantCollectionEventReward", Access::Changes, &GrantCollectionEventReward},
      {Handler::Function, "finishCollectionEventAndGrantRewards", Access::Changes, &FinishCollectionEvent},
  };
  return all;
}

}  // namespace Platform::Backend
