#include "game/ui/dynamic_ui_container.h"

#include "screens.h"

namespace QIV::UI {
namespace {

std::string events;

struct News : DynamicUIContent {
  static void Describe(Engine::Description<News>& d) { d.Base<DynamicUIContent>(); }
  static inline bool allowsClosing = true;
  void Initialize() override { events += Object().Active() ? "Initialize " : "Initialize too early "; }
  void OnClose() override { events += "OnClose "; }
  void OnClosed() override { events += "OnClosed "; }
  bool OnBackButtonPressed() override { return allowsClosing; }
};
ENGINE_REGISTER(News);

TEST(DynamicUIContainer, ShowsOneContentAtATimeUntilTheBackKeyClosesIt) {
  Engine::TestWorld world(
      {{"DynamicUIContent/News.tree",
        "News size=10,10 +News\n"
        "  Effect +SpriteRenderer +RelativeUISortingOrder sortingOrderOffset=3 spriteRenderer=.\n"}});
  auto& object = world.Place(
      "Screen off at=fill +Canvas order=20 +HitTest +DynamicUIContainer instantiation=Cached "
      "contentRoot=Root\n"
      "  Root size=10,10\n");
  auto& screen = *object.Get<DynamicUIContainer>();
  Engine::Log::Quiet(true);
  screen.Show("Nothing");  // no content has this name
  EXPECT_FALSE(screen.Active());
  screen.Show(Engine::Template<DynamicUIContent>());  // an empty template
  EXPECT_FALSE(screen.Active());

  events.clear();
  screen.Show("News");
  EXPECT_EQ(object.FindInSubtree<Engine::Renderer>()->Order(), 20 + 3)
      << "the effect must be drawn 3 above its screen, which has the order 20";
  News::allowsClosing = false;
  screen.BackButtonPressed();
  EXPECT_TRUE(screen.Active()) << "a content may refuse the back key";
  News::allowsClosing = true;
  screen.BackButtonPressed();
  EXPECT_FALSE(screen.Active());
  screen.Show("News");
  world.Step();
  EXPECT_EQ(object.Child("Root")->Children().size(), 1u) << "the first content must be gone";
  // Without an animation, the screen has already closed when OnClose is called.
  EXPECT_EQ(events, "Initialize OnClosed OnClose Initialize ");
}

}  // namespace
}  // namespace QIV::UI
