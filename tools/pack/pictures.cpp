#include "pack/pictures.h"

#include <cstring>
#include <map>
#include <stdexcept>

#include "pack/draw_svg.h"
#include "pack/fields.h"
#include "pack/sprite_pages.h"

namespace Pack {

namespace {

using Engine::AssetKind;
using Engine::PackedPage;
using Engine::PackedSprite;
using Engine::Tree;
using Engine::Vec2;

constexpr const char* describingFile = "pictures.tree";
constexpr const char *texelsPath = "texels", *cornerPath = "corner";

/// The settings of a line in pictures.tree. A layer inherits the settings of its picture, and a picture
/// inherits those of its folder.
struct Look {
  std::vector<float> size, borders, pivot{0.5f, 0.5f};
  float pixelsPerUnit = 100;
  float raster = 1.5f;  // texels per pixel; enough for phones 1440 pixels wide
  bool alone = false, fitted = false;

  void Take(Fields& fields) {
    fields.Take("size", size, 1, 2);
    fields.Take("borders", borders, 1, 4);
    fields.Take("pivot", pivot, 2, 2);
    fields.Take("pixelsPerUnit", pixelsPerUnit);
    fields.Take("raster", raster);
    fields.Take("alone", alone);
    fields.Take("fitted", fitted);
    if (borders.size() == 3) fields.Fail("borders: expected 1, 2 or 4 numbers, got 3");
    for (float length : size)
      if (length <= 0) fields.Fail("size must be above 0");
    if (pixelsPerUnit <= 0 || raster <= 0) fields.Fail("pixelsPerUnit and raster must be above 0");
  }

  PackedSprite Sprite(Vec2 viewBox) const {
    PackedSprite sprite{};
    sprite.size = viewBox;
    if (!size.empty()) sprite.size = {size[0], size.size() == 2 ? size[1] : size[0] * viewBox.y / viewBox.x};
    if (borders.size() == 1) sprite.borders = {borders[0], borders[0], borders[0], borders[0]};
    if (borders.size() == 2) sprite.borders = {borders[0], borders[1], borders[0], borders[1]};
    // Content writes all insets in the order left, top, right, bottom.
    if (borders.size() == 4) sprite.borders = {borders[0], borders[3], borders[2], borders[1]};
    sprite.pivot = {pivot[0], pivot[1]};
    sprite.pixelsPerUnit = pixelsPerUnit;
    return sprite;
  }
};

/// Cuts off empty margins except for one texel, so that edges stay soft.
Pixels Trim(const Pixels& whole, int& left, int& bottom) {
  int right = 0, top = 0;
  left = whole.width, bottom = whole.height;
  for (int y = 0; y < whole.height; ++y) {
    for (int x = 0; x < whole.width; ++x) {
      if (whole.bytes[std::size_t(y * whole.width + x) * 4 + 3] == std::byte{0}) continue;
      left = std::min(left, x), right = std::max(right, x + 1);
      bottom = std::min(bottom, y), top = std::max(top, y + 1);
    }
  }
  if (right == 0) throw std::runtime_error("the picture is empty");
  left = std::max(left - 1, 0), right = std::min(right + 1, whole.width);
  bottom = std::max(bottom - 1, 0), top = std::min(top + 1, whole.height);
  Pixels cut{right - left, top - bottom, {}};
  for (int y = bottom; y < top; ++y) {
    const auto row = whole.bytes.begin() + std::ptrdiff_t(y * whole.width + left) * 4;
    cut.bytes.insert(cut.bytes.end(), row, row + cut.width * 4);
  }
  return cut;
}

Job DrawingJob(const Source& source, const Picture& picture, const std::vector<std::string>& ids) {
  // A whole drawing with a texture page of its own keeps its empty margins, as it may be tiled. A layer with
  // a page of its own is trimmed.
  const bool trimmed = picture.Trimmed() || (picture.alone && !ids.empty());
  std::string settings = std::to_string(picture.width) + 'x' + std::to_string(picture.height) +
                         (trimmed ? " trimmed" : " whole");
  for (const std::string& id : ids) settings += ' ' + id;
  auto draw = [&source, ids, width = picture.width, height = picture.height, trimmed,
               name = picture.name](Product& product) {
    Pixels pixels = Svg(source.file, source.bytes).Draw(width, height, ids);
    int x = 0, y = 0;
    try {
      if (trimmed) pixels = Trim(pixels, x, y);
    } catch (const std::runtime_error& fault) {
      std::string what = source.file + ": " + name + ": " + fault.what();
      for (const std::string& id : ids)
        what += "; the id " + id + " must belong to something visible, not to a definition";
      throw std::runtime_error(what);
    }
    DrawnPicture{x, y, {pixels.width, pixels.height, Engine::PageFormat::Colour, pixels.bytes}}.Write(
        product);
  };
  return {Digest({"picture", source.digest, settings}), draw};
}

/// A drawing, and its settings in the folder's pictures.tree.
struct Drawing {
  const Source* source = nullptr;
  Look look;  // the settings for the whole folder
  const Tree* tree = nullptr;
  const Tree::Line* line = nullptr;
};

/// Plans the pictures of one drawing: the whole drawing, or the layers that pictures.tree lists.
class Planner {
 public:
  explicit Planner(const Drawing& drawing)
      : source(*drawing.source), svg(source.file, source.bytes), look(drawing.look) {
    if (!drawing.line) {
      Add(look, source.path, {},
          [&](const std::string& what) { throw std::runtime_error(source.file + ": " + what); });
      return;
    }
    Fields fields(*drawing.tree, *drawing.line);
    look.Take(fields);
    fields.Done();
    if (drawing.line->children.empty()) Add(look, source.path, {}, Failing(fields));
    for (const Tree::Line& layer : drawing.line->children) AddLayer(*drawing.tree, layer);
  }

  std::vector<Picture> pictures;

 private:
  using Fail = std::function<void(const std::string&)>;
  static Fail Failing(const Fields& fields) {
    return [&fields](const std::string& what) { fields.Fail(what); };
  }

  void AddLayer(const Tree& tree, const Tree::Line& line) {
    Fields fields(tree, line);
    Look own = look;
    own.Take(fields);
    std::string_view draws = line.head;
    fields.Take("draws", draws);
    fields.Done();
    if (line.head.empty()) fields.Fail("missing name of the layer");
    if (!line.children.empty()) tree.Fail(line.children[0].number, "unexpected line below a layer");
    if (line.head == "whole") return Add(own, source.path, {}, Failing(fields));
    std::vector<std::string> ids;
    Engine::ForEachWord(draws, [&](std::string_view id) {
      ids.emplace_back(id);
      if (!svg.Has(ids.back())) fields.Fail("unknown id \"" + ids.back() + "\" in " + source.file);
    });
    Add(own, source.path + '#' + std::string(line.head), ids, Failing(fields));
  }

  void Add(const Look& own, std::string name, const std::vector<std::string>& ids, const Fail& fail) {
    Picture picture;
    picture.name = std::move(name);
    picture.sprite = own.Sprite(svg.Size());
    picture.alone = own.alone;
    picture.fitted = own.fitted;
    picture.width = std::max(1, int(std::lround(picture.sprite.size.x * own.raster)));
    picture.height = std::max(1, int(std::lround(picture.sprite.size.y * own.raster)));
    const int room = picture.alone ? pageSize : pageSize - 2 * pageGap;
    if (std::max(picture.width, picture.height) > room)
      fail(picture.name + " is too large: " + std::to_string(picture.width) + " x " +
           std::to_string(picture.height) + " texels, but a texture page has room for " +
           std::to_string(room) + " x " + std::to_string(room) + "; set a smaller size or raster");
    picture.job = DrawingJob(source, picture, ids);
    pictures.push_back(std::move(picture));
  }

  const Source& source;
  const Svg svg;
  Look look;
};

std::string_view Folder(std::string_view path) { return path.substr(0, path.rfind('/') + 1); }

/// Applies a pictures.tree to the drawings of its folder.
void Describe(const Tree& tree, std::string_view folder, std::map<std::string, Drawing>& drawings,
              Mistakes& mistakes) {
  for (const Tree::Line& line : tree.Lines()) {
    mistakes.Try([&] {
      if (line.head.empty()) {
        if (&line != &tree.Lines()[0])
          tree.Fail(line.number, "settings for the whole folder must be on the first line");
        Fields fields(tree, line);
        Look all;
        all.Take(fields);
        fields.Done();
        for (auto& [path, drawing] : drawings)
          if (Folder(path) == folder) drawing.look = all;
        return;
      }
      const auto found = drawings.find(std::string(folder) + std::string(line.head));
      if (found == drawings.end())
        tree.Fail(line.number, "missing drawing " + std::string(line.head) + ".svg in this folder");
      if (found->second.line) tree.Fail(line.number, "duplicate drawing \"" + std::string(line.head) + '"');
      found->second.tree = &tree;
      found->second.line = &line;
    });
  }
}

}  // namespace

std::vector<Picture> PlanPictures(const Bundle& bundle, Mistakes& mistakes) {
  std::map<std::string, Drawing> byPath;
  for (const Source& source : bundle.sources)
    if (source.file.ends_with(".svg")) byPath[source.path].source = &source;
  std::deque<Tree> trees;
  for (const Source& source : bundle.sources) {
    if (source.Name() != describingFile) continue;
    mistakes.Try([&] {
      Describe(trees.emplace_back(source.file, source.bytes), Folder(source.path), byPath, mistakes);
    });
  }

  std::vector<Drawing> drawings;
  for (auto& [path, drawing] : byPath) drawings.push_back(std::move(drawing));
  std::vector<std::vector<Picture>> planned(drawings.size());
  SideBySide(drawings.size(), mistakes, [&](std::size_t i) { planned[i] = Planner(drawings[i]).pictures; });
  std::vector<Picture> pictures;
  for (auto& some : planned)
    for (Picture& picture : some) pictures.push_back(std::move(picture));
  return pictures;
}

DrawnPicture DrawnPicture::Read(const Engine::BundleFile& product) {
  DrawnPicture drawn{0, 0, PackedPage::Read(product.Find(texelsPath, AssetKind::Page)->data)};
  std::int32_t corner[2];
  std::memcpy(corner, product.Find(cornerPath, AssetKind::Text)->data.data(), sizeof corner);
  drawn.x = corner[0], drawn.y = corner[1];
  return drawn;
}

void DrawnPicture::Write(Product& product) const {
  const std::int32_t corner[] = {x, y};
  const Engine::Bytes bytes = std::as_bytes(std::span(corner));
  product.Add(texelsPath, AssetKind::Page, PackedPage::Write(texels));
  product.Add(cornerPath, AssetKind::Text, {bytes.begin(), bytes.end()});
}

}  // namespace Pack
