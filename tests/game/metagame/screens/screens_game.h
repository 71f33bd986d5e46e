// The game on its island, with helpers to look at screens.
#pragma once
#include "engine/render/screen.h"
#include "game/metagame/islands/island_game.h"
#include "game/metagame/screens/metagame_ui.h"

class ScreensGame : public IslandGame {
 public:
  static QIV::Metagame::UI::MetagameUI& Screen() { return *Metagame().UI(); }
  /// The island screen of the first levels has no progress bar and no support icon. After Arrive, which only
  /// sets a higher level once the screen is open, this adds them.
  void ShowBarAndSupport() {
    Screen().Show(Metagame(), *QIV::ServiceLocator::GetGameService());
    Play(0.5);
  }
  /// Returns the class of the top screen: "OrderBoardUI".
  static std::string_view Top() { return Screens().GetTopUIContainer()->Class().name; }
  testing::AssertionResult Shows(std::string_view screen) {
    return Until([screen] { return Top() == screen; }, 10) << "top screen: " << Top();
  }
  /// Finds an active object by the same names as Tap.
  static Engine::SceneObject* Find(std::string_view name) {
    Engine::SceneObject* found = nullptr;
    Engine::World::Current().Visit(false, [&](const Engine::SceneObject& object) {
      if (object.Active() && Engine::TapTargets::Matches(object, name))
        found = const_cast<Engine::SceneObject*>(&object);
      return !found;
    });
    return found;
  }
  static std::string TextOf(std::string_view name) {
    const Engine::SceneObject* label = Find(name);
    return label ? label->Get<Engine::Text>()->Value() : "(not shown)";
  }
  static void TapSky() {
    Engine::TapTargets::Tap(Engine::Vec2(Engine::Screen::Width(), Engine::Screen::Height()) *
                            Engine::Vec2(0.5f, 0.7f));
  }
  /// Plays until the island screen takes taps again, and closes toasters on the way.
  testing::AssertionResult ReturnsToIslandScreen() {
    return Until([this] {
      if (Top() == "ImageToaster") TapSky(), Play(0.2);
      return Top() == "MetagameUI" && Cameras().AnimationState() == State::Idle &&
             CanTap("MetagameUI/Play") && !Vexo::LoadingScreen::IsActive() &&
             !QIV::ServiceLocator::GetInputService()->IsPaused();
    });
  }
};
