#include "pack/pictures.h"

#include <cstring>
#include <map>
#include <memory>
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

constexpr const char* settingsFile = "pictures.tree";
constexpr const char *texelsPath = "texels", *cornerPath = "corner";

/// The settings of a line in pictures.tree. A layer inherits the settings of its picture, and a picture
/// inherits those of its folder.
struct Settings {
  std::vector<float> size, borders, pivot{0.5f, 0.5f};
  float pixelsPerUnit = 100;
  float texelsPerPixel = 1.5f;  // enough for phones 1440 pixels wide
  bool ownPage = false, fitted = false;

  void Read(Fields& fields) {
    fields.Read("size", size, 1, 2);
    fields.Read("borders", borders, 1, 4);
    fields.Read("pivot", pivot, 2, 2);
    fields.Read("pixelsPerUnit", pixelsPerUnit);
    fields.Read("raster", texelsPerPixel);
    fields.Read("alone", ownPage);
    fields.Read("fitted", fitted);
    if (borders.size() == 3) fields.Fail("borders: expected 1, 2 or 4 numbers, got 3");
    for (float length : size)
      if (length <= 0) fields.Fail("size must be above 0");
    if (pixelsPerUnit <= 0 || texelsPerPixel <= 0) fields.Fail("pixelsPerUnit and raster must be above 0");
  }

  /// Returns a sprite without a place on a page. `viewBox` is the size of the drawing.
  PackedSprite MakeSprite(Vec2 viewBox) const {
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

/// Cuts off empty margins except for one texel, so that edges stay soft. Writes into `left` and `bottom` how
/// much it cut off there.
Pixels Trim(const Pixels& whole, int& left, int& bottom) {
  int right = 0, top = 0;
  left = whole.width, bottom = whole.height;
  for (int y = 0; y < whole.height; ++y) {
    for (int x = 0; x < whole.width; ++x) {
      const std::byte opacity = whole.bytes[std::size_t(y * whole.width + x) * 4 + 3];
      if (opacity == std::byte{0}) continue;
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

/// Returns the job that draws the picture: the layers with these ids, or without ids the whole drawing.
Job PlanDrawing(const Source& source, const Picture& picture, const std::vector<std::string>& ids) {
  // A whole drawing with a texture page of its own keeps its empty margins, as it may be tiled. A layer with
  // a page of its own is trimmed.
  const bool isTrimmed = picture.IsTrimmed() || (picture.ownPage && !ids.empty());
  std::string settings = std::to_string(picture.width) + 'x' + std::to_string(picture.height) +
                         (isTrimmed ? " trimmed" : " whole");
  for (const std::string& id : ids) settings += ' ' + id;
  auto draw = [&source, ids, width = picture.width, height = picture.height, isTrimmed,
               name = picture.name](Product& product) {
    Pixels pixels = Svg(source.file, source.bytes).Draw(width, height, ids);
    int x = 0, y = 0;
    try {
      if (isTrimmed) pixels = Trim(pixels, x, y);
    } catch (const std::runtime_error& error) {  // the picture is empty
      std::string text = source.file + ": " + name + ": " + error.what();
      for (const std::string& id : ids)
        text += "; the id " + id + " must belong to something visible, not to a definition";
      throw std::runtime_error(text);
    }
    DrawnPicture{x, y, {pixels.width, pixels.height, Engine::PageFormat::Colour, pixels.bytes}}.Write(
        product);
  };
  // The digest is the job's key.
  return {Digest({"picture", source.digest, settings}), draw};
}

/// A drawing, and its settings in the folder's pictures.tree.
struct Drawing {
  const Source* source = nullptr;
  Settings folderSettings;
  std::shared_ptr<const Tree> tree;  // pictures.tree, shared by the drawings of the folder
  const Tree::Line* line = nullptr;  // the drawing's line there; null if it has none
};

/// Plans the pictures of one drawing: the whole drawing, or the layers that pictures.tree lists.
class PicturePlanner {
 public:
  explicit PicturePlanner(const Drawing& drawing)
      : source(*drawing.source), svg(source.file, source.bytes), settings(drawing.folderSettings) {
    if (!drawing.line) {
      AddPicture(settings, source.path, /*ids=*/{},
                 [&](const std::string& what) { throw std::runtime_error(source.file + ": " + what); });
      return;
    }
    Fields fields(*drawing.tree, *drawing.line);
    settings.Read(fields);
    fields.RejectUnknown();
    if (drawing.line->children.empty()) AddPicture(settings, source.path, /*ids=*/{}, FailAt(fields));
    for (const Tree::Line& layer : drawing.line->children) AddLayer(*drawing.tree, layer);
  }

  std::vector<Picture> pictures;

 private:
  /// Throws an error with this text, and with the place of the mistake.
  using Fail = std::function<void(const std::string&)>;
  static Fail FailAt(const Fields& fields) {
    return [&fields](const std::string& what) { fields.Fail(what); };
  }

  void AddLayer(const Tree& tree, const Tree::Line& line) {
    Fields fields(tree, line);
    Settings layerSettings = settings;
    layerSettings.Read(fields);
    std::string_view draws = line.head;
    fields.Read("draws", draws);
    fields.RejectUnknown();
    if (line.head.empty()) fields.Fail("missing name of the layer");
    if (!line.children.empty()) tree.Fail(line.children[0].number, "unexpected line below a layer");
    if (line.head == "whole") return AddPicture(layerSettings, source.path, /*ids=*/{}, FailAt(fields));
    std::vector<std::string> ids;
    Engine::ForEachWord(draws, [&](std::string_view id) {
      ids.emplace_back(id);
      if (!svg.HasId(ids.back())) fields.Fail("unknown id \"" + ids.back() + "\" in " + source.file);
    });
    AddPicture(layerSettings, source.path + '#' + std::string(line.head), ids, FailAt(fields));
  }

  void AddPicture(const Settings& pictureSettings, std::string name, const std::vector<std::string>& ids,
                  const Fail& fail) {
    Picture picture;
    picture.name = std::move(name);
    picture.sprite = pictureSettings.MakeSprite(svg.Size());
    picture.ownPage = pictureSettings.ownPage;
    picture.fitted = pictureSettings.fitted;
    const float texelsPerPixel = pictureSettings.texelsPerPixel;
    picture.width = std::max(1, int(std::lround(picture.sprite.size.x * texelsPerPixel)));
    picture.height = std::max(1, int(std::lround(picture.sprite.size.y * texelsPerPixel)));
    const int maxTexels = picture.ownPage ? pageSize : pageSize - 2 * pageGap;
    if (std::max(picture.width, picture.height) > maxTexels)
      fail(picture.name + " is too large: " + std::to_string(picture.width) + " x " +
           std::to_string(picture.height) + " texels, but a texture page has room for " +
           std::to_string(maxTexels) + " x " + std::to_string(maxTexels) + "; set a smaller size or raster");
    picture.job = PlanDrawing(source, picture, ids);
    pictures.push_back(std::move(picture));
  }

  const Source& source;
  const Svg svg;
  Settings settings;  // of the whole drawing
};

std::string_view FolderPrefix(std::string_view path) { return path.substr(0, path.rfind('/') + 1); }

/// Applies a pictures.tree to the drawings of its folder. `drawings` are all drawings of the bundle, by path.
void ApplySettings(const std::shared_ptr<const Tree>& sharedTree, std::string_view folder,
                   std::map<std::string, Drawing>& drawings, Mistakes& mistakes) {
  const Tree& tree = *sharedTree;
  for (const Tree::Line& line : tree.Lines()) {
    mistakes.CollectFrom([&] {
      if (line.head.empty()) {
        if (&line != &tree.Lines()[0])
          tree.Fail(line.number, "settings for the whole folder must be on the first line");
        Fields fields(tree, line);
        Settings settings;
        settings.Read(fields);
        fields.RejectUnknown();
        for (auto& [path, drawing] : drawings)
          if (FolderPrefix(path) == folder) drawing.folderSettings = settings;
        return;
      }
      const auto found = drawings.find(std::string(folder) + std::string(line.head));
      if (found == drawings.end())
        tree.Fail(line.number, "missing drawing " + std::string(line.head) + ".svg in this folder");
      if (found->second.line) tree.Fail(line.number, "duplicate drawing \"" + std::string(line.head) + '"');
      found->second.tree = sharedTree;
      found->second.line = &line;
    });
  }
}

/// Returns all drawings of the bundle, with their settings from the pictures.tree of their folder.
std::vector<Drawing> FindDrawings(const Bundle& bundle, Mistakes& mistakes) {
  std::map<std::string, Drawing> drawingsByPath;
  for (const Source& source : bundle.sources)
    if (source.file.ends_with(".svg")) drawingsByPath[source.path].source = &source;
  for (const Source& source : bundle.sources) {
    if (source.Name() != settingsFile) continue;
    mistakes.CollectFrom([&] {
      const auto tree = std::make_shared<const Tree>(source.file, source.bytes);
      ApplySettings(tree, FolderPrefix(source.path), drawingsByPath, mistakes);
    });
  }
  std::vector<Drawing> drawings;
  for (auto& [path, drawing] : drawingsByPath) drawings.push_back(std::move(drawing));
  return drawings;
}

}  // namespace

std::vector<Picture> PlanPictures(const Bundle& bundle, Mistakes& mistakes) {
  const std::vector<Drawing> drawings = FindDrawings(bundle, mistakes);
  // A drawing has several pictures if pictures.tree lists its layers.
  std::vector<std::vector<Picture>> picturesOfDrawings(drawings.size());
  RunInParallel(drawings.size(), mistakes,
                [&](std::size_t i) { picturesOfDrawings[i] = PicturePlanner(drawings[i]).pictures; });
  std::vector<Picture> allPictures;
  for (std::vector<Picture>& ofOneDrawing : picturesOfDrawings)
    for (Picture& picture : ofOneDrawing) allPictures.push_back(std::move(picture));
  return allPictures;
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
