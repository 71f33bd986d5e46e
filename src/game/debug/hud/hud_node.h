// The entries of the debug menu.
#pragma once
#include "engine/render/sprite.h"
#include "engine/scene/template.h"
#include "game/debug/hud/hud_widget.h"

namespace Quillmoor::Log {

class HUDNode;

struct RootNode {
  static void Describe(Engine::Description<RootNode>& d);
  Engine::Ref<HUDNode> node;
  bool isActiveOnStart = false;
};

enum class NodeType { Toggle, Button };
Engine::Enum<NodeType::Toggle, NodeType::Button> Names(NodeType);

/// A Toggle node switches its widget on and off. A Button node opens its sub-menu and spawns its widget. All
/// nodes are descendants of the HUDDelegate.
class HUDNode : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<HUDNode>& d);

  NodeType Type() const { return nType; }
  const std::string& Title() const { return title; }
  const Engine::Asset<Engine::Sprite>& Icon() const { return icon; }
  bool IsActive() const { return isActive; }

  virtual void OnToggle(bool on);
  virtual void OnClick();
  virtual void DismissWidget();

 private:
  void SpawnWidget();

  NodeType nType = NodeType::Toggle;
  std::string title;
  Engine::Asset<Engine::Sprite> icon;  // if null, the title is shown
  Engine::Template<HUDWidget> widgetTemplate;
  std::vector<RootNode> includeNodes;

  bool isActive = false;
  Engine::Ref<HUDWidget> widget;
};

namespace Node {

/// The node "Upright". The screen is upside down while this node is off.
class OrientationNode : public HUDNode {
 public:
  static void Describe(Engine::Description<OrientationNode>& d) { d.Base<HUDNode>(); }
  void OnToggle(bool on) override;
};

/// Opens the cheat screen of the level or of the island.
class QIVDebugNode : public HUDNode {
 public:
  static void Describe(Engine::Description<QIVDebugNode>& d) { d.Base<HUDNode>(); }
  void OnClick() override;
};

}  // namespace Node
}  // namespace Quillmoor::Log
