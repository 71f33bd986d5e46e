// The gallery's popup. It opens when it is activated, and deactivates itself when it has closed.
#pragma once
#include "engine/animate/animator.h"
#include "engine/animate/check.h"
#include "engine/ui/canvas.h"

namespace Gallery {

class Popup : public Engine::Behaviour, public Engine::IWaitsForClips {
 public:
  static void Describe(Engine::Description<Popup>& d);

  void Open() { Object().SetActive(true); }
  void Close();

  std::string_view DrivenParameter() const override { return "Open"; }
  std::string_view EndOperation() const override { return "OnAnimationEnded"; }
  void Enabled() override;

 private:
  void OnAnimationEnded();
  void Fade(float to);
  Engine::Ref<Engine::CanvasGroup> shade;
};

}  // namespace Gallery
