// The backend calls of a collection event. The number of items that the player has collected is a currency of
// the backend. So actions that change this number, or grant rewards for it, return true from
// ChangesInventory.
#pragma once
#include "game/backend/queue/action_factory.h"

namespace com::kvib::qiv::action {

class PlayFabAcceptCollectionEventInviteAction;
class PlayFabSubmitCollectionEventItemsAction;
class PlayFabGrantCollectionEventRewardAction;

// The queue file stores these records under the names of their classes and fields, so don't rename them.
namespace vo {

struct PlayFabAcceptCollectionEventInviteVO {
  using Action = PlayFabAcceptCollectionEventInviteAction;
  static void Describe(Engine::Description<PlayFabAcceptCollectionEventInviteVO>& d);
  std::string invitorPlayFabId, invitorFacebookId;
};

struct PlayFabSubmitCollectionEventItemsVO {
  using Action = PlayFabSubmitCollectionEventItemsAction;
  static void Describe(Engine::Description<PlayFabSubmitCollectionEventItemsVO>& d);
  int collectedItems = 0;
};

struct PlayFabGrantCollectionEventRewardVO {
  using Action = PlayFabGrantCollectionEventRewardAction;
  static void Describe(Engine::Description<PlayFabGrantCollectionEventRewardVO>& d);
  int rewardIndex = 0;
};

}  // namespace vo

/// If the answer contains messages, they replace the player's messages. One of them lists the player's group.
template <class Base>
class CollectionEventMessagesAction : public Base {
 public:
  using Base::Base;
  bool ChangesInventory() const override { return true; }

 protected:
  void CallAndUpdateMessages(std::string_view function, Engine::Json parameter);

 private:
  void OnScriptError(const std::string& error) override {
    const bool scriptReturnedNothing = error.empty();  // then there are no new messages
    if (scriptReturnedNothing)
      this->Succeed();
    else
      this->Fail(error);
  }
};

class PlayFabJoinCollectionEventAction : public CollectionEventMessagesAction<QIV::Backend::ActionBase<>> {
  void Send() override;
};

/// Fails at once for a player without a linked Facebook account.
class PlayFabAcceptCollectionEventInviteAction
    : public CollectionEventMessagesAction<
          QIV::Backend::PersistedAction<vo::PlayFabAcceptCollectionEventInviteVO>> {
 public:
  using CollectionEventMessagesAction::CollectionEventMessagesAction;

 private:
  void Send() override;
};

class PlayFabSubmitCollectionEventItemsAction
    : public CollectionEventMessagesAction<
          QIV::Backend::PersistedAction<vo::PlayFabSubmitCollectionEventItemsVO>> {
 public:
  using CollectionEventMessagesAction::CollectionEventMessagesAction;

 private:
  void Send() override;
};

/// Makes the backend write the members' current item counts into the group's messages. The next pull
/// downloads them.
class PlayFabUpdateCollectionEventMessageCollectedItemsAction : public QIV::Backend::ActionBase<> {
 public:
  bool OverrideExistingActionOnEnqueue() const override { return true; }

 private:
  void Send() override;
  void OnScriptError(const std::string&) override { Succeed(); }
};

/// Before the listeners of OnDone() are called, the answer replaces the inventory and the balances.
class CollectionEventInventoryAction : public QIV::Backend::ActionBase<> {
 public:
  bool ChangesInventory() const override { return true; }

 protected:
  void CallAndUpdateInventory(std::string_view function, Engine::Json parameter);

 private:
  void OnScriptError(const std::string& error) override;
};

class PlayFabGrantCollectionEventRewardAction : public CollectionEventInventoryAction {
 public:
  explicit PlayFabGrantCollectionEventRewardAction(vo::PlayFabGrantCollectionEventRewardVO record)
      : record(record) {}

 private:
  void Send() override;
  vo::PlayFabGrantCollectionEventRewardVO record;
};

class PlayFabFinishCollectionEventAndGrantRewards : public CollectionEventInventoryAction {
  void Send() override;
};

}  // namespace com::kvib::qiv::action
