// A progress bar with rewards on it, and a shelf whose items fill several pages.
#include "engine/animate/tween.h"
#include "engine/ui/canvas.h"
#include "game/ui/widgets/grid_creators.h"
#include "game/ui/widgets/multi_area_progress_bar.h"
#include "game/ui/widgets/ui_marketing_hider.h"

namespace Gallery {

using namespace Engine;

namespace {
// Collect and StartOver change only the points on the bar. The bar then reports how many areas are
// full, and ShowWonRewards reveals as many rewards. The shelf is separate from this and is laid
// out once, in Started.
class RewardTrack : public Behaviour {
 public:
  static void Describe(Description<RewardTrack>& d) {
    using R = RewardTrack;
    d.Base<Behaviour>()
        .Fields<&R::bar, &R::won, &R::shelf, &R::turner>()
        .Operations<&R::Collect, &R::StartOver, &R::HideClutter>();
  }
  void Started() override {
    Get<Canvas>()->SetCamera(Camera::Main());  // without a camera, the canvas would show no particles
    // Must come before Collect below, or the areas filled by the first points would reveal
    // nothing.
    bar->OnReachedNewArea.RegisterListener(Listen<&RewardTrack::ShowWonRewards>(this));
    std::vector<Rect*> things;
    // The grid gets the children that the shelf has now. Any added later would need another call.
    for (auto& thing : shelf->Object().Children()) things.push_back(Rect::Of(*thing));
    Vexo::CanvasUI::GridCreators::RepositionGrid(*shelf, things, /*verticalScrollBar=*/turner.Get(),
                                                 /*horizontalScrollBar=*/nullptr, /*isVerticalList=*/true);
    // Hides the rewards and sets the bar to 0, so that the 25 points count from there.
    StartOver();
    Collect(25);
  }

 private:
  void Collect(int points) { bar->UpdateBar(points, /*showAnimation=*/true, /*add=*/true); }
  void StartOver() {
    for (auto& reward : won) reward->SetActive(false);
    bar->UpdateBar(0, /*showAnimation=*/false, /*add=*/false);
  }
  // `fullAreas` is a total, not an increase. With three rewards, 2 shows the first two, and 5
  // shows all three. It must not be negative, as the cast would make it huge.
  void ShowWonRewards(int fullAreas) {
    for (std::size_t i = 0; i < won.size() && i < static_cast<std::size_t>(fullAreas); ++i) {
      // Skips rewards that are already visible, so that their animation doesn't start again.
      if (won[i]->ActiveSelf()) continue;
      won[i]->SetActive(true);
      Tween::ScaleFrom(*won[i], Vec3(0), 0.4f).Ease(Ease::OutBack);
    }
  }
  void HideClutter(bool hide) {
    using Hider = Vexo::UI::UIMarketingHider;
    Hider::HideUIForMarketing(hide ? Hider::HidingLevel::HideClutter : Hider::HidingLevel::NoHiding);
  }

  Ref<Vexo::UI::MultiAreaProgressBar> bar;
  std::vector<Ref<SceneObject>> won;
  Ref<Rect> shelf;
  Ref<Scrollbar> turner;
};
ENGINE_REGISTER(RewardTrack);
}  // namespace

}  // namespace Gallery
