#include "pack/fonts.h"

#include <charconv>
#include <filesystem>
#include <set>
#include <stdexcept>
#include <tuple>

#include "engine/assets/packed_font.h"
#include "engine/assets/packed_page.h"
#include "pack/fields.h"
#include "pack/font_file.h"
#include "pack/page_layout.h"

namespace Pack {

namespace {

using Engine::PackedGlyph;
using Engine::PackedPair;

constexpr const char* fontFolder = "/usr/share/fonts/";  // where Debian's packages put them
constexpr int texelsPerEm = 64;                          // letters look smooth up to four times this size
constexpr int pageWidth = 1024, pageHeight = 2048;
constexpr char32_t firstIdeograph = 0x2e80;  // characters from this code on are equally wide

struct FontPlan {
  struct File {
    std::string file;
    std::string listedAt;       // the line in fonts.tree, for errors
    std::string debianPackage;  // has the file; for errors
    float inset = 0;            // how far the outline moves inwards, as a fraction of the font size
  };
  std::string path;  // in the bundle: "fonts/Quicksand"
  std::string source;
  std::vector<File> files;
  std::set<char32_t> characters;
  std::map<char32_t, std::string> firstUseOfCharacter;  // file and line of a text that needs it
  int spreadTexels = 0;                                 // how far the distance field extends beyond a letter
};

struct Glyph {
  PackedGlyph packed{};
  std::size_t file = 0;
  std::uint32_t indexInFile = 0;  // the glyph's number in the font file
  std::vector<std::byte> field;
  std::vector<PackedPair> pairs;
};

/// The files that a font takes its glyphs from. Opens each when it is first needed. Not thread-safe.
class LazyFontFiles {
 public:
  explicit LazyFontFiles(const FontPlan& plan) : plan(plan), open(plan.files.size()) {}

  const FontFile& operator[](std::size_t i) {
    const FontPlan::File& wanted = plan.files[i];
    if (!open[i] && !std::filesystem::exists(wanted.file))
      throw std::runtime_error(
          wanted.listedAt + ": missing font file " + wanted.file +
          (wanted.debianPackage.empty() ? "" : "; install the package " + wanted.debianPackage));
    if (!open[i]) open[i] = std::make_unique<FontFile>(wanted.file);
    return *open[i];
  }

 private:
  const FontPlan& plan;
  std::vector<std::unique_ptr<FontFile>> open;
};

/// Returns a glyph for each character, from the first file that has it. Characters that no file has are an
/// error only if a text of the game needs them.
std::vector<Glyph> ChooseGlyphs(const FontPlan& plan) {
  LazyFontFiles files(plan);
  std::vector<Glyph> glyphs(1);  // glyph 0 of the first file: the box that stands for missing characters
  Mistakes mistakes;
  for (const char32_t character : plan.characters) {
    Glyph glyph;
    glyph.packed.code = character;
    for (; glyph.file < plan.files.size(); ++glyph.file) {
      glyph.indexInFile = files[glyph.file].FindGlyph(character);
      if (glyph.indexInFile) break;
    }
    if (glyph.indexInFile) {
      glyphs.push_back(std::move(glyph));
    } else if (const auto use = plan.firstUseOfCharacter.find(character);
               use != plan.firstUseOfCharacter.end()) {
      char code[16];
      std::snprintf(code, sizeof code, "U+%04X", unsigned(character));
      mistakes.Add(use->second + ": no font in " + plan.source + " has the character " + code);
    }
  }
  mistakes.ThrowIfAny();
  return glyphs;
}

/// Makes letters thinner: moves their outline inwards by `inset`, a fraction of the font size.
void MoveOutlineInwards(float inset, int spreadTexels, std::vector<std::byte>& field) {
  // From outside a letter to inside, the field's values rise from 0 to 255 over twice the spread. So lower
  // values move the outline inwards.
  const float fractionOfRange = inset * texelsPerEm / float(2 * spreadTexels);
  const int decrease = int(std::lround(fractionOfRange * 255));
  for (std::byte& texel : field) texel = std::byte(std::max(int(texel) - decrease, 0));
}

/// Draws the glyph as a distance field, with room for the spread around the letter.
void DrawGlyph(const FontPlan& plan, const FontFile& font, Glyph& glyph) {
  std::vector<Stroke> outline = font.Outline(glyph.indexInFile, texelsPerEm);
  if (outline.empty()) return;
  Engine::Vec2 low = outline[0].from, high = low;
  for (const Stroke& stroke : outline) low = glm::min(low, stroke.to), high = glm::max(high, stroke.to);
  low = glm::floor(low) - float(plan.spreadTexels), high = glm::ceil(high) + float(plan.spreadTexels);
  for (Stroke& stroke : outline) stroke.from -= low, stroke.to -= low;
  const Engine::Vec2 size = high - low;
  glyph.field = MakeDistanceField(outline, int(size.x), int(size.y), float(plan.spreadTexels));
  MoveOutlineInwards(plan.files[glyph.file].inset, plan.spreadTexels, glyph.field);
  glyph.packed.width = std::uint16_t(size.x);
  glyph.packed.height = std::uint16_t(size.y);
  constexpr float emsPerTexel = 1.f / texelsPerEm;
  glyph.packed.drawn = {low.x * emsPerTexel, low.y * emsPerTexel, size.x * emsPerTexel, size.y * emsPerTexel};
}

/// Whether the glyph belongs to a letter: not to an ideograph, nor is it the box for missing characters.
bool HasKerning(const Glyph& glyph) { return glyph.packed.code != 0 && glyph.packed.code < firstIdeograph; }

/// Finds the glyphs that the font moves closer to this one, or farther away, when they follow it.
void AddKerning(const std::vector<Glyph>& glyphs, const FontFile& font, Glyph& glyph) {
  if (!HasKerning(glyph)) return;
  for (const Glyph& next : glyphs) {
    if (next.file != glyph.file || !HasKerning(next)) continue;
    const float kerning = font.Kerning(glyph.packed.code, next.packed.code);
    if (std::abs(kerning) >= 0.001f) glyph.pairs.push_back({next.packed.code, kerning});
  }
}

/// Finds a place on a texture page for each glyph, and stores it in Glyph::packed. Returns the pages.
std::vector<PageLayout> PlaceOnPages(std::vector<Glyph*> glyphs) {
  // Letters come before ideographs, so that they share the first page and few texts need another one.
  std::stable_sort(glyphs.begin(), glyphs.end(), [](const Glyph* a, const Glyph* b) {
    return std::tuple(a->packed.code >= firstIdeograph, -a->packed.height) <
           std::tuple(b->packed.code >= firstIdeograph, -b->packed.height);
  });
  std::vector<PageLayout> pages;
  for (Glyph* glyph : glyphs) {
    const int width = glyph->packed.width, height = glyph->packed.height;
    std::optional<Place> place;
    if (!pages.empty()) place = pages.back().Reserve(width, height);
    if (!place) place = pages.emplace_back(pageWidth, pageHeight).Reserve(width, height);
    glyph->packed.page = std::uint32_t(pages.size() - 1);
    glyph->packed.x = std::uint16_t(place->x);
    glyph->packed.y = std::uint16_t(place->y);
  }
  return pages;
}

/// Returns the pixels of a texture page with those glyphs that are placed on it.
std::vector<std::byte> DrawPage(const std::vector<Glyph*>& glyphs, std::uint32_t page, int width,
                                int height) {
  std::vector<std::byte> pixels(std::size_t(width) * std::size_t(height));
  for (const Glyph* glyph : glyphs) {
    const PackedGlyph& packed = glyph->packed;
    if (packed.page != page) continue;
    for (int y = 0; y < packed.height; ++y)
      std::copy_n(glyph->field.begin() + y * packed.width, packed.width,
                  pixels.begin() + (packed.y + y) * width + packed.x);
  }
  return pixels;
}

/// Adds texture pages with all glyphs.
void AddPages(const FontPlan& plan, std::vector<Glyph>& glyphs, Product& product) {
  std::vector<Glyph*> drawnGlyphs;  // without blanks
  for (Glyph& glyph : glyphs)
    if (!glyph.field.empty()) drawnGlyphs.push_back(&glyph);
  const std::vector<PageLayout> pages = PlaceOnPages(drawnGlyphs);  // also tells each glyph its place
  for (std::uint32_t page = 0; page < pages.size(); ++page) {
    const int width = pages[page].UsedWidth(), height = pages[page].UsedHeight();
    const std::vector<std::byte> pixels = DrawPage(drawnGlyphs, page, width, height);
    product.Add(Engine::PackedPage::Path(plan.path, page), Engine::AssetKind::Page,
                Engine::PackedPage::Write({width, height, Engine::PageFormat::Distance, pixels}));
  }
}

/// Adds the table of glyphs and kerning pairs, from which the game reads the font.
void AddTable(const FontPlan& plan, const std::vector<Glyph>& glyphs, Product& product) {
  LazyFontFiles files(plan);
  const FontFile& mainFont = files[0];
  float capitalHeight = 0;
  for (const Stroke& stroke : mainFont.Outline(mainFont.FindGlyph('H'), 1))
    capitalHeight = std::max(capitalHeight, stroke.to.y);
  const Engine::PackedFontHeader header{.spread = float(plan.spreadTexels) / texelsPerEm,
                                        .ascent = mainFont.Ascent(),
                                        .descent = mainFont.Descent(),
                                        .lineHeight = mainFont.LineHeight(),
                                        .capitalHeight = capitalHeight,
                                        .glyphs = 0,  // PackedFont::Write() counts both
                                        .pairs = 0};
  std::vector<PackedGlyph> packed;
  std::vector<PackedPair> pairs;
  for (const Glyph& glyph : glyphs) {
    packed.push_back(glyph.packed);
    packed.back().firstPair = std::uint32_t(pairs.size());
    packed.back().pairs = std::uint32_t(glyph.pairs.size());
    pairs.insert(pairs.end(), glyph.pairs.begin(), glyph.pairs.end());
  }
  product.Add(plan.path, Engine::AssetKind::Font, Engine::PackedFont::Write(header, packed, pairs),
              plan.source);
}

/// Draws all glyphs of the font, and adds its texture pages and its table of glyphs to the product.
void MakeFont(const FontPlan& plan, Product& product) {
  std::vector<Glyph> glyphs = ChooseGlyphs(plan);
  Mistakes mistakes;
  // A font file serves only one thread at a time, so each share of the glyphs opens the files anew.
  constexpr std::size_t shares = 32;
  RunInParallel(shares, mistakes, [&](std::size_t share) {
    LazyFontFiles files(plan);
    for (std::size_t i = share; i < glyphs.size(); i += shares) {
      const FontFile& font = files[glyphs[i].file];
      glyphs[i].packed.advance = font.Advance(glyphs[i].indexInFile);
      DrawGlyph(plan, font, glyphs[i]);
      AddKerning(glyphs, font, glyphs[i]);
    }
  });
  mistakes.ThrowIfAny();
  AddPages(plan, glyphs, product);
  AddTable(plan, glyphs, product);
}

/// Reads `characters`: ranges of Unicode characters in hexadecimal digits, such as [20-7e a0].
void ReadCharacters(Fields& fields, std::set<char32_t>& characters) {
  std::string_view ranges;
  fields.Read("characters", ranges);
  Engine::ForEachWord(ranges, [&](std::string_view range) {
    std::uint32_t first = 0;
    const char* const end = range.data() + range.size();
    auto parsed = std::from_chars(range.data(), end, first, 16);
    std::uint32_t last = first;
    if (parsed.ec == std::errc() && parsed.ptr != end && *parsed.ptr == '-')
      parsed = std::from_chars(parsed.ptr + 1, end, last, 16);
    if (parsed.ec != std::errc() || parsed.ptr != end || last < first || last > 0x10ffff)
      fields.Fail("expected a range of characters such as 20-7e, got \"" + std::string(range) + '"');
    for (char32_t c = first; c <= last; ++c) characters.insert(c);
  });
}

/// Reads a line that names a font file, such as
/// truetype/noto/NotoSans-Bold.ttf package=fonts-noto-core thinner=0.02
FontPlan::File ReadFontFileLine(const Source& source, const Engine::Tree& tree,
                                const Engine::Tree::Line& line) {
  Fields fields(tree, line);
  std::string_view debianPackage;
  fields.Read("package", debianPackage);
  float inset = 0;
  fields.Read("thinner", inset);
  fields.RejectUnknown();
  return {.file = fontFolder + std::string(line.head),
          .listedAt = source.file + ':' + std::to_string(line.number),
          .debianPackage = std::string(debianPackage),
          .inset = inset};
}

/// Reads the description of a font from fonts.tree. The lines below it list the files that have its glyphs.
FontPlan ReadFontPlan(const Source& source, const Engine::Tree& tree, const Engine::Tree::Line& line) {
  FontPlan plan;
  Fields fields(tree, line);
  if (line.head.empty()) fields.Fail("missing name of the font");
  plan.path = source.path.substr(0, source.path.rfind('/') + 1) + std::string(line.head);
  plan.source = source.file;
  ReadCharacters(fields, plan.characters);
  float spread = 0.125f;  // a fraction of the font size
  fields.Read("spread", spread);
  fields.RejectUnknown();
  plan.spreadTexels = int(std::ceil(spread * texelsPerEm));
  if (plan.spreadTexels < 1 || plan.spreadTexels > texelsPerEm)
    fields.Fail("spread must be above 0 and at most 1");
  for (const Engine::Tree::Line& fileLine : line.children)
    plan.files.push_back(ReadFontFileLine(source, tree, fileLine));
  if (plan.files.empty()) fields.Fail("missing font files: list them on the lines below");
  return plan;
}

/// Whether the character is a control character or a byte order mark.
bool IsInvisible(char32_t c) { return c < 0x20 || (c >= 0x7f && c < 0xa0) || c == 0xfeff; }

/// Returns a digest of all that the font depends on.
std::string JobKey(const FontPlan& plan) {
  std::string key = plan.path + ' ' + plan.source + ' ' + std::to_string(plan.spreadTexels);
  for (const char32_t character : plan.characters) key += ' ' + std::to_string(character);
  for (const FontPlan::File& file : plan.files) {
    // Identify the font file by its size and modification time. MakeFont() reports a missing file.
    std::error_code ignored;
    key += ' ' + file.file + ' ' + std::to_string(std::filesystem::file_size(file.file, ignored)) + ' ';
    key += std::to_string(std::filesystem::last_write_time(file.file, ignored).time_since_epoch().count());
    key += ' ' + std::to_string(file.inset);
  }
  return Digest({"font", key});
}

}  // namespace

std::vector<Job> PlanFonts(const Source& source, const Content& content) {
  const Engine::Tree tree(source.file, source.bytes);
  std::vector<Job> jobs;
  for (const Engine::Tree::Line& line : tree.Lines()) {
    FontPlan plan = ReadFontPlan(source, tree, line);
    // Besides the characters that fonts.tree lists, each font has those that the game's texts use.
    plan.firstUseOfCharacter = content.firstUseOfCharacter;
    for (const auto& [character, firstUse] : content.firstUseOfCharacter) plan.characters.insert(character);
    std::erase_if(plan.characters, IsInvisible);
    const std::string key = JobKey(plan);
    jobs.push_back({key, [plan = std::move(plan)](Product& product) { MakeFont(plan, product); }});
  }
  return jobs;
}

}  // namespace Pack
