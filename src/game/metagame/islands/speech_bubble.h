// A speech bubble over a pet. Now and then, it shows a random text.
#pragma once
#include "engine/ui/text.h"
#include "game/core/pools/pool.h"

/// The player never sees speech bubbles at present, as PetSpawnPoint::PlacePet hides them.
class SpeechBubble : public Vexo::PoolSystem::ScenePoolItem {
 public:
  static void Describe(Engine::Description<SpeechBubble>& d);
  void Started() override { ShowRandomText(); }
  void Update() override;

 private:
  void ShowRandomText();

  std::vector<std::string> texts;                  // terms
  float originalTimeMin = 2, originalTimeMax = 4;  // seconds from one change to the next
  Engine::Ref<Engine::SceneObject> graphics;
  Engine::Ref<Engine::Text> text;
  float secondsLeft = 3;
};

namespace QIV::Metagame {

class SpeechBubblePool : public Vexo::PoolSystem::ScenePool<SpeechBubble> {
 public:
  static void Describe(Engine::Description<SpeechBubblePool>& d);
};

}  // namespace QIV::Metagame
