// Asks the player to rate the game with one to five stars. 4 or 5 stars open the store's page, and fewer
// stars open the support chat.
#pragma once
#include "game/ui/ui_container.h"

namespace QIV {

class RateUsUI : public UI::UIContainer {
 public:
  static constexpr int RATING_THRESHOLD_HELPSHIFT = 3, RATING_THRESHOLD_STORE_REVIEW = 4;
  static void Describe(Engine::Description<RateUsUI>& d);
  /// A listener of RateUsService::OnRateUsDue.
  static void OnRateUsDue();

  void ShowUI();
  void ShowPopupFromQueue() override { ShowUI(); }
  /// False during a level.
  bool MayLeaveQueue() const override;

  // ---- from the controls
  /// Stars count from 1.
  void OnStarTapped(int star);
  void OnRateUsButtonTapped();

 private:
  void ShowRating(int stars);

  Engine::Ref<Engine::SceneObject> rateButton;
  std::vector<Engine::Ref<Engine::SceneObject>> ratingStars;  // each covers a grey star when active
  int currentPlayerStarRating = -1;
};

}  // namespace QIV
