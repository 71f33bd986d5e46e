// Templates from text: what a designer may write, what comes out, and how mistakes are reported.
#include "engine/scene/template.h"

#include <gtest/gtest.h>

#include "engine/assets/bundle.h"
#include "engine/describe/event.h"
#include "engine/scene/world.h"

namespace Engine {

// Warm has the value 5 but is second in the list of names, so mixing up value and position would
// show.
enum class Tint { Plain, Warm = 5 };
// Declared without a body, as the return type already carries the list. It stands in the namespace
// of Tint, where argument-dependent lookup finds it.
Enum<Tint::Plain, Tint::Warm> Names(Tint);

namespace {

// Not a Behaviour, so a Ref<IShown> has to find a component by an interface that it implements
// beside its base class.
struct IShown {
  virtual ~IShown() = default;
  virtual int Shown() const = 0;
};
struct Picture : Behaviour, IShown {
  static void Describe(Description<Picture>& d) {
    d.Base<Behaviour>().Fields<&Picture::shows, &Picture::tint, &Picture::colour>();
  }
  int Shown() const override { return shows; }
  int shows = 0;
  Tint tint = Tint::Plain;
  Colour colour;
};
// Adds no fields of its own. As it is also a Picture, an object with both components gives a
// reference two candidates, which has to be reported.
struct RoundPicture : Picture {
  static void Describe(Description<RoundPicture>& d) { d.Base<Picture>(); }
};
// OnClick carries no value, so an operation such as Show needs one in the content. OnChange hands
// its int to the operation if the content gives none.
struct Knob : Behaviour {
  static void Describe(Description<Knob>& d) {
    d.Base<Behaviour>().Fields<&Knob::OnClick, &Knob::OnChange>();
  }
  Event<> OnClick;
  Event<int> OnChange;
};
// A described value that is no component: it can be a field or an entry of a list, but "+PriceRow"
// must be refused.
struct PriceRow {
  static void Describe(Description<PriceRow>& d) {
    d.Fields<&PriceRow::name, &PriceRow::prices, &PriceRow::counts>();
  }
  std::string name;
  std::vector<int> prices;
  // A list of pairs and not a map, so the entries stay in the order in which they were written. A
  // key may still occur only once.
  std::vector<std::pair<Tint, int>> counts;
};
// Brings together the kinds of fields that content can fill: text, references, nested values,
// lists and templates. Close and Show are described as operations, which allows events to name
// them.
struct Dialog : Behaviour {
  static void Describe(Description<Dialog>& d) {
    d.Base<Behaviour>()
        .Fields<&Dialog::headline, &Dialog::shown, &Dialog::button, &Dialog::rows, &Dialog::first,
                &Dialog::other>()
        .FieldsFromSameObject<&Dialog::pictureOnSameObject>()
        .Operations<&Dialog::Close, &Dialog::Show>();
  }
  void Close() { log += "closed, "; }
  void Show(int page) { log += "page " + std::to_string(page) + ", "; }
  // The log is left out of Describe(), so content can't set it. It collects the calls that events
  // make on this one dialog.
  std::string headline, log;
  Ref<IShown> shown;
  Ref<SceneObject> button;
  Ref<Picture> pictureOnSameObject;
  std::vector<PriceRow> rows;
  PriceRow first;
  Template<Picture> other;
};
ENGINE_REGISTER(Picture, RoundPicture, Knob, Dialog);

class Templates : public testing::Test {
 protected:
  // Gives dialog.tree a new text on each call, beside two templates that it can refer to, and
  // loads it. A mistake in the text leaves as a ContentError.
  Asset<ObjectTree> Tree(std::string text) {
    Assets::AddText(
        {{"ui/Button.tree", "Button pos=1,2 +Knob +Picture shows=3\n  Label +Picture shows=4 tint=Warm\n"},
         {"ui/Bare.tree", "Bare\n"},
         {"dialog.tree", std::move(text)}});
    return Load<ObjectTree>("dialog");
  }
  // Returns "none" if the text loads without complaint, so a mistake that goes unnoticed fails the
  // comparison. Exceptions of other types aren't caught here.
  std::string Mistake(std::string text) {
    try {
      Tree(std::move(text));
    } catch (const ContentError& e) {
      return e.what();
    }
    return "none";
  }
};

TEST_F(Templates, ReadFieldsOfEveryKind) {
  // Fields may follow the component on its line or stand indented below it, and nested values go
  // one level deeper. Each "-" begins a new entry of rows.
  const auto tree = Tree(R"(# a remark
Dialog off tag=Screen +Picture colour=#ff800080
  +Dialog headline="Two words"   # a remark behind it, too
    first name=one prices=[1 2]
      counts Warm=5 Plain=6
    rows
      - name="two and more"
      - name=three prices=[3]
  Panel +Picture
    shows=7
)");
  ASSERT_TRUE(tree);
  const SceneObject& root = tree->Root();
  // The keyword "off" in the first line of the tree makes the root inactive. Its components are
  // there all the same and can be read.
  EXPECT_FALSE(root.ActiveSelf());
  EXPECT_EQ(root.Tag(), "Screen");
  EXPECT_EQ(root.Child("Panel")->Get<Picture>()->shows, 7);

  const Dialog& dialog = *root.Get<Dialog>();
  EXPECT_EQ(dialog.headline, "Two words");
  // Warm comes first because it was written first, although its value is greater than that of
  // Plain.
  EXPECT_EQ(dialog.first.counts, (std::vector<std::pair<Tint, int>>{{Tint::Warm, 5}, {Tint::Plain, 6}}));
  ASSERT_EQ(dialog.rows.size(), 2u);
  EXPECT_EQ(dialog.rows[1].prices, std::vector{3});
  EXPECT_EQ(dialog.pictureOnSameObject.Get(), root.Get<Picture>())
      << "without a value, FieldsFromSameObject must find the component on the same object";
  // The last two digits of #ff800080 are the alpha: 0x80 is 128, and 128 / 255 is about 0.502.
  EXPECT_FLOAT_EQ(dialog.pictureOnSameObject->colour.a, 0x80 / 255.f);
}

// The template ui/Button has a Picture that shows 3, and a child Label with a Picture that shows 4.
TEST_F(Templates, CanContainOtherTemplatesWithChanges) {
  const auto tree = Tree(R"(Panel
  Ok from=ui/Button pos=5,6 +Picture shows=8
    Label +Picture shows=9
    new Extra +RoundPicture
  Cancel from=ui/Button
)");
  ASSERT_TRUE(tree);
  const SceneObject& ok = *tree->Root().Child("Ok");
  // The position 5,6 takes the place of the template's 1,2, and z is 0 as only two values are
  // given.
  EXPECT_EQ(ok.GetTransform().LocalPosition(), Vec3(5, 6, 0));
  EXPECT_EQ(ok.Get<Picture>()->shows, 8);
  EXPECT_EQ(ok.Child("Label")->Get<Picture>()->shows, 9);
  // "new" adds a child that the template lacks. Without that word, as with Label, the line changes
  // a child that must already exist.
  EXPECT_TRUE(ok.Child("Extra")->Get<RoundPicture>());
  EXPECT_EQ(tree->Root().Find("Cancel/Label")->Get<Picture>()->shows, 4)
      << "changes to Ok must not affect other copies of ui/Button";
}

// The template ui/Button has a Knob and a child Label with a Picture. The knob's events call functions of the
// dialog, which is the root of the tree ("/"): OnClick=[/:Close /:Show(4)] calls Close() and Show(4).
TEST_F(Templates, CopiesReferToTheirOwnObjects) {
  const auto tree = Tree(R"(Dialog
  +Dialog shown=Ok/Label button=Ok
  Ok from=ui/Button +Knob OnClick=[/:Close /:Show(4)] OnChange=/:Show
    Label +Picture shows=9
)");
  ASSERT_TRUE(tree);
  const Dialog& original = *tree->Root().Get<Dialog>();
  // Called with a component, Instantiate() copies the whole object below it and returns the same
  // component of the copy.
  Dialog& copy = Instantiate(original, {.position = Vec3(1, 0, 0)});
  SceneObject& ok = *copy.Object().Child("Ok");
  EXPECT_EQ(copy.button.Get(), &ok);
  // 9 and not the 4 of ui/Button: the copy is made from the tree with its changes, not from the
  // template that the tree uses.
  EXPECT_EQ(copy.shown->Shown(), 9);
  EXPECT_NE(copy.shown, original.shown) << "the copy must refer to the label of its own button";

  ok.Get<Knob>()->OnClick();
  // OnChange names Show without a value, so the 11 of the event is passed on. In OnClick, Show(4)
  // has its own value, hence "page 4" before "page 11" in the log.
  ok.Get<Knob>()->OnChange(11);
  EXPECT_EQ(copy.log, "closed, page 4, page 11, ");
  EXPECT_EQ(original.log, "") << "the copy's events must not call the original";
}

// The template ui/Button is an object Button with a Picture that shows 3.
TEST_F(Templates, AFieldCanReferToAnotherTemplate) {
  const auto tree = Tree("Dialog\n  +Dialog other=ui/Button\n");
  const Dialog& original = *tree->Root().Get<Dialog>();
  // The Template<Picture> stands for the component at the root of ui/Button, which shows 3. The
  // Picture of its child Label shows 4 and isn't meant.
  EXPECT_EQ(original.other->shows, 3);

  Dialog& copy = Instantiate(original);
  EXPECT_EQ(copy.other.Instantiate({.parent = &copy.Object()}).Object().Name(), "Button")
      << "a copy must be able to make objects from the same template";
}

TEST_F(Templates, ReportMistakesWithTheirLine) {
  // Each text is read as dialog.tree, and the expected message begins with the line of the
  // mistake. "from=dialog" therefore makes the file refer to itself.
  struct {
    const char *text, *mistake;
  } cases[] = {
      {"A\n +Picture\n", "2: wrong indent"},
      {"A\n    +Picture\n", "2: wrong indent"},
      {"A\n\t+Picture\n", "2: expected spaces, got a tab"},
      {"A +Picture shows=[1\n", "1: missing ]"},
      {"A +Dialog headline=\"one\"two\n", "1: missing space after \""},
      {"A +Picture =3\n", "1: missing name before ="},
      {"A +Pictur\n", "1: unknown component \"Pictur\": misspelt, or missing in ENGINE_REGISTER"},
      {"A +PriceRow\n", "1: unknown component \"PriceRow\": misspelt, or missing in ENGINE_REGISTER"},
      {"A\n  +Picture shows=1\n    tnt=Warm\n", "3: Picture has no field \"tnt\""},
      {"A +Picture\n  shows=1\n  shows=2\n", "3: duplicate field \"shows\""},
      {"A pos=1,2 +Picture\n  shows=1,5\n", "2: expected a whole number, got \"1,5\""},
      {"A pos=1\n", "1: expected 2 values separated by commas"},
      {"A pos=1,2 pos=1,2\n", "1: duplicate field \"pos\""},
      {"A +Picture tint=Cold\n", "1: expected one of Plain, Warm, got \"Cold\""},
      {"A +Picture colour=ff8800\n", "1: expected a colour such as #RRGGBB or #RRGGBBAA, got \"ff8800\""},
      {"A +Picture enabled=true\n", "1: expected yes or no, got \"true\""},
      {"A loud\n", "1: unknown keyword \"loud\""},
      {"A +Dialog shown=B/C\n  B\n", "1: B has no child \"C\""},
      {"A +Dialog shown=B\n  B\n", "1: B has no matching component"},
      {"A +Dialog shown=B\n  B +Picture +RoundPicture\n",
       "1: B has several matching components: choose one, as in B+RoundPicture"},
      {"A +Dialog other=ui/Nothing\n", "1: there is no picture or file \"ui/Nothing\""},
      {"A +Dialog other=ui/Bare\n", "1: ui/Bare has no Picture at its root"},
      {"A +Dialog\n  +Knob OnClick=/:Open\n", "2: A has no operation \"Open\""},
      {"A +Dialog\n  +Knob OnClick=Show\n", "2: Show needs a value, as in Show(…)"},
      {"A +Dialog\n  +Knob OnClick=Close(2)\n", "2: Close takes no value"},
      {"A +Dialog\n  +Knob OnClick=Show(two)\n", "2: expected a whole number, got \"two\""},
      {"A\n  +Dialog\n    first\n      counts Warm=5 Warm=6\n", "4: duplicate key \"Warm\""},
      {"A\n  +Dialog\n    rows\n      name=one\n", "4: expected \"-\" before each entry of a list"},
      {"A\n  +Dialog\n    rows\n      - name=one\n        cost=2\n", "5: PriceRow has no field \"cost\""},
      {"A\n  B from=ui/Nothing\n", "2: there is no picture or file \"ui/Nothing\""},
      {"A\n  B from=dialog\n", "2: dialog depends on itself"},
      {"A\n  B from=ui/Button\n    Lable off\n",
       "3: B has no child \"Lable\"; to add a child, begin the line with \"new\""},
      {"A\n  B\n  +Picture\n", "3: components and fields must be above the child objects"},
      {"A +Dialog\n  first name=one\n",
       "2: \"first\" is a field: write it below a line that begins with +Dialog"},
      {"A name=B\n", "1: SceneObject has no field \"name\""},
      {"A\n  B/C\n", "2: expected an object name, got \"B/C\""},
  };
  for (auto& c : cases) {
    const std::string told = Mistake(c.text);
    // "dialog.tree:" has 12 characters, which are cut off to keep the cases short. A message that
    // names another file, or "none", is compared whole and fails.
    EXPECT_EQ(told.starts_with("dialog.tree:") ? told.substr(12) : told, c.mistake) << c.text;
  }
}

}  // namespace
}  // namespace Engine
