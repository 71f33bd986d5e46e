// How far an island has come: three stars, and a bar that fills on the way to each.
#pragma once
#include "engine/animate/state_behaviour.h"
#include "engine/animate/tween.h"
#include "engine/ui/image.h"
#include "engine/ui/rect.h"
#include "game/metagame/islands/metagame_progress.h"
#include "game/ui/ui_mask.h"

namespace QIV::Metagame::UI {

/// On the island screen, beside a MetagameProgress. Where no island is given, the last one is meant.
class MetagameProgressBar : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<MetagameProgressBar>& d);

  /// None before the island screen was shown.
  static MetagameProgressBar* Instance();
  void Initialize();

  void SetIslandData(const IslandData* island) { islandData = island; }
  /// Its icon, stars and fill at once.
  void ShowIsland(const IslandData& island);
  /// With `tween` new stars burst, and the bar fills up and begins again on the way.
  void UpdateWidth(const IslandData* island, bool tween);
  /// -1: the player's current island.
  void UpdateIcon(int islandIndex);
  int StarsGained(const IslandData* island) const;
  /// The bar has not shown it yet.
  bool JustUnlocked3rdStar() const;
  /// 0 to 1 on the way to the next star; 1 with all three.
  float BarCompletion() const { return barCompletion; }
  Vexo::UIMask* UIMask() const { return uIMask.Get(); }

  /// From a tap on the bar.
  void ToggleToaster();

  void Started() override;

 private:
  int StarsAt(float points, const IslandData& island) const;
  void UpdateStar(Engine::Image& star, bool isFull, bool showEffect);
  /// Gives the seconds that it takes.
  float UpdateToWidth(float width, bool tween);
  Engine::Routine BeginNextBar(float firstDelay);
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

/// On the state that follows the bar's slide-in: shows what was gained while the bar was away. The third star
/// waits for the chest.
class MetagameBarSlideInDone : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<MetagameBarSlideInDone>& d) { d.Base<StateBehaviour>(); }
  void Enter(Engine::Animator&, const Engine::AnimatorState&) override;
};

/// The same without motion, for the island on the page of the selection. On any other screen it shows what
/// the island screen's bar does.
class IslandSelectionProgressBar : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<IslandSelectionProgressBar>& d);
  /// None before the selection was shown.
  static IslandSelectionProgressBar* Instance();
  /// A star that has just been reached leaves this bar full. Without an island it is as full as that of the
  /// island screen.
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
