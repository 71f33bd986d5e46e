#include "game/gameplay/bubbles/proxy_bubble.h"

#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {
namespace {

// A big bubble (A) covers seven fields. A proxy is in each of them except the centre.
TEST(ProxyBubble, PassesEventsAndQuestionsOnToTheBigBubbleThatCoversItsField) {
  PlayedLevel level("def A AnimalBubbleR2", R"(
    1 1 2 2 4 4 4 3 1 1 2
     . . 3 3 . . 4 4 . .
    . . . . . . . . . . .
     . . A . . . . A . .
    . . . . . . . . . . .)");
  IBubble& first = *level.Field(2, 3).CurrentBubble();
  IBubble& second = *level.Field(7, 3).CurrentBubble();
  RackHexField& covered = level.Field(1, 3);
  auto& proxy = dynamic_cast<ProxyBubble&>(*covered.CurrentBubble());
  EXPECT_EQ(proxy.ActualBubble(), &first);
  EXPECT_EQ(proxy.ParentHexField(), &level.Field(2, 3))
      << "the parent must be the big bubble's centre, not the covered field";
  EXPECT_EQ(proxy.GetBubbleComponent<IBubble>(), &first);
  EXPECT_EQ(proxy.GetBubbleComponents<IBubble>(), std::vector{&first});

  struct Listener : Engine::Tracked {
    int aborted = 0;
    std::vector<RackHexField*> destroyed;  // by their centres
    void Abort() { ++aborted; }
    void Destroyed(RackHexField* center) { destroyed.push_back(center); }
  } listener;
  proxy.OnAboutToBeDestroyed().RegisterListener(Engine::Listen<&Listener::Destroyed>(&listener));
  first.OnBubbleNeedsToAbortImpactAnimation().RegisterListener(Engine::Listen<&Listener::Abort>(&listener));
  proxy.OnBubbleNeedsToAbortImpactAnimation().CallListeners();
  EXPECT_EQ(listener.aborted, 1);
  covered.DestroyBubble(/*triggerMatchedParticles=*/false);
  EXPECT_EQ(listener.destroyed, std::vector{&level.Field(2, 3)});
  EXPECT_FALSE(level.Field(2, 3).CurrentBubble());
  EXPECT_EQ(proxy.ActualBubble(), nullptr) << "a proxy in its pool must not refer to a bubble";

  // The proxy is reused for another bubble, and keeps its listeners.
  proxy.AssignActualBubble(&second);
  RackHexField* centre = nullptr;
  second.Destroyed(centre);  // sets `centre` to the field that held the bubble
  EXPECT_EQ(listener.destroyed, (std::vector{&level.Field(2, 3), &level.Field(7, 3)}));
  EXPECT_EQ(centre, &level.Field(7, 3));
}
}  // namespace
}  // namespace QIV::Gameplay
