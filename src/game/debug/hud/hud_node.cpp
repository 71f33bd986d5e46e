/*
 * Carries out what a tap on a debug menu entry does. HUDDelegate passes a toggle its new state and
 * merely notifies a button, and both paths share one widget reference per node. Widgets go under
 * the delegate's widgets root, not under their node.
 */
#include "game/debug/hud/hud_node.h"

#include "engine/render/screen.h"
#include "game/debug/cheats/cheat_screens.h"
#include "game/debug/hud/hud_delegate.h"

namespace Quillmoor::Log {

ENGINE_REGISTER(HUDNode, Node::OrientationNode, Node::QIVDebugNode);

void RootNode::Describe(Engine::Description<RootNode>& d) {
  d.Fields<&RootNode::node, &RootNode::isActiveOnStart>();
}

void HUDNode::Describe(Engine::Description<HUDNode>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&HUDNode::nType, &HUDNode::title, &HUDNode::icon, &HUDNode::widgetTemplate,
              &HUDNode::includeNodes>();
}

void HUDNode::OnToggle(bool on) {
  // HUDDelegate negates this flag to choose the next state, so overrides must call this method.
  isActive = on;
  on ? SpawnWidget() : DismissWidget();
}

void HUDNode::OnClick() {
  if (!includeNodes.empty()) Object().FindInSelfOrAncestors<HUDDelegate>()->OpenSubMenu(title, includeNodes);
  SpawnWidget();
}

void HUDNode::DismissWidget() {
  if (widget) Engine::Destroy(&widget->Object());
}

void HUDNode::SpawnWidget() {
  // Further taps on a button keep the widget that is already there.
  if (!widgetTemplate || widget) return;
  widget =
      &widgetTemplate.Instantiate({.parent = &Object().FindInSelfOrAncestors<HUDDelegate>()->WidgetsRoot()});
  widget->Object().SetName(widgetTemplate->Object().Name() + "_hud");
  widget->ParentNode = this;
}

void Node::OrientationNode::OnToggle(bool on) {
  using Orientation = Engine::Screen::Orientation;
  HUDNode::OnToggle(on);
  // HUDDelegate also calls this at start, so `isActiveOnStart` decides the first orientation.
  Engine::Screen::SetOrientation(on ? Orientation::Portrait : Orientation::PortraitUpsideDown);
}

void Node::QIVDebugNode::OnClick() {
  Object().FindInSelfOrAncestors<HUDDelegate>()->Present(false);
  QIV::CheatScreens::ShowForCurrentScreen();
}

}  // namespace Quillmoor::Log
