// Wick, the cat, peeks over the edge of many panels, and also speaks in tutorials. The player should never
// see him twice at the same time.
#pragma once
#include "engine/ui/image.h"
#include "game/core/scene_behaviour.h"
#include "game/util/fresh.h"

namespace Vexo::FTUE {

/// Belongs on the speaker's picture in a toaster. While this picture is active, IsAnyoneSpeaking() returns
/// true.
class SpeakingHead : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<SpeakingHead>& d) { d.Base<SceneBehaviour>(); }
  static Fresh<bool>& IsAnyoneSpeaking();

  void Enabled() override { IsAnyoneSpeaking().Set(true); }
  void Disabled() override { IsAnyoneSpeaking().Set(false); }
};

/// Hides a picture of the peeking cat while a character speaks. Belongs on the object with this picture.
class PeekingCat : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<PeekingCat>& d);

  void Created() override;
  void Enabled() override { Fade(SpeakingHead::IsAnyoneSpeaking(), /*seconds=*/0); }

 private:
  void Fade(bool somebodySpeaks, float seconds);
  void SpeakerChanged(bool speaks) { Fade(speaks, /*seconds=*/0.15f); }

  Engine::Ref<Engine::Image> picture;
};

}  // namespace Vexo::FTUE
