// The carousel of all islands, from which the player travels.
#pragma once
#include "engine/scene/template.h"
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/page_view.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/metagame/screens/metagame_progress_bar.h"
#include "game/ui/ui_container.h"
#include "game/util/string_builder.h"

namespace QIV::Metagame {

class IslandSelectionUI;

/// An island's page in the carousel.
class IslandSelectionUIElement : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<IslandSelectionUIElement>& d);

  void Initialize(const IslandData& data, IslandSelectionUI& screen);
  /// A locked island is shown darker, with a lock.
  void SetActiveStateBasedOnIslandData();
  /// Hides the page until the next Initialize.
  void Clear();
  /// Called by a tap on the page.
  void Travel();

 private:
  Engine::Ref<Engine::Image> island;
  Engine::Colour inactiveColor;
  Engine::Ref<Engine::SceneObject> lockIcon;

  const IslandData* islandData = nullptr;
  Engine::Ref<IslandSelectionUI> islandSelectionUI;
  bool isActive = false;  // unlocked
};

/// While this screen is open, the island screen's progress bar shows the island of the current page.
class IslandSelectionUI : public QIV::UI::UIContainer {
 public:
  static void Describe(Engine::Description<IslandSelectionUI>& d);

  using UIContainer::Show;
  void Show(IGameService& game);
  /// -1 means the island of the current page. If the player is already there, only closes the screen.
  void TravelToIsland(int islandIndex);
  int IslandOfPage() const { return pageView->Page(); }
  void UpdateIslandList();
  void ShareIsland();
  void Close() override;

 protected:
  void Closed() override;

 private:
  void OnPageChanged(int page);
  void CloseBehindLoadingScreen();
  static void ShowCurrentIslandOnBar();

  Engine::Ref<Engine::SceneObject> scrollContent;
  Engine::Template<IslandSelectionUIElement> islandSelectionUIElementTemplate;
  Engine::Ref<Engine::PageView> pageView;
  Engine::Ref<Engine::Text> islandPets, islandName;
  Engine::Ref<Engine::Button> travelButton;
  Engine::Ref<Engine::SceneObject> navigateLeftArrow, navigateRightArrow, stats, lockedHint;
  Engine::Ref<UI::IslandSelectionProgressBar> progressBar;

  Engine::Ref<IGameService> gameService;
  std::vector<Engine::Ref<IslandSelectionUIElement>> islandSelectionUIElements;
  Vexo::GCFree::Strings::StringBuilder text{30};
};

}  // namespace QIV::Metagame
