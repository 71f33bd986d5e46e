// The screens before and after a level, as they look in a collection event.
#pragma once
#include "engine/ui/text.h"
#include "game/events/collection/themed_graphic.h"
#include "game/gameplay/contracts/game_mode.h"
#include "game/ui/ui_container.h"
#include "game/util/string_builder.h"

namespace QIV::Metagame {

/// Replaces parts of the pre-game screen, and applies the event's theme to every ThemedGraphic of that
/// screen.
class PreGameCollectionEventUI : public Vexo::SceneBehaviour, public IReskinnable {
 public:
  static void Describe(Engine::Description<PreGameCollectionEventUI>& d);

  void Show(int levelId, Gameplay::GameplayMode gameplayMode,
            const Engine::Asset<Engine::Sprite>& goalPicture);
  /// Restores the screen's standard look.
  void Hide();
  void Reskin(CollectionEventThemeId themeId) override;

 private:
  void ShowEventContent(bool isShown);
  Engine::SceneObject& Screen() const {
    return Object().FindInSelfOrAncestors<Vexo::UIContainer>()->Object();
  }

  std::vector<Engine::Ref<Engine::SceneObject>> replaces, hardLevel;
  Engine::Ref<Engine::Text> headerLevelText, headerObjectiveText;
  Engine::Ref<Engine::Image> goal;

  bool isHardLevel = false;
  Vexo::GCFree::Strings::StringBuilder levelBuilder{10};
};

}  // namespace QIV::Metagame

/// Replaces the post-game screen's standard content.
class PostGameCollectionEventUI : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PostGameCollectionEventUI>& d);

  void Show(int coins, std::string_view heading, int levelId);
  /// PostGameUI counts the score up in this text.
  Engine::Text& ScoreText() const { return *scoreText; }

 private:
  std::vector<Engine::Ref<Engine::SceneObject>> hardLevel;
  Engine::Ref<Engine::SceneObject> coinContainer;
  Engine::Ref<Engine::Text> scoreText, coinAmountText, itemAmountText, headerText;

  Vexo::GCFree::Strings::StringBuilder digits{6};
};
