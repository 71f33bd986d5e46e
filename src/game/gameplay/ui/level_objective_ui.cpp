#include "game/gameplay/ui/level_objective_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/util/script_localization.h"

namespace QIV::Gameplay::UI {

ENGINE_REGISTER(LevelObjectiveUI);

namespace {
struct TextKeys {
  const char *start, *end, *description;
};
/// In the order of GameMode.
constexpr TextKeys textKeysByMode[] = {
    {"Gameplay/GameModeClearTopRowForSwipe", "Gameplay/LevelWinSwipeClearTop", "Gameplay/GMClearTheTopInfo"},
    {"Gameplay/GameModeRescueAnimalsForSwipe", "Gameplay/LevelWinSwipeButterflies",
     "Gameplay/GMButterflyRescueInfo"},
    {"Gameplay/GameModeBeatTheBossForSwipe", "Gameplay/LevelWinSwipeBossBees", "Gameplay/GMBeatTheBeasInfo"}};
}  // namespace

void LevelObjectiveUI::Describe(Engine::Description<LevelObjectiveUI>& d) {
  using L = LevelObjectiveUI;
  d.Base<UIContainer>()
      .Fields<&L::animator, &L::headline, &L::description, &L::levelNumber, &L::goal,
              &L::gameModeConfiguration, &L::standardHardLevelSceneObjects, &L::timeTillAutoDisappearance>()
      .Operations<&L::Leave>();
}

void LevelObjectiveUI::Show(GameMode mode, IGameService& game, Form form, LevelOnBanner level) {
  const bool isLevelStart = form == Form::LevelStart;
  gameService = &game;
  const TextKeys& textKeys = textKeysByMode[static_cast<std::size_t>(mode)];
  headline->SetKey(isLevelStart ? textKeys.start : textKeys.end);
  description->SetKey(textKeys.description);
  goal->SetSprite(isLevelStart ? gameModeConfiguration->PictureOf(mode, level.rack)
                               : gameModeConfiguration->ReachedPictureOf(mode, level.rack));
  levelNumber->Object().SetActive(level.number > 0);
  levelText.OverwriteWithFormat(Loc::ScriptLocalization::PreGame::Level(), level.number).Draw(*levelNumber);
  standardHardLevelSceneObjects.ToggleVisualsByLevelDifficulty(level.hard, game.Gameplay()->GameplayMode());
  Show();
  // Early in the tutorial, levels show no banner. But its closing starts the next steps, such as the result
  // after a win. So the banner opens, and closes at once.
  if (const ITutorialsInLevel* tutorials = game.Gameplay()->Tutorials();
      tutorials && !tutorials->ObjectiveBannerIsKnown())
    return InstantClose();
  timeTillAutoDisappearance.Restart();
  game.Input()->Pause(this, {.gestures = true});
  animator->SetTrigger(isLevelStart ? "LevelStart" : "LevelEnd");
  Audio::PlaySound(Audio::AudioActionNames::PlaySwipeSound);
}

/// When the banner's time is up, starts the animation that hides it. At its end, this animation calls
/// CloseWhenUncovered.
void LevelObjectiveUI::Update() {
  if (timeTillAutoDisappearance.JustEnded()) animator->SetTrigger("UIClosed");
}
void LevelObjectiveUI::Leave() {
  if (!timeTillAutoDisappearance.Running()) return;
  timeTillAutoDisappearance.Reset(/*restartDirectly=*/false);
  animator->SetTrigger("UIClosed");
}

void LevelObjectiveUI::Closed() {
  UIContainer::Closed();
  timeTillAutoDisappearance.Reset(/*restartDirectly=*/false);
  gameService->Input()->UnPause(this);
  gameService->Gameplay()->OnObjectiveUIClosed().CallListeners();
}

}  // namespace QIV::Gameplay::UI
