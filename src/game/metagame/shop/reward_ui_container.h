// The popup that shows what was just granted. It grants nothing itself.
#pragma once
#include <functional>

#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/ids/reward.h"
#include "game/events/challenge/daily_challenge_theme_id.h"
#include "game/ui/dynamic_ui_container.h"

namespace QIV {

enum class RewardUIType { Default = 0, DailyChallenge = 1, CollectionEvent = 2 };

class RewardUIContainer : public UI::DynamicUIContainer {
 public:
  using Action = std::function<void()>;
  using Pet = Backend::Data::PetData::PetId;
  static constexpr std::string_view DEFAULT_REWARD_UI = "DefaultRewardUI",
                                    COLLECTION_EVENT_REWARD_UI = "CollectionEventRewardUI";
  static void Describe(Engine::Description<RewardUIContainer>& d) { d.Base<DynamicUIContainer>(); }

  /// `onContinue` runs when the player claims, before the popup has closed. `pet` is the pet that found the
  /// rewards.
  void Show(std::vector<Reward> rewards, Action onContinue, Pet pet = Pet::None);
  /// Shows the rewards in an event's own popup content.
  void ShowInSkin(RewardUIType type, const Engine::Template<UI::DynamicUIContent>& skin,
                  std::vector<Reward> rewards, Action onContinue);
  /// Uses the theme's skin. Returns false, and opens nothing, if it has none.
  bool ShowDailyChallenge(DailyChallengeThemeId themeId, std::vector<Reward> rewards, Action onContinue);
  /// Uses the collection event's theme while an event runs.
  void ShowCollectionEvent(std::vector<Reward> rewards, Action onContinue);
  using DynamicUIContainer::Show;

  RewardUIType UIType() const { return uiType; }
  const std::vector<Reward>& Rewards() const { return rewards; }
  Pet PetId() const { return petId; }
  /// Closes the popup and calls `onContinue`, once.
  void Claim();

 private:
  RewardUIType uiType = RewardUIType::Default;
  std::vector<Reward> rewards;
  Action continueCallback;
  Pet petId = Pet::None;
};

/// The content of RewardUIContainer. Rewards beyond the last slot are not shown.
class RewardUIController : public UI::DynamicUIContent {
 public:
  static void Describe(Engine::Description<RewardUIController>& d);
  void Initialize() override;
  bool OnBackButtonPressed() override;
  void Claim() { Container().Claim(); }

 private:
  RewardUIContainer& Container() const { return static_cast<RewardUIContainer&>(*parentUiContainer); }
  void ReskinForCollectionEvent();
  void ShowInSlot(std::size_t slot, const Reward& reward);
  void FitSlotsIntoPopup();

  Engine::Ref<Engine::Text> text;
  Engine::Ref<Engine::Image> background;                 // only set in the collection event's skin
  std::vector<Engine::Ref<Engine::Image>> rewardImages;  // the parent of each is its slot
  std::vector<Engine::Ref<Engine::Text>> rewardAmounts;
  Engine::Ref<Engine::Rect> slots;  // the fewer rewards there are, the larger they are shown
  float slotsWidth = 802, largestSlotsScale = 1.5f;
};

}  // namespace QIV
