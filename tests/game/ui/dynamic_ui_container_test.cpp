#include "game/ui/dynamic_ui_container.h"

#include "screens.h"

namespace QIV::UI {
namespace {

std::string said;

struct News : DynamicUIContent {
  static void Describe(Engine::Description<News>& d) { d.Base<DynamicUIContent>(); }
  static inline bool lets = true;
  void Initialize() override { said += Object().Active() ? "shown " : "early "; }
  void OnClose() override { said += "close "; }
  void OnClosed() override { said += "closed "; }
  bool OnBackButtonPressed() override { return lets; }
};
ENGINE_REGISTER(News);

TEST(DynamicUIContainer, ShowsOneContentAtATime) {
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
  screen.Show("Nothing");
  EXPECT_FALSE(screen.Active());
  screen.Show(Engine::Template<DynamicUIContent>());
  EXPECT_FALSE(screen.Active());

  said.clear();
  screen.Show("News");
  EXPECT_EQ(object.FindInSubtree<Engine::Renderer>()->Order(), 23);
  News::lets = false;
  screen.BackButtonPressed();
  EXPECT_TRUE(screen.Active());
  News::lets = true;
  screen.BackButtonPressed();
  EXPECT_FALSE(screen.Active());
  screen.Show("News");
  world.Step();
  EXPECT_EQ(object.Child("Root")->Children().size(), 1u);
  EXPECT_EQ(said, "shown closed close shown ");
}

}  // namespace
}  // namespace QIV::UI
