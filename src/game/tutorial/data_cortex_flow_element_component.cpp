/*
 * Sends tutorial milestones to analytics and keeps a player from reporting the same one twice. The
 * base component decides when to fire and remembers the player's answer; the derived one supplies
 * the event, and its static FireEvent also works without a component. From there, ReportMilestone
 * checks the user's list of fired events, looks up the category in a table, sends the event and
 * records it. While the account is changing, FireEvent queues the report instead, and it goes
 * through the same check once the new progress has loaded.
 */
#include "game/tutorial/data_cortex_flow_element_component.h"

#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"

namespace Vexo::FTUE {

void DataCortexFlowElementComponent::Describe(Engine::Description<DataCortexFlowElementComponent>& d) {
  using T = DataCortexFlowElementComponent;
  d.Base<FlowElementComponent>()
      .Fields<&T::onlyFireOnSave>()
      .Operations<&T::UserAccepted, &T::UserCanceled>();
}

void DataCortexFlowElementComponent::UserAccepted() {
  // Until the milestone fires, the latest answer wins: a Denied component becomes Granted here.
  // Once it has fired, answers no longer change the state.
  if (currentState != State::Fired) currentState = State::Granted;
}

void DataCortexFlowElementComponent::UserCanceled() {
  if (currentState != State::Fired) currentState = State::Denied;
}

void DataCortexFlowElementComponent::Save(bool sendTracking) {
  FlowElementComponent::Save(sendTracking);
  // Doesn't look at `onlyFireOnSave`, so a component that fired on completion fires again here;
  // ReportMilestone drops the repeat for the same player. When FTUEService skips through steps,
  // `sendTracking` is false and nothing is sent.
  if (sendTracking) Fire();
}

void DataCortexFlowElementComponent::Completed() {
  // Activated completes the component at once, so this runs as soon as the flow reaches it. Unless
  // the component waits for saving, an answer counts only if it was given before that.
  if (!onlyFireOnSave) Fire();
}

// Calls SendEvent even if the state is Fired already, because another player may have logged in since then.
void DataCortexFlowElementComponent::Fire() {
  // Must be read before the state is overwritten, or a denial would be lost. A player who has
  // given no answer is reported with `grant`.
  const bool denied = currentState == State::Denied;
  currentState = State::Fired;
  SendEvent(denied);
}

}  // namespace Vexo::FTUE

namespace QIV::FTUE {

// Only this class is registered, because the Vexo base leaves SendEvent pure and can't be
// instantiated.
ENGINE_REGISTER(DataCortexFlowElementComponent);

namespace {
/// `phylum` and `className` are the milestone's category in the analytics.
struct Milestone {
  DataCortexFTUEEvent event;
  std::string_view phylum, className;
};

// Events may share a class name; the phylum then tells them apart. PlayButton1 gives 0800 and
// PlayButton2 gives 1700, both with play_button.
constexpr Milestone milestones[] = {
    {DataCortexFTUEEvent::StartScreenReached, "0100", "start_screen_reached"},
    {DataCortexFTUEEvent::LoadingScreenPassed, "0200", "loading_screen_passed"},
    {DataCortexFTUEEvent::IntroDialogue1, "0300", "intro_dialogue"},
    {DataCortexFTUEEvent::IntroDialogue2, "0400", "intro_dialogue"},
    {DataCortexFTUEEvent::PetshopPrompt, "0500", "petshop_prompt"},
    {DataCortexFTUEEvent::PetPurchase1, "0600", "pet_purchase"},
    {DataCortexFTUEEvent::PetUnlockMoment1, "0700", "pet_unlock_moment"},
    {DataCortexFTUEEvent::PlayButton1, "0800", "play_button"},
    {DataCortexFTUEEvent::AnimatedFTUE1, "0900", "animated_ftue"},
    {DataCortexFTUEEvent::PostGameContinue1, "1000", "post_game_continue"},
    {DataCortexFTUEEvent::CompletionDialogueAfterLevel1, "1100", "post_game_banner"},
    {DataCortexFTUEEvent::OrderBoardButton, "1200", "order_board_button"},
    {DataCortexFTUEEvent::OrderBoardUpgrade, "1300", "order_board_upgrade"},
    {DataCortexFTUEEvent::IslandUpgrade, "1400", "island_upgrade"},
    {DataCortexFTUEEvent::RewardGrantedAfterLevel2, "1500", "reward_granted"},
    {DataCortexFTUEEvent::DiamondMessage, "1600", "diamond_message"},
    {DataCortexFTUEEvent::PlayButton2, "1700", "play_button"},
    {DataCortexFTUEEvent::AnimatedFTUE2, "1800", "animated_ftue"},
    {DataCortexFTUEEvent::PostGameContinue2, "1900", "post_game_continue"},
    {DataCortexFTUEEvent::ColorCustomization1, "2000", "color_customization"},
    {DataCortexFTUEEvent::ColorCustomization2, "2100", "color_customization"},
    {DataCortexFTUEEvent::ColorCustomization3, "2200", "color_customization"},
    {DataCortexFTUEEvent::ColorCustomization4, "2300", "color_customization"},
    {DataCortexFTUEEvent::ColorCustomization5, "2400", "color_customization"},
    {DataCortexFTUEEvent::PlayButton3, "2500", "play_button"},
    {DataCortexFTUEEvent::AnimatedFTUE3, "2600", "animated_ftue"},
    {DataCortexFTUEEvent::IngameFTUE3, "2700", "ingame_ftue"},
    {DataCortexFTUEEvent::PostGameContinue3, "2800", "post_game_continue"},
    {DataCortexFTUEEvent::PetshoPromptAfterLevel3, "2900", "petshop_prompt"},
    {DataCortexFTUEEvent::PetPurchase2, "3000", "pet_purchase"},
    {DataCortexFTUEEvent::PetUnlockMoment2, "3100", "pet_unlock_moment"},
    {DataCortexFTUEEvent::PlayButton4, "3200", "play_button"},
    {DataCortexFTUEEvent::AnimatedFTUE4, "3300", "animated_ftue"},
    {DataCortexFTUEEvent::ChargeBarFull, "3400", "ingame_ftue"},
    {DataCortexFTUEEvent::PostGameContinue4, "3500", "post_game_continue"},
    {DataCortexFTUEEvent::PlayButton5, "3600", "play_button"},
    {DataCortexFTUEEvent::AnimatedFTUE5, "3700", "animated_ftue"},
    {DataCortexFTUEEvent::IngameFTUE5, "3800", "ingame_ftue"},
    {DataCortexFTUEEvent::PostGameContinue5, "3900", "post_game_continue"},
    {DataCortexFTUEEvent::FTUECompleted, "4000", "ftue_completed"},
};

Milestone MilestoneOf(DataCortexFTUEEvent event) {
  const auto found = std::ranges::find(milestones, event, &Milestone::event);
  // An event without a row is still sent and recorded, with the same placeholder in both fields.
  // The result is a copy because the fallback is a temporary; its views stay valid, since they
  // point to string literals.
  return found != std::end(milestones) ? *found
                                       : Milestone{event, "not_implemented_event", "not_implemented_event"};
}

/// Does nothing if this player has reported the milestone before. `answer` is `grant` if the player has
/// followed the tutorial's step, and `deny` if the player has dismissed it.
void ReportMilestone(DataCortexFTUEEvent event, std::string_view answer) {
  Backend::UserService& user = Backend::UserService::Instance();
  if (std::ranges::count(user.FiredDataCortexFTUEEvents, event) > 0) return;
  const Milestone milestone = MilestoneOf(event);
  // Analytics names the levels of its categories after biology: kingdom, phylum, class and order. The answer
  // is the lowest level.
  DataCortexTrackingService::Instance().SendFTUEEvent(
      DataCortexFlowElementComponent::kingdom, milestone.phylum, milestone.className, /*order=*/answer);
  user.FiredDataCortexFTUEEvents.push_back(event);
  // The list prevents repeats after a restart only if it has been saved.
  user.SaveUserData({.onlySaveOffline = true, .deferred = true});
}

/// Milestones that were fired during a change of account. They are reported after the new player's record has
/// loaded.
struct PostponedMilestones {
  struct Report {
    DataCortexFTUEEvent event;
    // Only a view, so the text must outlive the change of account. `grant` and `deny` are
    // constants and do.
    std::string_view answer;
  };
  std::vector<Report> reports;
};
void ReportPostponedMilestones() {
  // Empties the queue before reporting, so that the next change of account doesn't send these
  // entries again.
  const auto postponed = std::exchange(Engine::State::Get<PostponedMilestones>().reports, {});
  // Goes in firing order: if a milestone was queued twice, its first answer is sent and the second
  // is dropped as a repeat.
  for (const auto& [event, answer] : postponed) ReportMilestone(event, answer);
}
}  // namespace

std::string_view DataCortexFTUEEventsExtension::EventToDataCortexPhylum(DataCortexFTUEEvent event) {
  return MilestoneOf(event).phylum;
}

std::string_view DataCortexFTUEEventsExtension::EventToDataCortexClassName(DataCortexFTUEEvent event) {
  return MilestoneOf(event).className;
}

void DataCortexFlowElementComponent::Describe(Engine::Description<DataCortexFlowElementComponent>& d) {
  d.Base<Vexo::FTUE::DataCortexFlowElementComponent>().Fields<&DataCortexFlowElementComponent::eventToSend>();
}

void DataCortexFlowElementComponent::FireEvent(DataCortexFTUEEvent eventToSend, std::string_view order) {
  Backend::UserService& user = Backend::UserService::Instance();
  // ReportMilestone reads and extends the current user's list, so it mustn't run while that user
  // is being replaced. It could otherwise check or mark the milestone for the wrong player.
  if (!user.IsChangingAccount()) return ReportMilestone(eventToSend, order);
  Engine::State::Get<PostponedMilestones>().reports.push_back({eventToSend, order});
  user.OnProgressLoaded.RegisterOnce(Engine::Listen<&ReportPostponedMilestones>());
}

}  // namespace QIV::FTUE
