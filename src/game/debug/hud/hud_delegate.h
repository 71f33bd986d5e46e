// The debug menu: three taps on a hidden button open a ring of nodes around a centre button.
#pragma once
#include "engine/ui/control.h"
#include "engine/ui/rect.h"
#include "game/debug/hud/hud_node.h"

namespace Quillmoor::Log {

class HUDDelegate : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<HUDDelegate>& d);
  /// Null outside debug builds.
  static HUDDelegate* Instance();

  /// Opens or closes the menu. While it is closed, its button is invisible.
  void Present(bool open);
  void OpenSubMenu(const std::string& title, const std::vector<RootNode>& subNodes);
  Engine::SceneObject& WidgetsRoot() const { return *widgetsRoot; }

  void Created() override;
  void Started() override;

 private:
  struct AdditionalPreferences {
    static void Describe(Engine::Description<AdditionalPreferences>& d);
    float nodeRadius = 1;  // divides the centre button's size to get the radius of the ring of buttons
    Engine::Ref<Engine::Button> openBtn;
    std::vector<Engine::Asset<Engine::Sprite>> openBtnImgs;  // for the closed and for the open menu
  };
  struct Menu {
    std::string title;
    std::vector<RootNode> includedNodes;
  };

  void OpenButtonTapped();
  void StepBack();
  void ShowHUDRoot();
  void AddNodeButton(const HUDNode& node, int index, int count);
  void ActivateNode(int index);
  void UpdateTint(int index);

  std::vector<RootNode> rootNodes;
  Engine::Ref<Engine::Rect> rootNode;
  Engine::Template<Engine::Button> nodeTemplate;
  Engine::Ref<Engine::SceneObject> widgetsRoot;
  AdditionalPreferences preferences;

  std::vector<Menu> openMenus;  // the root menu first, the current menu last
  std::vector<Engine::Ref<Engine::Button>> nodeButtons;
  bool isPresented = false;
  int openCurrentClicks = 0;  // taps on the invisible button
};

/// Creates the debug menu, which stays open when the scene changes. Does nothing outside debug builds.
class HUDLoader : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<HUDLoader>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Started() override;
};

}  // namespace Quillmoor::Log
