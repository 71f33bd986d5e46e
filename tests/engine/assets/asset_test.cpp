// Assets written as text: found by path, reference-counted, and nested.
#include <gtest/gtest.h>

#include "engine/assets/bundle.h"

namespace Engine {
namespace {

// Counts constructed powers less destroyed ones, Fireballs included, so that the tests can tell
// when assets are freed.
int livingPowers = 0;
struct Power : Resource {
  static void Describe(Description<Power>& d) { d.Base<Resource>().Fields<&Power::strength>(); }
  Power() { ++livingPowers; }
  ~Power() override { --livingPowers; }
  int strength = 1;
};
struct Fireball : Power {
  static void Describe(Description<Fireball>& d) { d.Base<Power>().Fields<&Fireball::shootThree>(); }
  bool shootThree = false;
};
struct AllPowers : Resource {
  static void Describe(Description<AllPowers>& d) {
    d.Base<Resource>().Fields<&AllPowers::powers, &AllPowers::first>();
  }
  void AfterRead() override {
    // A plain runtime_error suffices: the test expects it as a ContentError with the file and line
    // put before its text, "a.tree:1: no powers".
    if (powers.empty()) throw std::runtime_error("no powers");
  }
  std::vector<Asset<Power>> powers;
  Asset<Power> first;
};
ENGINE_REGISTER(Power, Fireball, AllPowers);

// Reads itself from a bundle.
struct Tone : Resource {
  // Finds its entry by the path and the kind "tone", and returns null if the bundle has none. The
  // text is copied into sound, so the Tone doesn't need the entry afterwards.
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path) {
    const BundleEntry* entry = bundle.Text(path, "tone");
    if (!entry) return nullptr;
    auto tone = std::make_unique<Tone>();
    tone->sound = entry->Text();
    return tone;
  }
  std::string sound;
};

// Catches ContentError only; another exception passes through and fails the test. "none" means
// that the call threw nothing.
std::string Mistake(auto&& call) {
  try {
    call();
  } catch (const ContentError& e) {
    return e.what();
  }
  return "none";
}

TEST(Assets, AreSharedByPathAndFreedAfterTheirLastUse) {
  Bundle& game = Assets::AddText({{"Powers/Fire.tree", "# hot\n+Fireball shootThree=yes\n  strength=5\n"},
                                  {"Powers/Rain.tree", "+Power\n"},
                                  {"Powers/Fire.tone", "hiss"},
                                  {"All.tree",
                                   "+AllPowers first=Powers/Fire\n  powers\n    +Power strength=2\n"
                                   "    +Fireball\n    - Powers/Rain\n"}});
  Asset<Power> fire = Load<Power>("Powers/Fire");
  ASSERT_TRUE(fire);
  EXPECT_EQ(fire->strength, 5);
  EXPECT_EQ(fire->Name(), "Fire");
  EXPECT_EQ(Load<Fireball>("Powers/Fire").Get(), fire.Get());
  EXPECT_EQ(Load<Tone>("Powers/Fire")->sound, "hiss") << "assets of different types may have the same path";
  // Paths are taken as written: one with a leading slash and one with ".." find nothing, though
  // both could be read as Powers/Fire.
  for (const char* path : {"Powers/Ice", "", "/Powers/Fire", "Powers/../Powers/Fire"})
    EXPECT_FALSE(Load<Power>(path)) << path;

  Asset<AllPowers> all = Load<AllPowers>("All");
  EXPECT_EQ(all->first, fire);
  ASSERT_EQ(all->powers.size(), 3u);
  EXPECT_EQ(all->powers[0]->strength, 2);
  EXPECT_TRUE(dynamic_cast<Fireball*>(all->powers[1].Get()));
  EXPECT_EQ(all->powers[2], Load<Power>("Powers/Rain"));
  EXPECT_EQ(livingPowers, 4) << "Fire, Rain and the two powers that All contains";

  Assets::Unload(fire.Get());
  EXPECT_EQ(Load<Power>("Powers/Fire"), fire) << "Unload must keep an asset that is still in use";
  // After this only fire is still held. Freeing All releases its two inner powers and Rain as
  // well, so the count falls from 4 to 1.
  all = nullptr;
  Assets::FreeUnused();
  EXPECT_EQ(livingPowers, 1) << "FreeUnused must also free assets that only unused assets refer to";
  game.Close();
  EXPECT_FALSE(Load<Power>("Powers/Fire"));
  EXPECT_EQ(fire->strength, 5) << "an asset in use must outlive its bundle";
  // With the bundle closed, this was the last use, so the asset is freed at once, without
  // FreeUnused().
  fire = nullptr;
  EXPECT_EQ(livingPowers, 0);
}

TEST(Assets, ReportMistakesWithFileAndLine) {
  struct {
    const char *text, *mistake;
  } cases[] = {
      {"+Fireball\n  hot=yes\n", "a.tree:2: Fireball has no field \"hot\""},
      {"+Snowball\n", "a.tree:1: unknown asset class \"Snowball\""},
      {"+AllPowers first=b\n", "a.tree:1: b is not of the class Power"},
      {"+AllPowers first=c\n", "a.tree:1: there is no picture or file \"c\""},
      {"+AllPowers first=a\n", "a.tree:1: a depends on itself"},
      {"+AllPowers\n", "a.tree:1: no powers"},
      {"+AllPowers\n  powers\n    +AllPowers\n      powers\n        +Power\n",
       "a.tree:3: AllPowers is not of the class Power"},
      {"+Power\n+Power\n", "a.tree:2: expected only one asset in this file"},
  };
  for (auto& c : cases) {
    // b.tree is there for the case that refers to an asset of the wrong class. The bundle must be
    // closed before the next case, or two would offer the path a.
    Bundle& bundle = Assets::AddText({{"a.tree", c.text}, {"b.tree", "+AllPowers\n  powers\n    +Power\n"}});
    EXPECT_EQ(Mistake([] { Load<Resource>("a"); }), c.mistake);
    bundle.Close();
  }
  // Reading that fails halfway must free the powers it has already made.
  EXPECT_EQ(livingPowers, 0);
}

}  // namespace
}  // namespace Engine
