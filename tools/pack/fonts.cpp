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
    std::string file, place, package;  // place: the line in fonts.tree, for errors
    float thinner = 0;                 // how far the outline moves inwards, as a fraction of the font size
  };
  std::string path;  // in the bundle: "fonts/Quicksand"
  std::string source;
  std::vector<File> files;
  std::set<char32_t> characters;
  std::map<char32_t, std::string> used;  // by character: file and line of a text that needs it
  int reach = 0;                         // how far the distance field extends beyond a letter, in texels
};

struct Glyph {
  PackedGlyph packed{};
  std::size_t file = 0;
  std::uint32_t number = 0;  // the glyph's number in the font file
  std::vector<std::byte> field;
  std::vector<PackedPair> pairs;
};

/// Opens the files of a font only when they are needed. Not thread-safe.
class OpenFiles {
 public:
  explicit OpenFiles(const FontPlan& plan) : plan(plan), open(plan.files.size()) {}

  const FontFile& operator[](std::size_t i) {
    const FontPlan::File& wanted = plan.files[i];
    if (!open[i] && !std::filesystem::exists(wanted.file))
      throw std::runtime_error(wanted.place + ": missing font file " + wanted.file +
                               (wanted.package.empty() ? "" : "; install the package " + wanted.package));
    if (!open[i]) open[i] = std::make_unique<FontFile>(wanted.file);
    return *open[i];
  }

 private:
  const FontPlan& plan;
  std::vector<std::unique_ptr<FontFile>> open;
};

std::vector<Glyph> ChooseFiles(const FontPlan& plan) {
  OpenFiles files(plan);
  std::vector<Glyph> glyphs(1);  // glyph 0 of the first file: the box that stands for missing characters
  Mistakes mistakes;
  for (const char32_t character : plan.characters) {
    Glyph glyph;
    glyph.packed.code = character;
    while (glyph.file < plan.files.size() && !(glyph.number = files[glyph.file].Glyph(character)))
      ++glyph.file;
    if (glyph.number) {
      glyphs.push_back(std::move(glyph));
    } else if (const auto used = plan.used.find(character); used != plan.used.end()) {
      char code[16];
      std::snprintf(code, sizeof code, "U+%04X", unsigned(character));
      mistakes.Add(used->second + ": no font in " + plan.source + " has the character " + code);
    }
  }
  mistakes.ThrowIfAny();
  return glyphs;
}

void DrawField(const FontPlan& plan, const FontFile& font, Glyph& glyph) {
  std::vector<Stroke> outline = font.Outline(glyph.number, texelsPerEm);
  if (outline.empty()) return;
  Engine::Vec2 low = outline[0].from, high = low;
  for (const Stroke& stroke : outline) low = glm::min(low, stroke.to), high = glm::max(high, stroke.to);
  low = glm::floor(low) - float(plan.reach), high = glm::ceil(high) + float(plan.reach);
  for (Stroke& stroke : outline) stroke.from -= low, stroke.to -= low;
  const Engine::Vec2 size = high - low;
  glyph.field = DistanceField(outline, int(size.x), int(size.y), float(plan.reach));
  const float inwards = plan.files[glyph.file].thinner * texelsPerEm / float(2 * plan.reach);
  const int darker = int(std::lround(inwards * 255));
  for (std::byte& texel : glyph.field) texel = std::byte(std::max(int(texel) - darker, 0));
  glyph.packed.width = std::uint16_t(size.x);
  glyph.packed.height = std::uint16_t(size.y);
  constexpr float em = 1.f / texelsPerEm;
  glyph.packed.drawn = {low.x * em, low.y * em, size.x * em, size.y * em};
}

void FindPairs(const std::vector<Glyph>& glyphs, const FontFile& font, Glyph& glyph) {
  if (glyph.packed.code == 0 || glyph.packed.code >= firstIdeograph) return;
  for (const Glyph& next : glyphs) {
    if (next.file != glyph.file || next.packed.code == 0 || next.packed.code >= firstIdeograph) continue;
    const float kerning = font.Kerning(glyph.packed.code, next.packed.code);
    if (std::abs(kerning) >= 0.001f) glyph.pairs.push_back({next.packed.code, kerning});
  }
}

void AddPages(const FontPlan& plan, std::vector<Glyph>& glyphs, Product& product) {
  std::vector<Glyph*> order;
  for (Glyph& glyph : glyphs)
    if (!glyph.field.empty()) order.push_back(&glyph);
  // Letters come before ideographs, so that they share the first page and few texts need another one.
  std::stable_sort(order.begin(), order.end(), [](const Glyph* a, const Glyph* b) {
    return std::tuple(a->packed.code >= firstIdeograph, -a->packed.height) <
           std::tuple(b->packed.code >= firstIdeograph, -b->packed.height);
  });
  std::vector<PageLayout> layouts;
  for (Glyph* glyph : order) {
    const int width = glyph->packed.width, height = glyph->packed.height;
    std::optional<Place> place;
    if (!layouts.empty()) place = layouts.back().Take(width, height);
    if (!place) place = layouts.emplace_back(pageWidth, pageHeight).Take(width, height);
    glyph->packed.page = std::uint32_t(layouts.size() - 1);
    glyph->packed.x = std::uint16_t(place->x);
    glyph->packed.y = std::uint16_t(place->y);
  }
  for (std::size_t page = 0; page < layouts.size(); ++page) {
    const int width = layouts[page].UsedWidth(), height = layouts[page].UsedHeight();
    std::vector<std::byte> pixels(std::size_t(width) * std::size_t(height));
    for (const Glyph* glyph : order) {
      const PackedGlyph& packed = glyph->packed;
      if (packed.page != page) continue;
      for (int y = 0; y < packed.height; ++y)
        std::copy_n(glyph->field.begin() + y * packed.width, packed.width,
                    pixels.begin() + (packed.y + y) * width + packed.x);
    }
    product.Add(Engine::PackedPage::Path(plan.path, std::uint32_t(page)), Engine::AssetKind::Page,
                Engine::PackedPage::Write({width, height, Engine::PageFormat::Distance, pixels}));
  }
}

void MakeFont(const FontPlan& plan, Product& product) {
  std::vector<Glyph> glyphs = ChooseFiles(plan);
  Mistakes mistakes;
  constexpr std::size_t parts = 32;
  SideBySide(parts, mistakes, [&](std::size_t part) {
    OpenFiles files(plan);
    for (std::size_t i = part; i < glyphs.size(); i += parts) {
      const FontFile& font = files[glyphs[i].file];
      glyphs[i].packed.advance = font.Advance(glyphs[i].number);
      DrawField(plan, font, glyphs[i]);
      FindPairs(glyphs, font, glyphs[i]);
    }
  });
  mistakes.ThrowIfAny();
  AddPages(plan, glyphs, product);

  OpenFiles files(plan);
  const FontFile& first = files[0];
  float capital = 0;
  for (const Stroke& stroke : first.Outline(first.Glyph('H'), 1)) capital = std::max(capital, stroke.to.y);
  const Engine::PackedFontHeader header{
      float(plan.reach) / texelsPerEm, first.Ascent(), first.Descent(), first.LineHeight(), capital, 0, 0};
  std::vector<PackedGlyph> packed;
  std::vector<PackedPair> pairs;
  for (Glyph& glyph : glyphs) {
    glyph.packed.firstPair = std::uint32_t(pairs.size());
    glyph.packed.pairs = std::uint32_t(glyph.pairs.size());
    pairs.insert(pairs.end(), glyph.pairs.begin(), glyph.pairs.end());
    packed.push_back(glyph.packed);
  }
  product.Add(plan.path, Engine::AssetKind::Font, Engine::PackedFont::Write(header, packed, pairs),
              plan.source);
}

/// Reads `characters`: ranges of Unicode characters in hexadecimal digits, such as [20-7e a0].
void TakeCharacters(Fields& fields, std::set<char32_t>& characters) {
  std::string_view ranges;
  fields.Take("characters", ranges);
  Engine::ForEachWord(ranges, [&](std::string_view range) {
    std::uint32_t first = 0;
    const char* const end = range.data() + range.size();
    auto read = std::from_chars(range.data(), end, first, 16);
    std::uint32_t last = first;
    if (read.ec == std::errc() && read.ptr != end && *read.ptr == '-')
      read = std::from_chars(read.ptr + 1, end, last, 16);
    if (read.ec != std::errc() || read.ptr != end || last < first || last > 0x10ffff)
      fields.Fail("expected a range of characters such as 20-7e, got \"" + std::string(range) + '"');
    for (char32_t c = first; c <= last; ++c) characters.insert(c);
  });
}

FontPlan ReadPlan(const Source& source, const Engine::Tree& tree, const Engine::Tree::Line& line) {
  FontPlan plan;
  Fields fields(tree, line);
  if (line.head.empty()) fields.Fail("missing name of the font");
  plan.path = source.path.substr(0, source.path.rfind('/') + 1) + std::string(line.head);
  plan.source = source.file;
  TakeCharacters(fields, plan.characters);
  float spread = 0.125f;
  fields.Take("spread", spread);
  fields.Done();
  plan.reach = int(std::ceil(spread * texelsPerEm));
  if (plan.reach < 1 || plan.reach > texelsPerEm) fields.Fail("spread must be above 0 and at most 1");
  for (const Engine::Tree::Line& from : line.children) {
    Fields own(tree, from);
    std::string_view package;
    own.Take("package", package);
    float thinner = 0;
    own.Take("thinner", thinner);
    own.Done();
    plan.files.push_back({fontFolder + std::string(from.head),
                          source.file + ':' + std::to_string(from.number), std::string(package), thinner});
  }
  if (plan.files.empty()) fields.Fail("missing font files: list them on the lines below");
  return plan;
}

std::string Key(const FontPlan& plan) {
  std::string key = plan.path + ' ' + plan.source + ' ' + std::to_string(plan.reach);
  for (const char32_t character : plan.characters) key += ' ' + std::to_string(character);
  for (const FontPlan::File& file : plan.files) {
    // Identify the font file by its size and modification time.
    std::error_code missing;
    key += ' ' + file.file + ' ' + std::to_string(std::filesystem::file_size(file.file, missing)) + ' ';
    key += std::to_string(std::filesystem::last_write_time(file.file, missing).time_since_epoch().count());
    key += ' ' + std::to_string(file.thinner);
  }
  return Digest({"font", key});
}

}  // namespace

std::vector<Job> PlanFonts(const Source& source, const Content& content) {
  const Engine::Tree tree(source.file, source.bytes);
  std::vector<Job> jobs;
  for (const Engine::Tree::Line& line : tree.Lines()) {
    FontPlan plan = ReadPlan(source, tree, line);
    plan.used = content.characters;
    for (const auto& [character, place] : plan.used) plan.characters.insert(character);
    std::erase_if(plan.characters,
                  [](char32_t c) { return c < 0x20 || (c >= 0x7f && c < 0xa0) || c == 0xfeff; });
    const std::string key = Key(plan);
    jobs.push_back({key, [plan = std::move(plan)](Product& product) { MakeFont(plan, product); }});
  }
  return jobs;
}

}  // namespace Pack
