// Records as JSON, in the form that players' files and servers rely on.
#include "engine/describe/json.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "engine/describe/description.h"

namespace Engine {

enum class Coin : std::int8_t { Gold = 1, Silver = -1 };
// Has no body: its return type alone lists the enumerators that have names. They stand here in
// another order than NamesOf sorts them.
Enum<Coin::Silver, Coin::Gold> Names(Coin);

namespace {

// Described by a single value, so it is written as the bare number 1.0 rather than as an object
// with a field.
struct Span {
  static void Describe(Description<Span>& d) { d.Value<&Span::length>(); }
  float length = 1;
};
// A purse can hold further purses in `next`, which lets the tests check nested records and the
// path in their error messages.
struct Purse {
  static void Describe(Description<Purse>& d) {
    // The order of these calls is the order of the keys in the text, so moving a field changes
    // what is written.
    d.Fields<&Purse::name, &Purse::id, &Purse::flags, &Purse::rate, &Purse::open>()
        .Fields<&Purse::coin>()
        .Names<&Purse::favourite, &Purse::all>()
        .Key<&Purse::hopperSize>("h")
        .Fields<&Purse::span, &Purse::amounts, &Purse::gift, &Purse::next>();
  }
  // Changes the record itself just before it is written: the flags 0xfffffffffffffffe become
  // 0xffffffffffffffff, which is 18446744073709551615.
  void BeforeWrite() { flags |= 1; }
  // Can refuse a record after its fields have been read. The message then gets the path of the
  // record in front, as in "next: 0: not yours".
  void AfterRead() {
    if (name == "thief") throw std::runtime_error("not yours");
  }
  std::string name = "mine";
  std::int64_t id = 0;
  std::uint64_t flags = 0;
  float rate = 0;
  bool open = false;
  Coin coin = Coin::Gold, favourite = Coin::Silver;
  std::vector<Coin> all;
  int hopperSize = 3;
  Span span;
  // A list of pairs is written as an object with the names of the coins as keys, in the order of
  // the list.
  std::vector<std::pair<Coin, int>> amounts;
  std::optional<int> gift;
  std::vector<Purse> next;
};

// Purse::Describe decides how enumerations are written: `coin` as a number, `favourite` and `all` as names.
// It also gives the field hopperSize the key "h".
TEST(Json, KeepsRecordsExactAndInOrder) {
  Purse purse;
  purse.id = 9007199254740993;       // 2^53 + 1: no double is exact here
  purse.flags = 0xfffffffffffffffe;  // Purse::BeforeWrite adds the lowest bit
  // Must be written as 0.1, the shortest text that gives the same float, and not with the digits
  // that a double would add.
  purse.rate = 0.1f;
  // No enumerator has the value 5, so it is written as a number between the names and no
  // information is lost.
  purse.all = {Coin::Silver, Coin::Gold, Coin(5)};
  purse.amounts = {{Coin::Silver, 2}, {Coin::Gold, 1}};
  purse.next.resize(1);
  const std::string text = ToJsonText(purse);  // the other fields have their defaults
  // The comparison stops before "next", as the purse in there only repeats the same keys. Reading
  // the whole text and writing it again, as below, covers that part.
  EXPECT_EQ(
      text.substr(0, text.find(",\"next\"")),
      R"({"name":"mine","id":9007199254740993,"flags":18446744073709551615,"rate":0.1,"open":false,"coin":1,)"
      R"("favourite":"Silver","all":["Silver","Gold",5],"h":3,"span":1.0,"amounts":{"Silver":2,"Gold":1},)"
      R"("gift":null)");
  Purse back;
  FromJsonText(back, text);
  EXPECT_EQ(ToJsonText(back), text);
  EXPECT_EQ(back.rate, 0.1f);
}

TEST(Json, KeepsFieldsThatAreAbsentAndIgnoresUnknownOnes) {
  Purse purse;
  purse.gift = 4;
  purse.name = "old";
  // The keys "name" and "gift" are missing here, so these fields must keep their values. "future"
  // is not a field, and its nested value must be skipped as a whole.
  FromJsonText(purse, R"({"id":7,"span":null,"future":[1,{}],"favourite":1,"coin":"Silver","all":null})");
  EXPECT_EQ(purse.name, "old");
  EXPECT_EQ(purse.gift, 4);
  EXPECT_EQ(purse.favourite, Coin::Gold) << "enumerators must be read by number";
  EXPECT_EQ(purse.coin, Coin::Silver) << "enumerators must be read by name";

  // An explicit null is not the same as a missing key: it empties the optional and the string.
  FromJsonText(purse, R"({"gift":null,"name":null})");
  EXPECT_FALSE(purse.gift);
  EXPECT_EQ(purse.name, "");
  std::vector<int> list{1};
  // The list is replaced and not extended, so the 1 is gone.
  FromJsonText(list, "[2,3]");
  EXPECT_EQ(list, (std::vector{2, 3}));
}

TEST(Json, ReportsMistakesWithTheNameOfTheField) {
  struct {
    const char *text, *fault;
  } cases[] = {
      {"[]", "expected an object, got []"},
      {R"({"id":1.5})", "id: expected a whole number, got 1.5"},
      {R"({"coin":300})", "coin: expected a number from -128 to 127, got 300"},
      {R"({"h":9000000000})", "h: expected a number from -2147483648 to 2147483647, got 9000000000"},
      {R"({"open":1})", "open: expected true or false, got 1"},
      {R"({"favourite":"Copper"})", "favourite: expected a known name, got \"Copper\""},
      {R"({"amounts":{"Copper":1}})", "amounts: Copper: unknown key \"Copper\""},
      {R"({"next":[{},{"span":"long"}]})", "next: 1: span: expected a number, got \"long\""},
      {R"({"next":[{"name":"thief"}]})", "next: 0: not yours"},  // Purse::AfterRead refuses this name
  };
  for (auto& c : cases) {
    // A fresh purse for each case, as a failed read may already have changed some fields.
    Purse purse;
    // Stays "none" if nothing is thrown, so a text that is accepted by mistake fails the
    // comparison.
    std::string fault = "none";
    try {
      FromJsonText(purse, c.text);
    } catch (const std::exception& e) {
      fault = e.what();
    }
    EXPECT_EQ(fault, c.fault);
  }
  Purse purse;
  // The text ends in the middle of a record.
  EXPECT_THROW(FromJsonText(purse, "{\"id\":"), std::exception);
  // A reader that calls itself for each bracket would need 300,000 nested calls.
  const std::string deep = std::string(300'000, '[') + std::string(300'000, ']');
  EXPECT_THROW(FromJsonText(purse, deep), std::exception)
      << "deep nesting must throw, not overflow the stack";
}

TEST(Json, ChecksNumbersThatWereNotParsed) {
  // A parser stores all numbers from 0 up as unsigned, but code may store them as signed.
  const Json seven = std::int64_t(7), tooLarge = std::int64_t(9'000'000'000);
  // An unsigned field must accept a signed number as long as it is not negative.
  std::uint64_t flags = 0;
  ReadJson(flags, seven);
  EXPECT_EQ(flags, 7u);
  int count = 0;
  // 9,000,000,000 exceeds the 2,147,483,647 that an int can hold, and must not be cut off
  // silently.
  EXPECT_THROW(ReadJson(count, tooLarge), std::exception);
}

TEST(Enumerations, KnowTheirNamesAndOrder) {
  using All = NamesOf<Coin>;
  EXPECT_EQ(All::Name(Coin::Silver), "Silver");
  // A value without a name gives an empty text instead of an error.
  EXPECT_EQ(All::Name(Coin(9)), "");
  EXPECT_EQ(All::Value("Gold"), Coin::Gold);
  // Names must match in upper and lower case, too.
  EXPECT_FALSE(All::Value("gold"));
  EXPECT_TRUE(std::ranges::equal(All::Values(), std::array{Coin::Gold, Coin::Silver}))
      << "values must be sorted by their unsigned number: Gold is 1, and Silver is -1, which counts as 255";
}

}  // namespace
}  // namespace Engine
