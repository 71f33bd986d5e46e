// A screen whose content is named when it opens: rewards, news, the day's challenge.
#pragma once
#include "engine/scene/template.h"
#include "game/ui/ui_container.h"

namespace QIV::UI {

class DynamicUIContainer;

class DynamicUIContent : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DynamicUIContent>& d) { d.Base<Vexo::SceneBehaviour>(); }
  /// The screen is open.
  virtual void Initialize() = 0;
  virtual void OnClose() {}
  virtual void OnClosed() {}
  /// False keeps the screen open.
  virtual bool OnBackButtonPressed() { return true; }

  void SetParentUIContainer(DynamicUIContainer* container) { parentUiContainer = container; }

 protected:
  Engine::Ref<DynamicUIContainer> parentUiContainer;
};

class DynamicUIContainer : public UIContainer {
 public:
  static void Describe(Engine::Description<DynamicUIContainer>& d);

  using UIContainer::Show;
  /// "Rewards" is the template DynamicUIContent/Rewards. Without it nothing opens, and the log says so.
  virtual void Show(std::string_view contentName);
  virtual void Show(const Engine::Template<DynamicUIContent>& contentTemplate);
  void Close() override;
  void BackButtonPressed() override;

 protected:
  void Closed() override;

 private:
  Engine::Ref<Engine::SceneObject> contentRoot;
  Engine::Ref<DynamicUIContent> content;
};

}  // namespace QIV::UI
