#include "game/util/csv_parser.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"

namespace Vexo::CSVSupport {
namespace {

TEST(CSVParser, KeepsQuotedCommasAndRejectsRowsOfUnequalLength) {
  struct {
    const char* text;
    Grid grid;  // empty if there is nothing or the table is rejected
  } cases[] = {
      {"a,b,c", {{"a", "b", "c"}}},
      {"\"a,b\",c\r\n\r\nx ,  y\n", {{"a,b", "c"}, {"x", "y"}}},
      {",b\n\"\",\"d\"", {{"", "b"}, {"\"\"", "d"}}},  // quotes with nothing between them stay
      {"\"a,b", {{"\"a,b"}}},                          // a quote that is never closed
      {"", {}},
      {"\n\r\n", {}},
      // The second of two columns may contain commas without quotes.
      {"k,v\nkey,one,two", {{"k", "v"}, {"key", "one,two"}}},
      {"a,b,c\n1,2,3,4", {}},  // a field too many
      {"a,b\nx,", {}},         // a field too few: there is none after the last comma
  };
  Engine::Log::Quiet(true);
  for (auto& c : cases) EXPECT_EQ(ParseCSVContents(c.text, /*ignoreFirstRow=*/false), c.grid) << c.text;
  EXPECT_EQ(ParseCSVContents("k,v\n1,2", /*ignoreFirstRow=*/true), (Grid{{"1", "2"}}));
  EXPECT_EQ(TotalFields("\r\nk,v\n1"), 2u) << "only the first line that isn't empty must count";
}

TEST(CSVParser, ReadsBackWhatItWroteButWithApostrophesForQuotes) {
  const Grid grid{{"a", "say \"hi\""}, {"b, c", " d"}};
  const std::string text = PrepareCSVContents(grid);
  EXPECT_EQ(text, "\"a\",\"say 'hi'\"\n\"b, c\",\" d\"\n");
  EXPECT_EQ(ParseCSVContents(text, /*ignoreFirstRow=*/false), (Grid{{"a", "say 'hi'"}, {"b, c", " d"}}));
}

}  // namespace
}  // namespace Vexo::CSVSupport
