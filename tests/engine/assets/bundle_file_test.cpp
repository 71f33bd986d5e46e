/*
 * Writes bundles, sprite tables, fonts and pages, reads them back, and checks that the contents
 * are the same and that shortened data is refused. The bundle tests go through real files: a
 * BundleWriter collects entries and writes them into a temporary folder, and BundleFile::Open
 * makes them available by path and kind. The tests of packed tables need no file, as each Write()
 * returns bytes that the reader takes directly.
 */
#include "engine/assets/bundle_file.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/assets/packed_font.h"
#include "engine/assets/packed_page.h"
#include "engine/assets/packed_sprites.h"

using namespace Engine;

namespace {

// Returns a view, not a copy. The tests pass literals, which live as long as the program. The
// terminating zero is not part of the view, so "tick" gives 4 bytes.
Bytes AsBytes(std::string_view text) { return std::as_bytes(std::span(text.data(), text.size())); }

class Bundles : public testing::Test {
 protected:
  // Each test has its own fixture and thus its own folder. mkdtemp() replaces the six X in place,
  // so the pattern must be a writable string, and `folder` copies the result before the pattern
  // goes out of scope.
  Bundles() {
    std::string pattern = testing::TempDir() + "bundleXXXXXX";
    folder = mkdtemp(pattern.data());
  }
  // Runs even if an ASSERT has left the test early, so no files stay behind.
  ~Bundles() override { std::filesystem::remove_all(folder); }
  std::string File(const char* name = "game") const { return folder / name; }
  // Returns an empty string if the file cannot be opened. Binary mode keeps every byte as it is.
  static std::string Content(const std::string& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }

 private:
  std::filesystem::path folder;
};

TEST_F(Bundles, ReturnWhatWasWrittenIntoThem) {
  BundleWriter writer;
  writer.Add("ui/Popup", "content/game/ui/Popup.tree", AssetKind::Text, AsBytes("+Machine\n"));
  writer.Add("ui/Popup", "content/game/ui/Popup.json", AssetKind::Text, AsBytes("{}"));
  // This has the same path as the two texts, so only the kind tells it apart.
  writer.Add("ui/Popup", "", AssetKind::Sound, AsBytes("tick"));
  writer.Add("empty", "empty.csv", AssetKind::Text, {});
  writer.Add("island", "", AssetKind(77), AsBytes("of a later version"));  // an unknown kind
  ASSERT_TRUE(writer.Write(File()));

  std::string fault;
  auto bundle = BundleFile::Open(File(), &fault);
  ASSERT_TRUE(bundle) << fault;
  ASSERT_EQ(bundle->Entries().size(), 5u);

  // Both texts with this path, sorted by their source.
  const BundleEntry* text = bundle->Find("ui/Popup", AssetKind::Text);
  ASSERT_TRUE(text);
  // Find() returns the first of several matches, and the others follow it in memory. "Popup.json"
  // sorts before "Popup.tree", although the tree was added first.
  EXPECT_EQ(text->Extension(), "json");
  EXPECT_EQ(text[1].Text(), "+Machine\n");
  EXPECT_EQ(text[1].source, "content/game/ui/Popup.tree");
  EXPECT_EQ(bundle->Find("ui/Popup", AssetKind::Sound)->Text(), "tick");
  EXPECT_TRUE(bundle->Find("empty", AssetKind::Text)->data.empty());
  EXPECT_FALSE(bundle->Find("ui/Popup", AssetKind::Music));
  // "ui" is only the beginning of a stored path, and that must not count as a match.
  EXPECT_FALSE(bundle->Find("ui", AssetKind::Text));
  // This tests the address in memory, not the offset in the file, and the empty entry must pass as
  // well.
  for (const BundleEntry& entry : bundle->Entries())
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(entry.data.data()) % 64, 0u)
        << entry.path << " must be aligned to 64 bytes";
}

TEST_F(Bundles, HaveTheSameBytesWhateverTheOrderOfAdding) {
  BundleWriter one, other;
  one.Add("a", "", AssetKind::Text, AsBytes("1"));
  one.Add("b", "", AssetKind::Text, AsBytes("2"));
  other.Add("b", "", AssetKind::Text, AsBytes("2"));
  other.Add("a", "", AssetKind::Text, AsBytes("1"));
  // Both files must have been written: if both were missing, Content() would return two equal
  // empty strings and the comparison would prove nothing.
  ASSERT_TRUE(one.Write(File("one")) && other.Write(File("other")));
  EXPECT_EQ(Content(File("one")), Content(File("other")));
}

TEST_F(Bundles, DamagedFilesAreRefusedOrStillSafeToRead) {
  BundleWriter writer;
  writer.Add("a", "a.tree", AssetKind::Text, AsBytes("some text"));
  ASSERT_TRUE(writer.Write(File()));
  const std::string intact = Content(File());
  std::string fault;
  EXPECT_FALSE(BundleFile::Open(File("missing"), &fault));
  // The fault must name the file: its path ends in "missing", and a colon follows.
  EXPECT_NE(fault.find("missing: "), fault.npos);
  // A shortened file is refused. So is a wrong byte in its table, unless all entries still lie in the file.
  for (std::size_t length = 0; length < intact.size(); ++length) {
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // Open() reads it. Opening it for writing also empties it, so nothing remains of the round
    // before.
    std::ofstream(File("spoilt"), std::ios::binary) << intact.substr(0, length);
    EXPECT_FALSE(BundleFile::Open(File("spoilt"))) << length;
  }
  constexpr std::size_t headerAndTable = 72;
  for (std::size_t i = 0; i < headerAndTable; ++i) {
    std::string spoilt = intact;
    // Flipping all eight bits ensures that the byte really changes, for example from 0x00 to 0xff.
    spoilt[i] = char(spoilt[i] ^ 0xff);
    std::ofstream(File("spoilt"), std::ios::binary) << spoilt;
    if (auto bundle = BundleFile::Open(File("spoilt"))) {
      // Reading each byte would expose an entry that reaches beyond the file. The sum must be
      // above 0, so a bundle that opens without any entries fails here, too.
      std::size_t sum = 0;
      for (const BundleEntry& entry : bundle->Entries())
        for (std::byte b : entry.data) sum += std::size_t(b);
      EXPECT_GT(sum, 0u) << "all data must be readable";
    }
  }
}

TEST(PackedSprites, AreFoundByName) {
  PackedSprite panel{};
  panel.width = 96;
  PackedSprite pressed{};
  pressed.borders = {1, 2, 3, 4};
  const auto table = PackedSprites::Write({{"ui/panel", panel}, {"ui/button#pressed", pressed}});
  const PackedSprites sprites(table);
  ASSERT_EQ(sprites.All().size(), 2u);
  EXPECT_EQ(sprites.Find("ui/panel")->width, 96);
  // The four borders differ, so mixing up the sides would be noticed: the top is the fourth of
  // them.
  EXPECT_EQ(sprites.Find("ui/button#pressed")->borders.top, 4);
  // Only "ui/button#pressed" is stored, and a name must match as a whole.
  EXPECT_FALSE(sprites.Find("ui/button"));
  EXPECT_TRUE(PackedSprites(Bytes(table).first(30)).All().empty()) << "a cut table must be refused";
}

TEST(PackedFont, FindsGlyphsAndTheKerningOfPairs) {
  // An A moves closer to a T or V after it, and a V to an A.
  PackedGlyph a{}, v{};
  // Each glyph owns a run of the shared pair list. A has the pairs 0 and 1, as its firstPair is 0,
  // and V has only pair 2.
  a.code = 'A', a.pairs = 2;
  v.code = 'V', v.firstPair = 2, v.pairs = 1;
  const PackedGlyph glyphs[] = {a, v};
  const PackedPair pairs[] = {{'T', -0.1f}, {'V', -0.2f}, {'A', -0.3f}};
  const auto data = PackedFont::Write({}, glyphs, pairs);
  const PackedFont font(data);
  ASSERT_TRUE(font.Find('A') && font.Find('V'));
  EXPECT_FALSE(font.Find('B'));
  EXPECT_EQ(font.Kerning(*font.Find('A'), 'V'), -0.2f);
  EXPECT_EQ(font.Kerning(*font.Find('V'), 'A'), -0.3f);
  // The list does hold a pair for a following V, but it belongs to A. The search must stay within
  // the glyph's own run and give 0 if it finds nothing there.
  EXPECT_EQ(font.Kerning(*font.Find('V'), 'V'), 0);
  EXPECT_TRUE(PackedFont(Bytes(data).first(data.size() - 1)).Glyphs().empty())
      << "a cut font must be refused";
}

TEST(PackedPage, KeepsItsPixels) {
  const auto data = PackedPage::Write({2, 1, PageFormat::Colour, AsBytes("rgbaRGBA")});
  const PackedPage page = PackedPage::Read(data);
  EXPECT_EQ(page.width, 2);
  // Two pixels in one row with four bytes each make 8 bytes.
  EXPECT_EQ(page.pixels.size(), 8u);
  EXPECT_EQ(std::memcmp(page.pixels.data(), "rgbaRGBA", 8), 0);
  // A refused page is recognized by its width of 0.
  EXPECT_EQ(PackedPage::Read(Bytes(data).first(70)).width, 0) << "a cut page must be refused";
}

}  // namespace
