/*
 * Tests a screen that builds its content from a template when it is shown and drops it when it
 * closes. The fixture places one such screen, and its News content adds a word to a shared string
 * for each call it gets, so the tests can check the order of the calls as well as their number.
 * The string and the switch allowsClosing outlive a single test, so the fixture's constructor
 * resets both.
 */
#include "game/ui/dynamic_ui_container.h"

#include "screens.h"

namespace QIV::UI {
namespace {

/// The calls that the content gets from its screen.
std::string calls;

struct News : DynamicUIContent {
  static void Describe(Engine::Description<News>& d) { d.Base<DynamicUIContent>(); }
  static inline bool allowsClosing = true;
  // The content must already be active when it is initialized. If not, a different word is
  // recorded, and every comparison with "Initialize " fails.
  void Initialize() override { calls += Object().Active() ? "Initialize " : "Initialize too early "; }
  void OnClose() override { calls += "OnClose "; }
  void OnClosed() override { calls += "OnClosed "; }
  bool OnBackButtonPressed() override { return allowsClosing; }
};
ENGINE_REGISTER(News);

class DynamicScreen : public testing::Test {
 protected:
  DynamicScreen() {
    calls.clear();
    News::allowsClosing = true;
  }
  static constexpr int orderOfScreen = 20, orderOfEffect = 3;  // the effect's is relative to the screen's

  Engine::TestWorld world{{{"DynamicUIContent/News.tree",
                            "News size=10,10 +News\n"
                            "  Effect +SpriteRenderer +RelativeUISortingOrder spriteRenderer=."
                            " sortingOrderOffset=" +
                                std::to_string(orderOfEffect) + '\n'}}};
  // The screen starts switched off, so only Show can make it active. Its content becomes a child
  // of Root.
  Engine::SceneObject& object =
      world.Place("Screen off at=fill +Canvas order=" + std::to_string(orderOfScreen) +
                  " +HitTest +DynamicUIContainer instantiation=Cached contentRoot=Root\n  Root size=10,10\n");
  DynamicUIContainer& screen = *object.Get<DynamicUIContainer>();
};

TEST_F(DynamicScreen, StaysClosedWithoutContent) {
  Engine::Log::Quiet(true);
  screen.Show("Nothing");  // no content has this name
  EXPECT_FALSE(screen.Active());
  screen.Show(Engine::Template<DynamicUIContent>());  // an empty template
  EXPECT_FALSE(screen.Active());
}

TEST_F(DynamicScreen, DrawsTheEffectsOfItsContentAboveItself) {
  screen.Show("News");
  // The content, and with it the effect, exists only after Show. The offset 3 is added to the
  // screen's order 20, so the effect is drawn at 23.
  EXPECT_EQ(object.FindInSubtree<Engine::Renderer>()->Order(), orderOfScreen + orderOfEffect);
}

TEST_F(DynamicScreen, TheBackKeyClosesItUnlessItsContentRefuses) {
  screen.Show("News");
  EXPECT_EQ(calls, "Initialize ");

  News::allowsClosing = false;
  screen.BackButtonPressed();
  EXPECT_TRUE(screen.Active());

  News::allowsClosing = true;
  screen.BackButtonPressed();
  EXPECT_FALSE(screen.Active());
  EXPECT_EQ(calls, "Initialize OnClosed OnClose ")
      << "without a closing animation, the screen has already closed when OnClose is called";
}

// instantiation=Cached keeps the screen itself when it closes, but not its content.
TEST_F(DynamicScreen, GetsNewContentEachTimeItIsShown) {
  screen.Show("News");
  screen.Close();
  // Forgets the calls of the first showing. What follows must be a single Initialize, with no late
  // call from the content that was closed.
  calls.clear();

  screen.Show("News");
  // The children are counted after a whole frame, so the old content has until then to disappear.
  world.Step();
  EXPECT_EQ(calls, "Initialize ");
  EXPECT_EQ(object.Child("Root")->Children().size(), 1u) << "the first content must be gone";
}

}  // namespace
}  // namespace QIV::UI
