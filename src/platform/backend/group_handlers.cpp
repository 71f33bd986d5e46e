// Answers requests about collection events, in which a group of players collects items. The game learns about
// the group from a message that each member gets. Each member claims the rewards separately.
#include <algorithm>

#include "platform/backend/call.h"

namespace Platform::Backend {

namespace {

constexpr const char* groupMessageType = "CollectionEvent";
/// How many collected items the game may submit at a time. A level contains far fewer than 1000.
constexpr Arguments::Range submittedItems{.least = 1, .most = 1000};

/// A row of the table group_members. Each account has at most one row where `finished` is false.
struct Member {
  bool HasClaimed(std::size_t reward) const { return claimed >> reward & 1; }

  std::int64_t account = 0, eventStart = 0, group = 0;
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

std::optional<Member> OpenMembership(const Call& call, std::int64_t account) {
  auto row = call.database.Query("SELECT * FROM group_members WHERE account = ? AND NOT finished", account);
  return row.Next() ? std::optional(MemberOfRow(row)) : std::nullopt;
}

std::vector<Member> GroupOf(const Call& call, const Member& member) {
  std::vector<Member> group;
  for (auto rows = call.database.Query(
           "SELECT * FROM group_members WHERE event_start = ? AND group_number = ? ORDER BY account",
           member.eventStart, member.group);
       rows.Next();)
    group.push_back(MemberOfRow(rows));
  return group;
}

void Store(const Call& call, const Member& member) {
  call.database.Run("INSERT OR REPLACE INTO group_members VALUES (?, ?, ?, ?, ?, ?)", member.account,
                    member.eventStart, member.group, member.items, member.claimed,
                    std::int64_t{member.finished});
}

CollectionEvent EventOf(const Call& call, const Member& member) {
  return call.title.collectionEvents.EventThatStartsAt(member.eventStart);
}

bool IsOfRunningEvent(const Call& call, const Member& member) {
  const auto event = call.title.collectionEvents.RunningAt(call.now);
  return event && event->start == member.eventStart;
}

// ---- the group's message

Json GroupMessageFor(const Call& call, const Member& reader, const std::vector<Member>& group) {
  const CollectionEvent event = EventOf(call, reader);
  Json claimed = Json::array(), others = Json::array();
  for (std::size_t reward = 0; reward < event.rewards.size(); ++reward)
    if (reader.HasClaimed(reward)) claimed.push_back(reward);
  for (const Member& other : group)
    if (const Account account = call.AccountOf(other.account); other.account != reader.account)
      others.push_back({{"facebookId", account.FacebookId()},
                        {"playfabId", account.PlayFabId()},
                        {"collectedItems", other.items}});
  const Json payload = {{"id", event.id}, {"collectedRewards", claimed}, {"participants", others}};
  return {{"messageType", groupMessageType}, {"id", event.id}, {"payload", payload.dump()}};
}

/// A null message removes the old one.
void SetGroupMessage(Account account, Json message) {
  const Json before = account.DataList(messagesKey, "messages");
  Json after = Json::array();
  if (!message.is_null()) after.push_back(std::move(message));
  for (const Json& other : before)
    if (other.at("messageType") != groupMessageType) after.push_back(other);
  if (after != before) account.SetDataList(messagesKey, "messages", std::move(after));
}

/// Updates `items` and the message of each member who hasn't finished the event. The number of items comes
/// from the member's balance. Returns the group's total.
std::int64_t RefreshGroup(const Call& call, const Member& ofGroup) {
  std::vector<Member> group = GroupOf(call, ofGroup);
  std::int64_t total = 0;
  for (Member& member : group) {
    const std::int64_t balance = call.AccountOf(member.account).Balance(collectedItems);
    if (!member.finished && std::exchange(member.items, balance) != balance) Store(call, member);
    total += member.items;
  }
  for (const Member& member : group)
    if (!member.finished)
      SetGroupMessage(call.AccountOf(member.account), GroupMessageFor(call, member, group));
  return total;
}

std::string OwnMessages(const Call& call) { return call.account->Data(messagesKey).value_or(""); }

// ---- rewards

/// If the player already owns the event's pet, grants the fallback instead.
void GrantGroupReward(Call& call, const CollectionEvent& event, std::size_t reward, Member& member) {
  const bool isPetOwned = reward + 1 == event.rewards.size() && call.account->Owns(event.petId);
  const CollectionReward& granted =
      isPetOwned ? call.title.collectionEvents.petFallback : event.rewards[reward];
  call.account->Grant(*call.title.FindItem(granted.itemId));
  member.claimed |= std::int64_t{1} << reward;
}

/// Grants the rewards that the group has reached but the member hasn't claimed, and ends the membership. The
/// member's items still count for the rest of the group.
void FinishMembership(Call& call, Member member) {
  const CollectionEvent event = EventOf(call, member);
  const std::int64_t total = RefreshGroup(call, member);
  member.items = call.account->Balance(collectedItems);
  member.finished = true;
  for (std::size_t reward = 0; reward < event.rewards.size(); ++reward)
    if (event.rewards[reward].cost <= total && !member.HasClaimed(reward))
      GrantGroupReward(call, event, reward, member);
  Store(call, member);
  call.account->SetBalance(collectedItems, 0);
  SetGroupMessage(*call.account, nullptr);
}

/// Returns the caller's membership in the running event, and founds a group if the caller has none. Returns
/// nothing if no event runs, or if the caller has already finished it.
std::optional<Member> EnterRunningEvent(Call& call) {
  const auto event = call.title.collectionEvents.RunningAt(call.now);
  if (!event) return {};
  const std::int64_t account = call.account->Number();
  if (const auto open = OpenMembership(call, account)) {
    if (open->eventStart == event->start) return open;
    FinishMembership(call, *open);
  }
  // A player who has already finished this event can't enter it again.
  if (call.database.Int("SELECT 1 FROM group_members WHERE account = ? AND event_start = ?", account,
                        event->start))
    return {};
  const Member founder{.account = account, .eventStart = event->start, .group = account};
  Store(call, founder);
  call.account->SetBalance(collectedItems, 0);
  return founder;
}

// ---- the functions. The session says which player calls, whatever FacebookId the request contains.

std::string JoinCollectionEvent(Call& call) {
  if (const auto member = EnterRunningEvent(call)) RefreshGroup(call, *member);
  return OwnMessages(call);
}

/// Returns the member who sent the invitation. Empty if the two ids in the request belong to different
/// players, or if the sender takes no part in the running event.
std::optional<Member> InvitorOf(const Call& call) {
  const Arguments invitor = call.arguments.Object("Invitor");
  const std::string& facebookId = invitor.Text("invitorFacebookId");
  const auto account =
      call.database.Int("SELECT number FROM accounts WHERE id = ?", invitor.Text("invitorPlayFabId"));
  if (!account || call.AccountOf(*account).FacebookId() != facebookId) return {};
  const auto member = OpenMembership(call, *account);
  return member && IsOfRunningEvent(call, *member) ? member : std::nullopt;
}

/// Moves the player to the group of the player who sent the invitation. Items and claimed rewards are kept.
std::string AcceptCollectionEventInvite(Call& call) {
  const auto invitor = InvitorOf(call);
  if (!invitor || std::ssize(GroupOf(call, *invitor)) > call.title.collectionEvents.maxFriendInvites)
    return OwnMessages(call);
  if (const auto before = EnterRunningEvent(call)) {
    Member moved = *before;
    moved.group = invitor->group;
    Store(call, moved);
    RefreshGroup(call, *before);
    RefreshGroup(call, moved);
  }
  return OwnMessages(call);
}

/// Accepts items even after the event's end, as the game may have been offline. But a player who has finished
/// the event can't add more.
std::string SubmitCollectionEventItems(Call& call) {
  const int items = call.arguments.Int("CollectedItems", submittedItems);
  if (const auto member = OpenMembership(call, call.account->Number())) {
    call.account->Add(collectedItems, items);
    RefreshGroup(call, *member);
  }
  return OwnMessages(call);
}

std::string UpdateCollectedItems(Call& call) {
  if (const auto member = OpenMembership(call, call.account->Number())) RefreshGroup(call, *member);
  return "{}";
}

/// No result when the reward isn't reached yet, or is claimed already.
std::string GrantCollectionEventReward(Call& call) {
  call.CheckCatalog("Catalog");
  const int lastReward = static_cast<int>(call.title.collectionEvents.rewards.size());
  const auto reward =
      static_cast<std::size_t>(call.arguments.Int("RewardIndex", {.least = 0, .most = lastReward}));
  auto member = OpenMembership(call, call.account->Number());
  if (!member || member->HasClaimed(reward)) return "";
  const CollectionEvent event = EventOf(call, *member);
  if (RefreshGroup(call, *member) < event.rewards[reward].cost) return "";
  GrantGroupReward(call, event, reward, *member);
  Store(call, *member);
  RefreshGroup(call, *member);
  return ToText(call.account->InventoryResult());
}

/// No result while the group's event still runs.
std::string FinishCollectionEvent(Call& call) {
  call.CheckCatalog("Catalog");
  if (const auto member = OpenMembership(call, call.account->Number())) {
    if (IsOfRunningEvent(call, *member)) return "";
    FinishMembership(call, *member);
  }
  return ToText(call.account->InventoryResult());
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
