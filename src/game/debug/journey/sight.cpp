/*
 * Answers the robot's questions by reading the game's services and walking the scene, and keeps no
 * state between calls. GameIsLoaded is the gate: TopScreen, IsLoggedIn and the dialog checks ask
 * it before they use the UI or backend services. TopScreen also rules out covers and screens that
 * aren't fully open, and NameOfView builds on it. Describe passes no such gate but tests the
 * services it fetches for null, so it can also report on a game that is still loading.
 */
#include "game/debug/journey/sight.h"

#include "engine/app/tap_targets.h"
#include "engine/scene/world.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/input/touch_input_handler.h"
#include "game/core/service_locator.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/ui_flow_element_component.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/loading_screen_progress.h"
#include "game/ui/ui_service.h"
#include "game/util/enum_service.h"
#include "game/util/script_localization.h"

namespace QIV::Debug::Sight {

namespace {
std::string ClassName(const Vexo::UIContainer& screen) { return std::string(screen.Class().name); }

/// Whether a dialog with this text is open. Searches all open dialogs, since another screen may just have
/// opened on top.
bool IsDialogOpenWith(const std::string& (*getText)()) {
  // The popup count comes second, since the UI service is used without a null check. At zero it
  // saves a walk through the whole scene.
  if (!GameIsLoaded() || ServiceLocator::GetUIService()->PopupCount() == 0) return false;
  std::vector<Engine::Text*> texts;
  Engine::World::Current().Visit(/*inactiveToo=*/false, [&texts](const Engine::SceneObject& object) {
    if (const auto* dialog = object.Get<ConfirmUI>(); dialog && dialog->Open())
      object.FindAllInSubtree(texts);
    return true;
  });
  // The whole text must be equal, so a label that merely contains the wanted words doesn't count.
  return std::ranges::any_of(texts,
                             [getText](const Engine::Text* text) { return text->Value() == getText(); });
}
}  // namespace

// The answer turns false again if the loading bar comes back, so ask anew in each frame.
bool GameIsLoaded() { return ServiceLocator::GetGameService() && !Vexo::LoadingScreenProgress::IsActive(); }

bool IsCovered() { return Vexo::LoadingScreen::IsLoadingScreenOrSpinnerActive(); }

std::string AccountId() { return Backend::UserService::Instance().PlayFabUserId(); }

bool IsLoggedIn() {
  // GameIsLoaded must stay first: the backend service is used here without a null check.
  return GameIsLoaded() && ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn() &&
         Backend::UserService::Instance().isCompletelyLoaded;
}

Vexo::UIContainer* TopScreen() {
  if (!GameIsLoaded() || IsCovered()) return nullptr;
  Vexo::UIContainer* top = ServiceLocator::GetUIService()->GetTopUIContainer();
  // A top container in any other state gives null, so rules that need a screen do nothing until it
  // is open.
  return top && top->CurrentState() == Vexo::UIContainer::State::Open ? top : nullptr;
}

Gameplay::GameplayService* Level() {
  const IGameService* game = ServiceLocator::GetGameService();
  // The cast also gives null when another kind of gameplay is running, or none.
  auto* level = game ? dynamic_cast<Gameplay::GameplayService*>(game->Gameplay()) : nullptr;
  return level && level->Level() ? level : nullptr;
}

// These dialogs are all ConfirmUI, so only their text tells them apart.
bool IsQuitDialogOpen() { return IsDialogOpenWith(Loc::ScriptLocalization::Misc::QuitDialogHeadline); }
bool IsLockedPetDialogOpen() { return IsDialogOpenWith(Loc::ScriptLocalization::PetList::PlayLevels); }
bool IsAccountChangeDialogOpen() {
  return IsDialogOpenWith(Loc::ScriptLocalization::Facebook::ResetProgress);
}

std::string NameOfView() {
  // The order decides which name wins. A modal window comes first, even during loading, and a
  // tutorial step hides the name of the screen beneath it: with "SettingsUI" open and the step
  // "PetFeedingTap" showing, the result is "StepPetFeedingTap".
  if (const Engine::SceneObject* window = Engine::UIEvents::Modal()) return window->Name();
  if (!GameIsLoaded()) return Engine::World::Current().ActiveScene().Name();
  const Vexo::UIContainer* screen = TopScreen();
  if (!screen) return "";
  const auto* tutorials = ServiceLocator::GetFTUEService();
  const auto* tutorialStep = tutorials ? tutorials->ShowingComponent() : nullptr;
  if (tutorialStep) return "Step" + std::string(Vexo::EnumService::ToName(tutorialStep->Step()));
  return ClassName(*screen);
}

std::string Describe() {
  std::string text = "  open screens:";
  Engine::World::Current().Visit(/*inactiveToo=*/false, [&text](const Engine::SceneObject& object) {
    if (const auto* screen = object.Get<Vexo::UIContainer>(); screen && screen->Open())
      text += ' ' + ClassName(*screen);
    return true;
  });
  if (Vexo::LoadingScreenProgress::IsActive()) text += " (loading bar)";
  if (Vexo::LoadingScreen::IsActive()) text += " (loading screen)";
  if (Vexo::LoadingScreen::IsSpinnerActive()) text += " (spinner)";
  if (const Engine::SceneObject* window = Engine::UIEvents::Modal()) text += " (" + window->Name() + ')';

  text += "\n  input is paused by:";
  if (const auto* input = dynamic_cast<Input::TouchInputHandler*>(ServiceLocator::GetInputService()))
    for (const auto& requester : input->PauseRequesters())
      if (requester) text += ' ' + requester->LogName();

  if (!Engine::UIEvents::Enabled()) text += " (and UI input is off)";

  if (const Backend::BackendService* backend = ServiceLocator::GetBackendService()) {
    const auto& queue = ActionService::Instance();
    std::string waiting = queue.GetActionQueueEntriesAsString();
    // Keeps the queue on one line of the report, whatever the number of entries.
    std::ranges::replace(waiting, '\n', ' ');
    text += backend->IsOnlineAndLoggedIn() ? "\n  logged in" : "\n  not logged in";
    text += ", with " + std::to_string(queue.ActionQueueCount()) + " actions in the queue: " + waiting;
  }

  text += "\n  can be tapped:";
  for (const Engine::TapTarget& target : Engine::TapTargets::All())
    if (Engine::Rect::Of(*target.object)) text += "\n    " + target.path;
  return text + '\n';
}

}  // namespace QIV::Debug::Sight
