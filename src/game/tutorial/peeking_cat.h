// Wick, the cat, looks over the edge of many panels, and speaks above them in lessons. The player should
// never see two of him at once.
#pragma once
#include "engine/ui/image.h"
#include "game/core/scene_behaviour.h"
#include "game/util/fresh.h"

namespace Vexo::FTUE {

/// Belongs on the speaker's picture in a toaster. While this picture is active, Speaks() returns true.
class SpeakingHead : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<SpeakingHead>& d) { d.Base<SceneBehaviour>(); }
  static Fresh<bool>& Speaks();

  void Enabled() override { Speaks().Set(true); }
  void Disabled() override { Speaks().Set(false); }
};

/// Belongs on a picture of the cat behind a panel, and hides it while a character speaks.
class PeekingCat : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<PeekingCat>& d);

  void Created() override;
  void Enabled() override { Fade(SpeakingHead::Speaks(), 0); }

 private:
  void Fade(bool somebodySpeaks, float seconds);
  void SpeakerChanged(bool speaks) { Fade(speaks, 0.15f); }

  Engine::Ref<Engine::Image> picture;
};

}  // namespace Vexo::FTUE
