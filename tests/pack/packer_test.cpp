/*
 * Packs small content folders and checks what is installed: sprites and their texture pages,
 * fonts, music, texts, the lists of bundles, and the messages about mistakes. A typical test
 * writes files, expects Pack() to return an empty string, then opens a bundle from the assets
 * folder and reads it back. Sprites does the reading for pictures, and needs its bundle to stay
 * open. Some tests pack repeatedly in the same folder, because they check what a later run keeps,
 * replaces or refuses. The test of the copy configuration runs without the packer.
 */
#include "pack/packer.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <nlohmann/json.hpp>

#include "engine/assets/packed_font.h"
#include "engine/assets/packed_page.h"
#include "engine/assets/packed_sprites.h"
#include "engine/audio/samples.h"
#include "engine/system/crypto.h"
#include "pack/copy_configuration.h"
#include "pack/read_file.h"
#include "packer_fixture.h"

using namespace Engine;
namespace fs = std::filesystem;

namespace {

/// 20 x 10: left half red at half opacity, a blue square of 4 in the upper right corner.
const std::string drawing = R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10">
  <rect id="half" width="10" height="10" fill="#f00" fill-opacity=".5"/>
  <rect id="corner" x="16" width="4" height="4" fill="#00f"/>
</svg>)";

// Looks up sprites by name and reads their texels from the pages. It keeps a reference to the
// bundle, so the bundle must outlive it. A temporary one, as in Sprites(*Open()), lasts to the end
// of the statement.
class Sprites {
 public:
  // The bundle must contain a sprite table, so a test may only use this after packing at least one
  // picture.
  explicit Sprites(const BundleFile& bundle)
      : bundle(bundle), table(bundle.Find(PackedSprites::path, AssetKind::Sprites)->data) {}

  // Throws for an unknown name, which Google Test reports as a failure of the running test. The
  // caller thus needs no check for null.
  const PackedSprite& operator[](const char* name) const {
    const PackedSprite* sprite = table.Find(name);
    if (!sprite) throw std::runtime_error(std::string("no sprite ") + name);
    return *sprite;
  }
  // Pages are assets of their own. The path of each follows from the path of the sprite table and
  // the page number in the sprite.
  PackedPage Page(const PackedSprite& sprite) const {
    return PackedPage::Read(
        bundle.Find(PackedPage::Path(PackedSprites::path, sprite.page), AssetKind::Page)->data);
  }
  /// Returns red, green, blue and opacity in one number; x and y may lie outside the sprite.
  std::uint32_t Texel(const PackedSprite& sprite, int x, int y) const {
    // Unpacks the whole page for each texel, which is fine for the few that a test looks at.
    const PackedPage page = Page(sprite);
    const std::vector<std::byte> pixels = page.Unpacked();
    std::uint32_t texel = 0;
    // Shifts the four bytes in one after the other, so red ends up in the highest byte and opacity
    // in the lowest. The position counts from the sprite's corner on the page: x = -4 reads what
    // is stored four texels to the left of it.
    for (int i = 0; i < 4; ++i)
      texel = texel << 8 |
              std::uint32_t(pixels[std::size_t(((sprite.y + y) * page.width + sprite.x + x) * 4 + i)]);
    return texel;
  }
  std::size_t Count() const { return table.All().size(); }

 private:
  const BundleFile& bundle;
  PackedSprites table;
};

// Settings in pictures.tree come in two kinds: the first line applies to the folder, a line that
// begins with a picture's name only to that picture. The test has a picture with a line, one
// without, and one in a folder without the file.
TEST_F(Packer, DrawsAPictureWithTheSettingsInItsFolder) {
  Write({{"game/ui/mark.svg", drawing},
         {"game/ui/pictures.tree", "raster=2 pixelsPerUnit=80\nmark size=40 pivot=0,1\n"},
         {"game/ui/plain.svg", drawing},
         {"game/elsewhere.svg", drawing}});
  ASSERT_EQ(Pack(), "");
  const auto bundle = Open();
  const Sprites sprites(*bundle);
  const PackedSprite& mark = sprites["ui/mark"];
  // size=40 sets the width. The height follows from the view box of 20 x 10: 40 * 10 / 20 = 20.
  EXPECT_EQ(mark.size, Vec2(40, 20)) << "the drawing is twice as wide as it is high";
  EXPECT_EQ(mark.pivot, Vec2(0, 1));
  EXPECT_EQ(mark.pixelsPerUnit, 80);
  EXPECT_EQ(mark.width, 40 * 2) << "raster=2 must make two texels of each pixel";

  const PackedSprite& plain = sprites["ui/plain"];
  EXPECT_EQ(plain.size, Vec2(20, 10))
      << "without a line of its own, a picture must be as large as its drawing";
  EXPECT_EQ(plain.width, 20 * 2) << "raster=2 must apply to the whole folder";
  // This picture lies in the folder above, which the settings of game/ui don't reach, so it gets
  // the default of 100.
  EXPECT_EQ(sprites["elsewhere"].pixelsPerUnit, 100);
}

TEST_F(Packer, MultipliesColoursByTheirOpacityAndRepeatsThePicturesEdge) {
  // The left half of the drawing is red with half opacity. In its upper right corner is a blue square.
  Write({{"game/mark.svg", drawing}, {"game/pictures.tree", "raster=2\nmark size=40\n"}});
  ASSERT_EQ(Pack(), "");
  const auto bundle = Open();
  const Sprites sprites(*bundle);
  const PackedSprite& mark = sprites["mark"];
  // At size=40 and raster=2 the picture has 80 x 40 texels, so the last ones are 79 and 39. Rows
  // count from the bottom: the blue square, which is at the top of the drawing, is found at y =
  // 39.
  constexpr int right = 40 * 2 - 1, top = 20 * 2 - 1;  // the last texels
  // Each texel has one byte for red, green, blue and opacity.
  constexpr std::uint32_t halfRed = 0x80000080, blue = 0x0000ffff, transparent = 0;
  // The colour is stored multiplied by its opacity. Full red, 0xff, at half opacity becomes 0x80,
  // the same as the opacity byte; without the multiplication the texel would be 0xff000080.
  EXPECT_EQ(sprites.Texel(mark, 10, 10), halfRed);
  // The square covers a fifth of the width and two fifths of the height, so it fills the columns
  // 64 to 79 and the rows 24 to 39.
  EXPECT_EQ(sprites.Texel(mark, right, top), blue);
  EXPECT_EQ(sprites.Texel(mark, right, 0), transparent);

  // Four more texels on each side keep the neighbours on the page out of the picture when it is scaled.
  EXPECT_EQ(sprites.Texel(mark, right + 4, top + 4), blue);
  // Row 20 is halfway up, where the left edge of the picture is half red, so the texels beyond
  // that edge must be half red too.
  EXPECT_EQ(sprites.Texel(mark, -4, 20), halfRed);
  // Together with the four repeated texels on each side, a start at a multiple of 4 makes every
  // block of 4 columns at the left edge belong to this picture alone.
  EXPECT_EQ(mark.x % 4, 0) << "the second mipmap has one texel for 4 x 4, which must not mix two pictures";
}

TEST_F(Packer, StoresOnlyTheVisiblePartOfALayerUnlessItHasBorders) {
  // The drawing is twice as wide as it is high, so size=40 makes it 40 x 20. Its layer "corner" is a square
  // in the upper right corner, a fifth as wide as the drawing.
  Write({{"game/mark.svg", drawing},
         {"game/pictures.tree",
          "raster=2\n"
          "mark size=40\n"
          "  whole\n"
          "  corner\n"
          "  framed borders=5,1,4,2 draws=[half corner]\n"}});
  ASSERT_EQ(Pack(), "");
  const auto bundle = Open();
  const Sprites sprites(*bundle);
  // The line "whole" stands for the picture itself, which is the sprite "mark". The layer "half"
  // has no line of its own, so it gets no sprite, although framed draws it.
  EXPECT_EQ(sprites.Count(), 3u) << "the whole picture, and the layers corner and framed";

  const PackedSprite& corner = sprites["mark#corner"];
  constexpr float width = 40, height = 20, square = width / 5;
  constexpr float texel = 1 / 2.f;  // as raster=2 says
  EXPECT_EQ(corner.size, Vec2(width, height)) << "a layer must keep the size of its picture";
  // With a square of 8 and a texel of 0.5, the box begins at 40 - 8 - 0.5 = 31.5 and 20 - 8 - 0.5
  // = 11.5 and is 8.5 wide and high. It ends at 40 and 20, the edge of the drawing, so there is no
  // empty texel on the right or at the top.
  const Box squareWithEmptyEdge{/*left=*/width - square - texel, /*bottom=*/height - square - texel,
                                /*width=*/square + texel, /*height=*/square + texel};
  EXPECT_EQ(corner.drawn, squareWithEmptyEdge) << "left of and below the square must be one empty texel";
  // The square has 8 * 2 = 16 texels, and the empty column makes it 17.
  EXPECT_EQ(corner.width, square * 2 + 1);
  // Row 10 runs through the square, so only the column decides here: 0 is the empty one, and the
  // blue begins at 1.
  EXPECT_EQ(sprites.Texel(corner, 0, 10), 0u) << "the empty texel";
  EXPECT_EQ(sprites.Texel(corner, 1, 10), 0x0000ffffu) << "blue";

  const PackedSprite& framed = sprites["mark#framed"];
  // The four numbers in borders=5,1,4,2 are left, top, right and bottom, in this order.
  EXPECT_EQ(framed.borders.left, 5);
  EXPECT_EQ(framed.borders.top, 1);
  EXPECT_EQ(framed.borders.right, 4);
  EXPECT_EQ(framed.borders.bottom, 2);
  EXPECT_EQ(framed.drawn, (Box{0, 0, width, height})) << "a layer with borders must be stored whole";
}

TEST_F(Packer, SmallPicturesOfAFolderShareAPage) {
  Write({{"game/ui/mark.svg", drawing},
         {"game/ui/plain.svg", drawing},
         {"game/ui/large.svg", drawing},
         {"game/ui/wall.svg", drawing},
         {"game/ui/pictures.tree", "raster=2\nlarge size=500\nwall alone=yes raster=1\n"},
         {"game/other/more.svg", drawing}});
  ASSERT_EQ(Pack(), "");
  const auto bundle = Open();
  const Sprites sprites(*bundle);
  // The numbers of pages may change with the way pictures are arranged, so the test only compares
  // them with each other.
  const auto page = sprites["ui/mark"].page;
  EXPECT_EQ(sprites["ui/plain"].page, page);
  EXPECT_NE(sprites["other/more"].page, page) << "pictures in different folders must not share a page";
  // At size=500 and raster=2 this picture has 1000 x 500 texels, while mark and plain have 40 x 20
  // each.
  EXPECT_NE(sprites["ui/large"].page, page) << "large pictures must not share a page with small ones";
  EXPECT_LE(sprites.Page(sprites["ui/mark"]).width, 256) << "a page must be little larger than its pictures";

  const PackedPage pageOfWall = sprites.Page(sprites["ui/wall"]);  // alone=yes
  // The line for wall has its own raster=1, which overrides the folder's 2, so the 20 x 10 drawing
  // gives 20 x 10 texels. A picture that is alone has no neighbours, and so no repeated texels
  // around it.
  EXPECT_EQ(pageOfWall.width, 20) << "a page for one picture must be exactly as large as the picture";
  EXPECT_EQ(pageOfWall.height, 10);
}

TEST_F(Packer, GivesLettersTheirShapeAndDistances) {
  Write({{"game/fonts/fonts.tree",
          "\xef\xbb\xbfQuicksand characters=[41-5a 61]\n"  // as some editors begin a file
          "  truetype/quicksand/Quicksand-Bold.ttf\n"
          "  truetype/manrope/Manrope-ExtraBold.ttf\n"
          "  truetype/missing/NeverNeeded.ttf package=fonts-missing\n"},
         {"game/Localization/terms.csv", "Key,English\nMisc/Price,\"5 €\"\n"},
         {"game/ui/Shop.tree", "# 中\nShop +Text text=Ω\n"}});
  // The third font file is missing on purpose. That is no mistake as long as the fonts before it
  // have all the characters. The three bytes at the start of fonts.tree must be skipped, or they
  // would become part of the font's name.
  ASSERT_EQ(Pack(), "");
  const auto bundle = Open();
  const PackedFont font(bundle->Find("fonts/Quicksand", AssetKind::Font)->data);
  // The count is exact, so it also shows what stays out: the letters of the keys in terms.csv, the
  // node name Shop, and even the 5 and the space in the price. From the texts, only € and Ω are
  // added to the characters that fonts.tree asks for.
  EXPECT_EQ(font.Glyphs().size(), 1 + 26 + 1 + 2u)
      << "the box for missing characters, A to Z (41-5a), a (61), and € and Ω from the texts";
  EXPECT_TRUE(font.Find(U'€') && font.Find(U'Ω')) << "the font must have all letters that texts use";
  EXPECT_FALSE(font.Find(U'中')) << "letters in comments must not get into the font";
  // Kerning is a fraction of the font size and negative when two letters move closer. A and V have
  // slopes that fit into each other; two upright H need no correction.
  EXPECT_LT(font.Kerning(*font.Find('A'), 'V'), -0.02f);
  EXPECT_EQ(font.Kerning(*font.Find('H'), 'H'), 0);
  EXPECT_NEAR(font.Header().capitalHeight, 0.7f, 0.01f);

  // A row of texels across the upright of an I. Each texel says how deep it lies inside the letter: 0.5 is on
  // the outline, and 0 and 1 are the distance `spread` outside and inside. All lengths are fractions of the
  // font size.
  const PackedGlyph& letter = *font.Find('I');
  const PackedPage page =
      PackedPage::Read(bundle->Find(PackedPage::Path("fonts/Quicksand", letter.page), AssetKind::Page)->data);
  EXPECT_EQ(page.format, PageFormat::Distance);
  // The width of one texel as a fraction of the font size, which makes it comparable with depths
  // and spread below.
  const float texel = letter.drawn.width / float(letter.width);
  std::vector<float> depths;
  // Reads the row at half height, away from the ends of the stroke, so that the nearest outline is
  // to the left or right. A byte of 0 becomes -spread, 255 becomes +spread, and about 128 lies on
  // the outline.
  for (int x = 0; x < letter.width; ++x) {
    const auto value = page.pixels[std::size_t((letter.y + letter.height / 2) * page.width + letter.x + x)];
    depths.push_back((float(value) / 255 - 0.5f) * 2 * font.Header().spread);
  }
  const float greatestDepth = *std::max_element(depths.begin(), depths.end());
  constexpr float strokeWidth = 0.12f;
  // The middle of a stroke of 0.12 is 0.06 away from both sides.
  EXPECT_NEAR(greatestDepth, strokeWidth / 2, 0.02f) << "the middle of the stroke must be deepest";
  // The glyph's box must reach out as far as distances are stored. If it were narrower, the first
  // texel would already be nearer to the letter than spread.
  EXPECT_NEAR(depths.front(), -font.Header().spread, texel);
  // A step of one texel can change the distance to an outline by at most one texel. The extra 5 %
  // allow for depths being rounded to bytes.
  for (std::size_t i = 1; i < depths.size(); ++i)
    EXPECT_LE(std::abs(depths[i] - depths[i - 1]), texel * 1.05f) << "neighbouring distances must not jump";
}

TEST_F(Packer, LetsMusicBeginAtFullLoudness) {
  Write({{"game/Tune.music", "voice Harp wave=pluck attack=0\npart All\n  Harp C4 . G4 .\nplay All\n"}});
  ASSERT_EQ(Pack(), "");
  const auto samples = UnpackMusic(Open()->Find("Tune", AssetKind::Music)->data);
  ASSERT_FALSE(samples.empty());
  // Looks at the loudest sample of the whole piece, so the test doesn't depend on where a note is
  // loudest.
  EXPECT_GT(std::ranges::max(samples), 10000) << "attack=0 must not silence the music";
}

TEST_F(Packer, ListsTheBundlesThatShipWithEachPlatform) {
  // Covers the ways into a bundle: the folder game, which needs no line, a file directly in
  // content/, a bundle of two folders, and bundles that ship nowhere or on one platform only.
  Write({{"game/ui/Popup.tree", "+Machine\n"},
         {"layers.tree", "Default\n"},
         {"island_ftux/Island.tree", "Island\n"},
         {"more_island/House.tree", "House\n"},
         {"gallery/Page.tree", "Page\n"},
         {"elsewhere/Page.tree", "Page\n"},
         {"bundles.tree",
          "island_ftux version=7 folders=[island_ftux more_island]\n"
          "gallery ships=no\n"
          "elsewhere ships=iOS\n"}});
  ASSERT_EQ(Pack(), "");
  const auto list = nlohmann::json::parse(Packed("android/assetbundleversions.json"));
  EXPECT_EQ(list["Platform"], "Android");
  // Of the three bundles with a line, gallery ships nowhere and elsewhere only on iOS, which
  // leaves island_ftux for Android.
  ASSERT_EQ(list["AssetBundlesList"].size(), 1u);
  const auto& entry = list["AssetBundlesList"][0];
  EXPECT_EQ(entry["BundleName"], "island_ftux");
  EXPECT_EQ(entry["BundleVersion"], 7);
  EXPECT_EQ(entry["BundleSizeInKB"], 1) << "the size must be rounded up";
  // The names come without folder and extension, in the order of folders=. Sorted by name, House
  // would be first.
  EXPECT_EQ(entry["BundleFileList"], "Island,House");
  // The hash is taken from the bytes of the installed bundle. Its 32 hexadecimal digits are the
  // first 16 of the 32 bytes of the SHA-256.
  EXPECT_EQ(entry["BundleHash"], Crypto::Hex(Crypto::Sha256(Packed("android/island_ftux"))).substr(0, 32));

  // The bundle game needs no line in bundles.tree. It is in the second list.
  ASSERT_EQ(list["OwnBundlesList"].size(), 1u);
  EXPECT_EQ(list["OwnBundlesList"][0]["BundleName"], "game");
  EXPECT_EQ(list["OwnBundlesList"][0]["BundleHash"],
            Crypto::Hex(Crypto::Sha256(Packed("android/game"))).substr(0, 32));
  EXPECT_EQ(Open("android/game")->Find("ui/Popup", AssetKind::Text)->Text(), "+Machine\n");
  // A file that lies directly in content/, outside every folder, goes into the bundle game.
  EXPECT_TRUE(Open("android/game")->Find("layers", AssetKind::Text));
  // ships=no keeps a bundle out of the platforms' folders, but it is still packed, into unshipped.
  EXPECT_TRUE(Open("unshipped/gallery")->Find("Page", AssetKind::Text));
  EXPECT_FALSE(Open("android/gallery")) << "it has ships=no";

  // The bundle elsewhere has ships=iOS.
  EXPECT_FALSE(Open("android/elsewhere"));
  EXPECT_TRUE(Open("ios/elsewhere"));
  const auto listForIPhones = nlohmann::json::parse(Packed("ios/assetbundleversions.json"));
  EXPECT_EQ(listForIPhones["Platform"], "iOS");
  // A bundle without ships= is in the lists of both platforms, so island_ftux counts here as well.
  EXPECT_EQ(listForIPhones["AssetBundlesList"].size(), 2u) << "island_ftux and elsewhere";
}

TEST_F(Packer, TakesOnlyTheNamedScenesIntoABuild) {
  // The camera is what makes a tree file a scene. Popup.tree below has none, so scenes= doesn't
  // apply to it.
  const std::string scene = "Camera +Camera\nGame\n";
  Write({{"game/Main.tree", scene},
         {"game/Trial.tree", scene},
         {"game/Popup.tree", "Popup +Canvas\n"},
         {"game/pictures.tree", "raster=2\nmark size=40\n"},
         {"game/mark.svg", drawing}});
  // The first round names no scenes, and all are taken. The second packs the same content into the
  // same folder, so Trial, which was installed a moment ago, must disappear from the bundle.
  for (const bool namesScenes : {false, true}) {
    Write({{"bundles.tree", namesScenes ? "game scenes=[Main]\n" : ""}});
    ASSERT_EQ(Pack(), "");
    EXPECT_TRUE(Open()->Find("Main", AssetKind::Text));
    EXPECT_EQ(Open()->Find("Trial", AssetKind::Text) != nullptr, !namesScenes);
    EXPECT_TRUE(Open()->Find("Popup", AssetKind::Text)) << "without a camera, it is a template and no scene";
    EXPECT_EQ(Sprites(*Open())["mark"].size.x, 40)
        << "pictures.tree, which sets size=40, is no scene either, so it must always count";
  }
  // A misspelt name must be reported with its line. If it were ignored, the scene would be left
  // out of the build unnoticed.
  Write({{"bundles.tree", "game scenes=[Main Mian]\n"}});
  EXPECT_EQ(Pack(), "content/bundles.tree:1: missing scene content/game/Mian.tree\n");
}

// The list says for each platform which bundles are copied into the app. Besides the given bundles, it always
// has one with the platform's own name: "android" or "ios".
TEST(AssetBundleCopyConfiguration, AnUpdateKeepsTheChoicesForBundlesThatStayInTheList) {
  using Platform = com::kvib::lib::enums::Platform;
  // Each name shows one case of an update: pets is dropped, levels stays, and islands is new.
  const std::vector<std::string> before{"pets", "levels"}, after{"levels", "islands"};
  Pack::AssetBundleCopyConfiguration shipped;
  shipped.Init(before);
  EXPECT_EQ(shipped.AssetBundleCopyConfigAndroid().size(), 3u)
      << "both bundles, and one named after the platform";
  EXPECT_TRUE(shipped.CanCopyAssetBundle("ios", Platform::iOS));

  // The call gives access to the list itself, not to a copy, so this changes the configuration.
  // The bundles are in the order that Init got, which puts levels at 1.
  shipped.AssetBundleCopyConfigAndroid()[1].IsCopyBundle = false;  // levels
  shipped.UpdateAssetBundles({});
  EXPECT_TRUE(shipped.CanCopyAssetBundle("pets", Platform::Android)) << "an empty list must change nothing";

  shipped.UpdateAssetBundles(after);
  // A new bundle starts out as copied on both platforms. The choice made above counts for Android
  // only, so levels must still be copied on iOS.
  const struct {
    const char* bundle;
    bool android, iOS;
  } cases[] = {{"pets", false, false},   // no longer in the list
               {"levels", false, true},  // keeps the choice for Android
               {"islands", true, true},
               {"android", true, false},
               {"ios", false, false}};  // unlike "android", this one isn't copied after an update
  for (const auto& c : cases) {
    SCOPED_TRACE(c.bundle);
    EXPECT_EQ(shipped.CanCopyAssetBundle(c.bundle, Platform::Android), c.android);
    EXPECT_EQ(shipped.CanCopyAssetBundle(c.bundle, Platform::iOS), c.iOS);
  }
}

TEST_F(Packer, GivesEqualBytesForEqualContentAndWritesOnlyChanges) {
  const Files files{
      {"game/ui/mark.svg", drawing}, {"game/ui/Popup.tree", "+Machine\n"}, {"game/a.svg", drawing}};
  Write(files);
  ASSERT_EQ(Pack(), "");
  const std::string first = Packed("android/game");
  // A file or folder that is made anew gets another inode, even if it has the same bytes.
  const auto inodeOf = [&](const std::string& name) {
    struct stat info {};
    // EXPECT and not ASSERT, because ASSERT returns without a value and can't be used in a
    // function that has to return one.
    EXPECT_EQ(stat((options.assets + name).c_str(), &info), 0);
    return info.st_ino;
  };
  // The bundle and the folder around it are watched separately, since a run could leave the file's
  // content equal and still replace the folder.
  const ino_t firstFile = inodeOf("/android/game"), firstFolder = inodeOf("/android");
  ASSERT_EQ(Pack(), "");
  EXPECT_EQ(inodeOf("/android/game"), firstFile) << "unchanged content must not be written again";
  EXPECT_EQ(inodeOf("/android"), firstFolder) << "unchanged content must not be installed again";
  EXPECT_EQ(Packed("android/game"), first);

  // One space more is enough: texts are packed byte for byte, so the bundle must differ. An
  // install replaces the whole folder android, which is why its inode changes too.
  Write({{"game/ui/Popup.tree", "+Machine \n"}});
  ASSERT_EQ(Pack(), "");
  EXPECT_NE(Packed("android/game"), first);
  EXPECT_NE(inodeOf("/android"), firstFolder);

  // The packer keeps finished parts in options.work. After a power cut, these files can be incomplete.
  Write(files);
  // Cuts each kept file to half its length. The next run must notice this and not put the halves
  // into a bundle.
  for (const auto& kept : fs::recursive_directory_iterator(options.work))
    if (kept.is_regular_file()) fs::resize_file(kept, fs::file_size(kept) / 2);
  ASSERT_EQ(Pack(), "");
  EXPECT_EQ(Packed("android/game"), first) << "incomplete parts must be made again";
  // Counts only the entries directly in the assets folder. A folder used while installing, or the
  // previous version of one, would make it more than 3.
  EXPECT_EQ(std::distance(fs::directory_iterator(options.assets), {}), 3)
      << "only the folders android, ios and unshipped may be left";
}

TEST_F(Packer, InstallsOnlyWhatAllCheckersAccept) {
  Write({{"game/Good.tree", "Good\n"}});
  ASSERT_EQ(Pack(), "");
  const std::string good = Packed("android/game");
  Write({{"game/Other.tree", "Other\n"}});
  options.install = false;  // packs and checks, but leaves the installed bundles alone
  EXPECT_EQ(Pack(), "");
  EXPECT_EQ(Packed("android/game"), good);
  options.install = true;
  // The one that refuses comes second, so the test fails if the packer is content with the first
  // answer.
  options.checkers = {"/bin/true", "/bin/false"};  // one accepts everything, one nothing
  EXPECT_EQ(Pack(), "refused");
  // A checker that can't be started counts as a refusal. Otherwise a wrong path would switch the
  // check off.
  options.checkers = {folder + "/missing"};
  EXPECT_EQ(Pack(), "refused");
  // All refused runs, and the one without install, must have left the first bundle in place.
  EXPECT_EQ(Packed("android/game"), good);

  // The checker gets the new bundles, and isn't asked twice about the same ones.
  options.checkers = {folder + "/checker"};
  // The script succeeds only if its first argument is --check and the second is a folder that has
  // the new android/game; it then adds a line to the file asked. The stream is a temporary and
  // closes at the end of the statement, which matters because Linux doesn't run a file that is
  // still open for writing.
  std::ofstream(options.checkers[0])
      << "#!/bin/sh\ntest \"$1\" = --check && test -f \"$2/android/game\" && echo asked >> " << folder
      << "/asked\n";
  fs::permissions(options.checkers[0], fs::perms::owner_all);
  EXPECT_EQ(Pack(), "");
  // Nothing has changed since the run before, so this one must pass without starting the checker.
  // The single line in the file asked proves it.
  EXPECT_EQ(Pack(), "");
  EXPECT_NE(Packed("android/game"), good);
  EXPECT_EQ(Pack::ReadFile(folder + "/asked"), "asked\n");
}

TEST_F(Packer, NamesFileAndLineOfEveryMistake) {
  const Files sound{{"game/ui/mark.svg", drawing}};
  // In the case "too large", size=1400 gives 1400 x 700 pixels. The message says 2100 x 1050
  // texels, because the raster is 1.5 where none is set. The case with several files shows that
  // the packer goes on after the first mistake and sorts its messages by path.
  const struct {
    const char* name;
    Files files;
    std::string mistakes;
  } cases[] = {
      {"no such drawing",
       {{"game/ui/pictures.tree", "mark\nmerk\n"}},
       "content/game/ui/pictures.tree:2: missing drawing merk.svg in this folder\n"},
      {"no such layer",
       {{"game/ui/pictures.tree", "mark\n  corner\n  coner\n"}},
       "content/game/ui/pictures.tree:3: unknown id \"coner\" in content/game/ui/mark.svg\n"},
      {"unknown field",
       {{"game/ui/pictures.tree", "mark sise=20\n"}},
       "content/game/ui/pictures.tree:1: unknown keyword \"sise\"\n"},
      {"no number",
       {{"game/ui/pictures.tree", "\n# remark\nmark size=20,x\n"}},
       "content/game/ui/pictures.tree:3: size: expected numbers separated by commas, got \"x\"\n"},
      {"too large",
       {{"game/ui/pictures.tree", "mark size=1400\n"}},
       "content/game/ui/pictures.tree:1: ui/mark is too large: 2100 x 1050 texels, but a texture page has "
       "room for 2040 x 2040; set a smaller size or raster\n"},
      {"mistakes in several files",
       {{"game/ui/pictures.tree", "mark\n   whole\n"},
        {"game/ui/odd.svg", "<svg>\n<g/>\n"},
        {"game/song.mp9", "la"}},
       "content/game/song.mp9: unknown type of file\n"
       "content/game/ui/odd.svg:3: Premature end of data in tag svg line 1\n"
       "content/game/ui/pictures.tree:2: wrong indent\n"},
      {"no view box",
       {{"game/ui/odd.svg", "<svg xmlns=\"http://www.w3.org/2000/svg\"/>"}},
       "content/game/ui/odd.svg: missing viewBox\n"},
      {"nothing to see",
       {{"game/ui/odd.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"/>)"}},
       "content/game/ui/odd.svg: ui/odd: the picture is empty\n"},
      {"unknown kind of file", {{"game/song.mp9", "la"}}, "content/game/song.mp9: unknown type of file\n"},
      {"folder in no bundle",
       {{"island/House.tree", "House\n"}},
       "content/bundles.tree: missing line for the folder island\n"},
      {"no such folder",
       {{"bundles.tree", "island\n"}},
       "content/bundles.tree:1: missing folder content/island\n"},
      {"missing font",
       {{"game/fonts.tree", "Font characters=61\n  truetype/none/None.ttf package=fonts-none\n"}},
       "content/game/fonts.tree:2: missing font file /usr/share/fonts/truetype/none/None.ttf; install the "
       "package fonts-none\n"},
      {"missing letter",
       {{"game/fonts.tree", "Font characters=61\n  truetype/quicksand/Quicksand-Bold.ttf\n"},
        {"game/terms.csv", "Key,English\nA,B\nC,中\n"}},
       "content/game/terms.csv:3: no font in content/game/fonts.tree has the character U+4E2D\n"},
      {"not UTF-8",
       {{"game/terms.csv", "Key,German\nA,B\nC,Gr\xfc\xdf dich\n"}},
       "content/game/terms.csv:3: invalid character; save the file as UTF-8\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Each case begins with a drawing that has no mistakes, so that only the files of the case can
    // cause a message.
    Write(sound);
    Write(c.files);
    EXPECT_EQ(Pack(), c.mistakes);
    // No case may install anything. The check works because no run in this test succeeds, so the
    // folder can't be left over from an earlier case.
    EXPECT_FALSE(fs::exists(options.assets + "/android"));
    // Removes the files of this case, or their mistakes would show up in the next one.
    fs::remove_all(options.content);
  }
}

}  // namespace
