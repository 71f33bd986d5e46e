// Shows how far an island is built up: three stars, and a bar that fills on the way to each star.
#pragma once
#include "engine/animate/state_behaviour.h"
#include "engine/animate/tween.h"
#include "engine/ui/image.h"
#include "engine/ui/rect.h"
#include "game/metagame/islands/metagame_progress.h"
#include "game/ui/ui_mask.h"

namespace QIV::Metagame::UI {

/// Belongs on the island screen, on the same object as a MetagameProgress. In UpdateWidth and StarsGained, a
/// null `island` stands for the bar's current island.
class MetagameProgressBar : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<MetagameProgressBar>& d);

  /// Null until the island screen is first shown.
  static MetagameProgressBar* Instance();
  void Initialize();

  void SetIslandData(const IslandData* island) { islandData = island; }
  /// Shows the island's icon, stars and progress, without animation.
  void ShowIsland(const IslandData& island);
  /// With `tween`, animates the change. For a new star, the bar fills up and then starts again from empty.
  void UpdateWidth(const IslandData* island, bool tween);
  /// Shows the stars and the progress of the bar's island, and animates what has changed.
  void AnimateNewProgress() { UpdateWidth(/*island=*/nullptr, /*tween=*/true); }
  /// -1: the player's current island.
  void UpdateIcon(int islandIndex);
  int StarsGained(const IslandData* island) const;
  /// Whether the island has its third star, but the bar hasn't shown it yet.
  bool JustUnlocked3rdStar() const;
  /// 0 to 1 on the way to the next star; 1 with all three.
  float BarCompletion() const { return barCompletion; }
  Vexo::UIMask* UIMask() const { return uIMask.Get(); }

  /// Called by a tap on the bar.
  void ToggleToaster();

  void Started() override;

 private:
  int StarsAt(float points, const IslandData& island) const;
  /// Shows the island's stars. Returns whether their number has changed.
  bool UpdateStars(bool showEffect);
  void UpdateStar(Engine::Image& star, bool isFull, bool showEffect);
  float CompletionOfNextStar() const;
  void ShowBarCompletion(bool tween);
  /// Sets the width of the bar's filled part. With `tween`, animates growth, but shrinks at once. Returns the
  /// seconds to wait before the next change.
  float UpdateToWidth(float width, bool tween);
  Engine::Routine FillAndBeginNextBar();
  Engine::Routine Shine();

  Engine::Ref<Engine::Image> islandIcon;
  Engine::Ref<Engine::Rect> bar, barInside, shine;
  float minWidth = 45, maxWidth = 0;
  Engine::Asset<Engine::Sprite> emptyStar, fullStar;
  std::vector<Engine::Ref<Engine::Image>> stars;
  Engine::Ref<Vexo::UIMask> uIMask;
  float shineAnimationSpeed = 0;  // units a second

  const IslandData* islandData = nullptr;
  float barCompletion = 0, lastWidth = -1, lastProgressPoints = 0;
  double lastToggled = -1;
  Engine::Tween barWidthTween;
  Engine::RoutineHandle nextBarRoutine, shineRoutine;
};

/// Runs when the bar has slid into view: shows the progress made while it was hidden. The third star appears
/// only after the chest has opened.
class MetagameBarSlideInDone : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<MetagameBarSlideInDone>& d) { d.Base<StateBehaviour>(); }
  void Enter(Engine::Animator&, const Engine::AnimatorState&) override;
};

/// The progress bar of the island selection. Shows the progress of the island on the current page.
class IslandSelectionProgressBar : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<IslandSelectionProgressBar>& d);
  /// Null until the selection is first shown.
  static IslandSelectionProgressBar* Instance();
  /// Shows the island's stars, and a bar that fills on the way to each star. If `island` is null, shows the
  /// same as the island screen's bar.
  void UpdateBar(const IslandData* island);

  void Created() override;
  void Started() override;

 private:
  bool updated = false;
  Engine::Ref<Engine::Rect> barInside;
  float minWidth = 45, maxWidth = 0;
  Engine::Asset<Engine::Sprite> emptyStar, fullStar;
  std::vector<Engine::Ref<Engine::Image>> stars;
};

}  // namespace QIV::Metagame::UI
