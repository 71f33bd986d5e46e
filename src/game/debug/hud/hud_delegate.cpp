#include "game/debug/hud/hud_delegate.h"

#include <numbers>

#include "engine/app/app.h"
#include "engine/base/state.h"
#include "engine/scene/world.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

namespace Quillmoor::Log {

ENGINE_REGISTER(HUDDelegate, HUDLoader);

namespace {
constexpr int maxNodesAtFullSize = 10;  // if there are more, all are drawn smaller
constexpr int tapsToOpen = 3;
constexpr Engine::Colour activeNodeTint{0.5f, 0.5f, 0.5f, 1}, hiddenButtonTint{0, 0, 0, 0};

struct TheDelegate {
  Engine::Ref<HUDDelegate> instance;
};
}  // namespace

void HUDDelegate::AdditionalPreferences::Describe(Engine::Description<AdditionalPreferences>& d) {
  using P = AdditionalPreferences;
  d.Fields<&P::nodeRadius, &P::openBtn, &P::openBtnImgs>();
}

void HUDDelegate::Describe(Engine::Description<HUDDelegate>& d) {
  using H = HUDDelegate;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&H::rootNodes, &H::rootNode, &H::nodeTemplate, &H::widgetsRoot, &H::preferences>()
      .Operations<&H::OpenButtonTapped, &H::StepBack>();
}

HUDDelegate* HUDDelegate::Instance() { return Engine::State::Get<TheDelegate>().instance.Get(); }

void HUDDelegate::Present(bool open) {
  isPresented = open;
  openCurrentClicks = 0;  // the next opening needs all `tapsToOpen` taps again
  auto& image = *preferences.openBtn->Get<Engine::Image>();
  image.SetColour(open ? Engine::Colour{} : hiddenButtonTint);
  image.SetSprite(preferences.openBtnImgs.at(open ? 1 : 0));
  rootNode->Object().SetActive(open);
  if (open && nodeButtons.empty()) ShowHUDRoot();  // creates the buttons when the menu first opens
}

void HUDDelegate::OpenSubMenu(const std::string& title, const std::vector<RootNode>& subNodes) {
  openMenus.push_back({title, subNodes});
  ShowHUDRoot();
}

void HUDDelegate::Created() {
  Engine::State::Get<TheDelegate>().instance = this;
  Engine::World::Current().KeepForever(Object());
  openMenus = {{"Root", rootNodes}};
}

void HUDDelegate::Started() {
  Present(/*open=*/false);
  for (const RootNode& root : rootNodes) root.node->OnToggle(root.isActiveOnStart);
}

/// The button is invisible while the menu is closed, so a single tap doesn't open the menu.
void HUDDelegate::OpenButtonTapped() {
  if (isPresented || ++openCurrentClicks >= tapsToOpen) Present(!isPresented);
}

void HUDDelegate::StepBack() {
  if (openMenus.size() == 1) return;
  openMenus.pop_back();
  ShowHUDRoot();
}

/// Shows the current menu, which may be a sub-menu.
void HUDDelegate::ShowHUDRoot() {
  for (const auto& button : std::exchange(nodeButtons, {})) Engine::Destroy(&button->Object());
  const Menu& menu = openMenus.back();
  rootNode->Object().Child("Text")->Get<Engine::Text>()->Set(menu.title);
  const int count = static_cast<int>(menu.includedNodes.size());
  for (int i = 0; i < count; ++i) AddNodeButton(*menu.includedNodes[i].node, i, count);
}

/// Adds the button to the ring around the centre button, clockwise from the top.
void HUDDelegate::AddNodeButton(const HUDNode& node, int index, int count) {
  Engine::Button& button = nodeTemplate.Instantiate({.parent = &rootNode->Object()});
  Engine::SceneObject& object = button.Object();
  object.SetName(node.Object().Name());
  const float scale = std::min(1.f, float(maxNodesAtFullSize) / float(count));
  object.GetTransform().SetLocalScale(Engine::Vec3(scale));
  object.Child("Icon")->SetActive(bool(node.Icon()));
  object.Child("Icon")->Get<Engine::Image>()->SetSprite(node.Icon());
  object.Child("Title")->Get<Engine::Text>()->Set(node.Icon() ? "" : node.Title());
  // Despite its name, `nodeRadius` is a divisor: the greater it is, the smaller the ring.
  const Engine::Vec2 radius = rootNode->Size() / preferences.nodeRadius;
  const float angle = 2 * std::numbers::pi_v<float> * float(index) / float(count);
  Engine::Rect::Of(object)->SetAnchoredPosition(radius * Engine::Vec2(std::sin(angle), std::cos(angle)));
  button.OnClick.Add(Engine::Listen<&HUDDelegate::ActivateNode>(this, index));
  nodeButtons.emplace_back(&button);
  UpdateTint(index);
}

void HUDDelegate::ActivateNode(int index) {
  HUDNode& node = *openMenus.back().includedNodes[index].node;
  if (node.Type() == NodeType::Button) return node.OnClick();
  node.OnToggle(!node.IsActive());
  UpdateTint(index);
}

void HUDDelegate::UpdateTint(int index) {
  const bool active = openMenus.back().includedNodes[index].node->IsActive();
  nodeButtons[index]->Get<Engine::Image>()->SetColour(active ? activeNodeTint : Engine::Colour{});
}

void HUDLoader::Started() {
  if (Engine::App::DebugBuild() && !HUDDelegate::Instance())
    Engine::Template<HUDDelegate>::Load("debug/HUD").Instantiate({});
}

}  // namespace Quillmoor::Log
