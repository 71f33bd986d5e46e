// The two popups inside a level of a daily challenge. They show the challenge that the level belongs to, even
// if this challenge has already ended.
#pragma once
#include "game/metagame/events/challenge/daily_challenge_end_ui.h"
#include "game/metagame/events/challenge/daily_challenges_rewards_controller.h"
#include "game/player/records/item_vo.h"
#include "game/ui/widgets/grouped_digits.h"

namespace QIV::DailyChallenge {

class DailyChallengeDontLeaveUIContainer : public ContinuingPopup {
 public:
  static void Describe(Engine::Description<DailyChallengeDontLeaveUIContainer>& d) {
    d.Base<ContinuingPopup>();
  }
  /// Warns the player who wants to leave the level. Calls `leaveLevel` if the player still wants to.
  bool Show(Action leaveLevel);
  using ContinuingPopup::Show;
};

class DailyChallengeDontLeaveUIController : public ThemedContent {
 public:
  static void Describe(Engine::Description<DailyChallengeDontLeaveUIController>& d);
  void Initialize() override;
  bool OnBackButtonPressed() override;

  /// Returns to the level.
  void OnCloseButtonClicked();
  /// Leaves the level.
  void OnContinueButtonClicked();

 private:
  Engine::Ref<Engine::Text> headlineText, contentText, buttonText;
  Engine::Ref<DailyChallengesRewardsController> rewardsController;
};

/// Offers more bubbles for sale. The callbacks must close the popup.
class DailyChallengesDesperateBuyUIContainer : public ThemedPopup {
 public:
  using Answer = std::function<void(Vexo::UIContainer& offer)>;
  using ItemVO = QIV::ItemVO;
  static void Describe(Engine::Description<DailyChallengesDesperateBuyUIContainer>& d) {
    d.Base<ThemedPopup>();
  }
  bool Show(int amountOfBubbles, const ItemVO& catalogItem, Answer confirmCallback, Answer cancelCallback);
  using ThemedPopup::Show;

  int AmountOfBubbles = 0;
  ItemVO CatalogItem;
  Answer ConfirmCallback, CancelCallback;

 protected:
  Vexo::Input::InputPause PausedInput() const override { return {.gestures = true}; }
};

class DailyChallengesDesperateBuyUIController : public ThemedContent {
 public:
  static void Describe(Engine::Description<DailyChallengesDesperateBuyUIController>& d);
  void Initialize() override;
  bool OnBackButtonPressed() override;

  void OnConfirmButtonClicked();
  /// Opens the don't-leave popup, which asks the player before the offer is declined.
  void OnCancelButtonClicked();
  void OnGemsButtonClicked();

 private:
  DailyChallengesDesperateBuyUIContainer& Offer() const {
    return Container<DailyChallengesDesperateBuyUIContainer>();
  }
  void DrawGems(int gems) { currentGemAmount->Set(QIV::UI::Grouped(gems)); }

  Engine::Ref<Engine::Text> headlineText, descriptionText, purchaseText, buttonText, currentGemAmount,
      confirmButtonCurrencyCost;
  Engine::Ref<Engine::Image> confirmButtonCurrency;
  Engine::Ref<DailyChallengesRewardsController> rewardsController;
};

}  // namespace QIV::DailyChallenge
