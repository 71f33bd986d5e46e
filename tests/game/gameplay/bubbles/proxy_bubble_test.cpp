#include "game/gameplay/bubbles/proxy_bubble.h"

#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {
namespace {

// A big bubble (A) covers seven fields. A proxy is in each of them except the centre.
TEST(ProxyBubble, AnswersForTheBigBubbleThatCoversItsField) {
  PlayedLevel level("def A AnimalBubbleR2", R"(
    1 1 2 2 4 4 4 3 1 1 2
     . . 3 3 . . . . . .
    . . . . . . . . . . .
     . . A . . . . . . .
    . . . . . . . . . . .)");
  RackHexField &centre = level.Field(2, 3), &leftOfCentre = level.Field(1, 3);
  IBubble& bigBubble = *centre.CurrentBubble();
  const auto& proxy = dynamic_cast<const ProxyBubble&>(*leftOfCentre.CurrentBubble());
  EXPECT_EQ(proxy.ActualBubble(), &bigBubble);
  EXPECT_EQ(proxy.ParentHexField(), &centre);
  EXPECT_EQ(proxy.GetBubbleComponent<IBubble>(), &bigBubble);
  EXPECT_EQ(proxy.GetBubbleComponents<IBubble>(), std::vector{&bigBubble});

  leftOfCentre.DestroyBubble(/*triggerMatchedParticles=*/false);
  EXPECT_FALSE(centre.CurrentBubble()) << "the whole bubble must be destroyed";
  EXPECT_EQ(proxy.ActualBubble(), nullptr) << "a proxy in its pool must not refer to a bubble";
}

// A big bubble (A) covers seven fields. A proxy stands for it in each of them except the centre. Listeners of
// a proxy hear the events of its big bubble, and the other way round.
TEST(ProxyBubble, SharesTheEventsOfItsBigBubbleAndKeepsItsListenersForTheNextOne) {
  int abortedAnimations = 0;
  struct Listener : Engine::Tracked {
    std::vector<RackHexField*> centresOfDestroyed;
    void BubbleDestroyed(RackHexField* centre) { centresOfDestroyed.push_back(centre); }
  } listener;
  PlayedLevel level("def A AnimalBubbleR2", R"(
    1 1 2 2 4 4 4 3 1 1 2
     . . 3 3 . . 4 4 . .
    . . . . . . . . . . .
     . . A . . . . A . .
    . . . . . . . . . . .)");
  RackHexField &firstCentre = level.Field(2, 3), &secondCentre = level.Field(7, 3);
  IBubble& second = *secondCentre.CurrentBubble();
  RackHexField& leftOfFirstCentre = level.Field(1, 3);
  auto& proxy = dynamic_cast<ProxyBubble&>(*leftOfFirstCentre.CurrentBubble());
  firstCentre.CurrentBubble()->OnBubbleNeedsToAbortImpactAnimation().RegisterListener(
      [&] { ++abortedAnimations; });
  proxy.OnBubbleNeedsToAbortImpactAnimation().CallListeners();
  EXPECT_EQ(abortedAnimations, 1);

  proxy.OnAboutToBeDestroyed().RegisterListener(Engine::Listen<&Listener::BubbleDestroyed>(&listener));
  firstCentre.DestroyBubble(/*triggerMatchedParticles=*/false);
  EXPECT_EQ(listener.centresOfDestroyed, std::vector{&firstCentre});
  proxy.AssignActualBubble(&second);  // as if the pool had placed the proxy beside the second bubble
  secondCentre.DestroyBubble(/*triggerMatchedParticles=*/false);
  EXPECT_EQ(listener.centresOfDestroyed, (std::vector{&firstCentre, &secondCentre}));
}
}  // namespace
}  // namespace QIV::Gameplay
