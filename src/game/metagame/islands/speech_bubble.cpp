#include "game/metagame/islands/speech_bubble.h"

#include "engine/base/random.h"
#include "game/core/time/time.h"

ENGINE_REGISTER(SpeechBubble, QIV::Metagame::SpeechBubblePool);

void SpeechBubble::Describe(Engine::Description<SpeechBubble>& d) {
  using Self = SpeechBubble;
  d.Base<ScenePoolItem>()
      .Fields<&Self::texts, &Self::originalTimeMin, &Self::originalTimeMax, &Self::graphics, &Self::text>();
}

void SpeechBubble::Update() {
  if (secondsLeft < 0)
    ShowRandomText();
  else
    secondsLeft -= Vexo::Time::DeltaTime();
}

/// Shows a random text, or sometimes hides the bubble, until the next change.
void SpeechBubble::ShowRandomText() {
  constexpr int hiddenOutcomes = 2;  // hiding is as likely as two of the texts together
  secondsLeft = Engine::Random::Visuals().Float(originalTimeMin, originalTimeMax);
  const int count = static_cast<int>(texts.size());
  const int drawn = Engine::Random::Visuals().Int(0, count + hiddenOutcomes);
  graphics->SetActive(drawn < count);
  if (drawn < count) text->SetKey(texts[static_cast<std::size_t>(drawn)]);
}

namespace QIV::Metagame {

void SpeechBubblePool::Describe(Engine::Description<SpeechBubblePool>& d) { d.Base<ScenePool>(); }

}  // namespace QIV::Metagame
