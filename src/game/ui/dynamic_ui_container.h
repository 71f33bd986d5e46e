// A screen that is given its content when it opens: rewards, news, the daily challenge.
#pragma once
#include "engine/scene/template.h"
#include "game/ui/ui_container.h"

namespace QIV::UI {

class DynamicUIContainer;

class DynamicUIContent : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DynamicUIContent>& d) { d.Base<Vexo::SceneBehaviour>(); }
  /// Called after the screen has begun to open.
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
  /// Opens the screen with a new copy of the template as its content. If the template is missing, logs an
  /// error and opens nothing.
  virtual void Show(const Engine::Template<DynamicUIContent>& contentTemplate);
  /// Shows the template DynamicUIContent/<contentName>.
  virtual void Show(std::string_view contentName);
  void Close() override;
  void BackButtonPressed() override;

 protected:
  void Closed() override;

 private:
  Engine::Ref<Engine::SceneObject> contentRoot;
  Engine::Ref<DynamicUIContent> content;
};

}  // namespace QIV::UI
