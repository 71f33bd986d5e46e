#include "game/metagame/screens/metagame_progress_bar.h"

#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/core/time/time.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/metagame_bar_toaster.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame::UI {

using Engine::Tween;

ENGINE_REGISTER(MetagameProgressBar, MetagameBarSlideInDone, IslandSelectionProgressBar);

namespace {

constexpr float secondsToGrow = 0.75f, secondsAfterShrinking = 0.25f, secondsWhileFull = 0.05f;
constexpr float secondsOfStarPunch = 1, secondsBetweenToasters = 0.2f;
constexpr auto soundOfNewStar = Audio::AudioActionNames::PlayBuyPetSound;  // a new pet sounds the same
constexpr Engine::Vec3 barPunch{0, 0.2f, 0}, starPunch{0, 0.3f, 0.3f};

struct BarOfIslandScreen {
  Engine::Ref<MetagameProgressBar> bar;
};
struct BarOfIslandSelection {
  Engine::Ref<IslandSelectionProgressBar> bar;
};

float FillWidth(float completion, float minWidth, float maxWidth) {
  return completion > 0 ? minWidth + completion * (maxWidth - minWidth) : 0;
}

MetagameProgressState StateOfCurrentIsland() {
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  if (upgrades.WasTreasureChestGranted()) return MetagameProgressState::Complete;
  const bool isChestStillClosed = upgrades.IsTreasureChestAvailable();  // although the island is complete
  return isChestStillClosed ? MetagameProgressState::LockedChess : MetagameProgressState::BarNotFull;
}

/// Returns how full the bar of the island selection is, from 0 to 1. The bar fills once for each star. After
/// a new star, it stays full until the player gets a point for the next one.
float FullnessOfSelectionBar(const IslandData& island, int starsGained) {
  const bool hasAllStars = starsGained == MetagameProgress::maxStars;
  if (hasAllStars) return 1;
  const MetagameProgress& progress = *MetagameProgress::Instance();
  const auto pointsPerStar = static_cast<float>(progress.GetStarThreshold(island));
  float pointsInBar = progress.GetProgressPoints(island);
  // Takes away the points of earlier stars. If the last star has just been reached, the bar stays full.
  while (pointsInBar > pointsPerStar) pointsInBar -= pointsPerStar;
  return pointsInBar / pointsPerStar;
}

/// SizeDifference is the fill's whole size, as the fill is anchored at a single point.
void SetFillWidth(Engine::Rect& fill, float width) {
  fill.SetSizeDifference({width, fill.SizeDifference().y});
}

/// Like SetFillWidth, but the fill grows to its new width.
Tween AnimateFillWidth(Engine::Rect& fill, float width) {
  const Engine::Vec2 newSize(width, fill.SizeDifference().y);
  return Tween::Change<&Engine::Rect::SizeDifference, &Engine::Rect::SetSizeDifference>(fill, newSize,
                                                                                        secondsToGrow)
      .Ease(Engine::Ease::InOutSine);
}

}  // namespace

void MetagameProgressBar::Describe(Engine::Description<MetagameProgressBar>& d) {
  using B = MetagameProgressBar;
  d.Base<Vexo::SceneBehaviour>()
      .Needs<MetagameProgress>()
      .Fields<&B::islandIcon, &B::bar, &B::barInside, &B::shine, &B::minWidth, &B::maxWidth, &B::emptyStar,
              &B::fullStar, &B::stars, &B::uIMask, &B::shineAnimationSpeed>()
      .Operations<&B::ToggleToaster>();
}

MetagameProgressBar* MetagameProgressBar::Instance() {
  return Engine::State::Get<BarOfIslandScreen>().bar.Get();
}

void MetagameProgressBar::Initialize() {
  Engine::State::Get<BarOfIslandScreen>().bar = this;
  Get<MetagameProgress>()->Initialize();
}

void MetagameProgressBar::Started() {
  UpdateWidth(/*island=*/nullptr, /*tween=*/false);
  UpdateIcon(/*islandIndex=*/-1);
}

void MetagameProgressBar::ShowIsland(const IslandData& island) {
  UpdateWidth(&island, /*tween=*/false);
  UpdateIcon(island.Index());
}

void MetagameProgressBar::UpdateIcon(int islandIndex) {
  if (islandIndex == -1) islandIndex = Backend::UserService::Instance().CurrentIsland;
  if (const IslandData* island = ServiceLocator::GetBackendService()->GetIslandData(islandIndex))
    islandIcon->SetSprite(island->Landmark());
}

// ---- Stars

int MetagameProgressBar::StarsAt(float points, const IslandData& island) const {
  const int threshold = Get<MetagameProgress>()->GetStarThreshold(island);
  return std::min(static_cast<int>(points) / threshold, MetagameProgress::maxStars);
}

int MetagameProgressBar::StarsGained(const IslandData* island) const {
  if (!island) island = islandData;
  return island ? StarsAt(Get<MetagameProgress>()->GetProgressPoints(*island), *island) : 0;
}

bool MetagameProgressBar::JustUnlocked3rdStar() const {
  return StarsGained(/*island=*/nullptr) == MetagameProgress::maxStars &&
         StarsAt(lastProgressPoints, *islandData) < MetagameProgress::maxStars;
}

void MetagameProgressBar::UpdateStar(Engine::Image& star, bool isFull, bool showEffect) {
  const auto& sprite = isFull ? fullStar : emptyStar;
  if (star.Sprite() == sprite) return;
  star.SetSprite(sprite);
  if (!isFull) return;
  if (showEffect) {
    Audio::PlaySound(soundOfNewStar);
    ServiceLocator::GetMetagameService()->MetagameElementsPool().SpawnParticle(
        ParticleKind::MetaBarStar, star.GetTransform().Position());
  }
  Tween::Stop(star.Object(), /*complete=*/true);
  Tween::PunchScale(star.Object(), starPunch, secondsOfStarPunch);
}

// ---- The fill

void MetagameProgressBar::UpdateWidth(const IslandData* island, bool tween) {
  if (island) islandData = island;
  if (!islandData) return;
  const bool isAnimated = tween && Object().Active();  // a hidden bar changes at once
  const bool starsChanged = UpdateStars(/*showEffect=*/isAnimated);
  barCompletion = CompletionOfNextStar();
  if (!isAnimated) {
    StopRoutine(nextBarRoutine);  // its animation would change the width again
    ShowBarCompletion(/*tween=*/false);
  } else if (starsChanged) {
    // Fills the bar first, and only then shows `barCompletion`.
    StopRoutine(nextBarRoutine);
    nextBarRoutine = StartRoutine(FillAndBeginNextBar());
  } else {
    // If nextBarRoutine still runs for an earlier star, it may go on: it ends with `barCompletion`, too.
    ShowBarCompletion(/*tween=*/true);
  }
}

void MetagameProgressBar::ShowBarCompletion(bool tween) {
  const float width = FillWidth(barCompletion, minWidth, maxWidth);
  if (width == lastWidth) return;
  UpdateToWidth(width, tween);
  if (width > 0 && Object().Active()) {
    StopRoutine(shineRoutine);
    shineRoutine = StartRoutine(Shine());
  }
}

bool MetagameProgressBar::UpdateStars(bool showEffect) {
  const float points = Get<MetagameProgress>()->GetProgressPoints(*islandData);
  const int starsGained = StarsAt(points, *islandData);
  const bool starsChanged = starsGained != StarsAt(lastProgressPoints, *islandData);
  lastProgressPoints = points;
  for (std::size_t i = 0; i < stars.size(); ++i)
    UpdateStar(*stars[i], /*isFull=*/static_cast<int>(i) < starsGained, showEffect);
  return starsChanged;
}

/// Returns the fraction of the next star's points that the player has, or 1 with all stars.
float MetagameProgressBar::CompletionOfNextStar() const {
  const MetagameProgress& progress = *Get<MetagameProgress>();
  const float points = progress.GetProgressPoints(*islandData);
  if (StarsAt(points, *islandData) == MetagameProgress::maxStars) return 1;
  const auto pointsPerStar = static_cast<float>(progress.GetStarThreshold(*islandData));
  return std::fmod(points, pointsPerStar) / pointsPerStar;
}

float MetagameProgressBar::UpdateToWidth(float width, bool tween) {
  const bool grows = width >= lastWidth;
  barWidthTween.Stop(/*complete=*/true);
  if (tween && grows) {
    barWidthTween = AnimateFillWidth(*barInside, width);
    Tween::PunchScale(bar->Object(), barPunch, secondsToGrow);
    Tween::PunchScale(barInside->Object(), barPunch, secondsToGrow);
  } else {
    SetFillWidth(*barInside, width);
  }
  lastWidth = width;
  return grows ? secondsToGrow : secondsAfterShrinking;
}

// For a new star, fills the bar and empties it again. Then shows the progress towards the next star.
Engine::Routine MetagameProgressBar::FillAndBeginNextBar() {
  const float secondsToFill = UpdateToWidth(maxWidth, /*tween=*/true);
  co_await Engine::Seconds(secondsToFill + secondsWhileFull);
  const float secondsToEmpty = UpdateToWidth(/*width=*/0, /*tween=*/true);
  co_await Engine::Seconds(secondsToEmpty);
  AnimateNewProgress();
}

Engine::Routine MetagameProgressBar::Shine() {
  const float end = maxWidth + shine->Width();
  for (float x = 0; x < end; x += Vexo::Time::DeltaTime() * shineAnimationSpeed) {
    shine->SetAnchoredPosition({x, 0});
    co_await Engine::NextFrame();
  }
  shine->SetAnchoredPosition({end, 0});
}

// Despite its name, only shows the toaster, a speaker who explains the bar. The next tap closes it.
void MetagameProgressBar::ToggleToaster() {
  // Ignores a tap that follows the last one too closely.
  if (Engine::Frame::Time() - lastToggled <= double(secondsBetweenToasters)) return;
  lastToggled = Engine::Frame::Time();
  ServiceLocator::GetUIService()->GetUIContainer<MetagameBarToaster>().Show(StateOfCurrentIsland(), *this,
                                                                            /*showMask=*/true);
}

void MetagameBarSlideInDone::Enter(Engine::Animator&, const Engine::AnimatorState&) {
  MetagameProgressBar* bar = MetagameProgressBar::Instance();
  if (!bar || !bar->Object().Active()) return;
  // The third star must wait until the chest is open and the camera is back, or the chest's reward would hide
  // it. TreasureChest then shows the progress.
  const bool mayShowThirdStar =
      IslandUpgradeService::Instance().WasTreasureChestGranted() &&
      ServiceLocator::GetCameraService()->AnimationState() == CameraService::State::Idle;
  if (bar->JustUnlocked3rdStar() && !mayShowThirdStar) return;
  bar->AnimateNewProgress();
}

// ---- In the island selection

void IslandSelectionProgressBar::Describe(Engine::Description<IslandSelectionProgressBar>& d) {
  using B = IslandSelectionProgressBar;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&B::barInside, &B::minWidth, &B::maxWidth, &B::emptyStar, &B::fullStar, &B::stars>();
}

IslandSelectionProgressBar* IslandSelectionProgressBar::Instance() {
  return Engine::State::Get<BarOfIslandSelection>().bar.Get();
}

void IslandSelectionProgressBar::Created() { Engine::State::Get<BarOfIslandSelection>().bar = this; }

void IslandSelectionProgressBar::Started() {
  if (!updated && MetagameProgressBar::Instance()) UpdateBar(/*island=*/nullptr);
}

void IslandSelectionProgressBar::UpdateBar(const IslandData* island) {
  updated = true;  // so that Started doesn't replace what is shown now
  const MetagameProgressBar& barOfIslandScreen = *MetagameProgressBar::Instance();
  const int starsGained = barOfIslandScreen.StarsGained(island);
  const float completion =
      island ? FullnessOfSelectionBar(*island, starsGained) : barOfIslandScreen.BarCompletion();
  SetFillWidth(*barInside, FillWidth(completion, minWidth, maxWidth));
  for (std::size_t i = 0; i < stars.size(); ++i)
    stars[i]->SetSprite(static_cast<int>(i) < starsGained ? fullStar : emptyStar);
}

}  // namespace QIV::Metagame::UI
