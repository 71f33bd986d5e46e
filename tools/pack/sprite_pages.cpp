#include "pack/sprite_pages.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <tuple>

#include "engine/assets/packed_page.h"
#include "pack/page_layout.h"

namespace Pack {

namespace {

using Engine::PackedPage;
using Engine::PackedSprite;

/// A drawn sprite that needs a place on a texture page.
struct Sprite {
  std::string name;
  PackedSprite record;
  bool hasOwnPage;  // has alone=yes in its pictures.tree; all others share pages
  std::unique_ptr<Engine::BundleFile> product;
  DrawnPicture drawn;
};

struct Page {
  int width = 0, height = 0;
  std::vector<const Sprite*> sprites;
};

/// Returns the sprite's entry in the bundle's table of sprites. Its place on a page is set later. `finished`
/// only has the texels of the picture that aren't empty.
PackedSprite MakeRecord(const Picture& picture, const DrawnPicture& finished) {
  PackedSprite record = picture.sprite;
  record.width = std::uint16_t(finished.texels.width);
  record.height = std::uint16_t(finished.texels.height);
  const float unitsPerTexelX = record.size.x / float(picture.width),
              unitsPerTexelY = record.size.y / float(picture.height);
  // Where these texels are in the whole picture, in units.
  record.drawn = {float(finished.x) * unitsPerTexelX, float(finished.y) * unitsPerTexelY,
                  float(record.width) * unitsPerTexelX, float(record.height) * unitsPerTexelY};
  if (picture.fitted) {  // the sprite is only as large as what is drawn
    record.size = {record.drawn.width, record.drawn.height};
    record.drawn.left = record.drawn.bottom = 0;
  }
  return record;
}

/// Draws the picture, or gets it from the store if it hasn't changed since it was last drawn.
Sprite DrawSprite(const Picture& picture, Store& store) {
  auto product = store.GetOrMakeProduct(picture.job);
  const DrawnPicture drawn = DrawnPicture::Read(*product);
  return {picture.name, MakeRecord(picture, drawn), picture.ownPage, std::move(product), drawn};
}

/// Draws all pictures in parallel.
std::vector<Sprite> DrawSprites(const std::vector<Picture>& pictures, Store& store, Mistakes& mistakes) {
  // Draw the largest pictures first. If a large one came last, all other cores would have to wait for it.
  std::vector<const Picture*> largestFirst;
  for (const Picture& picture : pictures) largestFirst.push_back(&picture);
  std::sort(largestFirst.begin(), largestFirst.end(), [](const Picture* a, const Picture* b) {
    return std::tuple(-a->width * a->height, a->name) < std::tuple(-b->width * b->height, b->name);
  });
  std::vector<Sprite> sprites(largestFirst.size());
  RunInParallel(largestFirst.size(), mistakes,
                [&](std::size_t i) { sprites[i] = DrawSprite(*largestFirst[i], store); });
  return sprites;
}

/// Returns the width or height that a sprite takes up on the page, including a margin on both sides. Always a
/// multiple of pageGap.
int SideOnPage(int size) { return (size + pageGap - 1) / pageGap * pageGap + 2 * pageGap; }

/// Finds a place for a sprite, and marks it as used. Returns nullopt if the page has no such place.
std::optional<Place> ReservePlace(PageLayout& layout, const PackedSprite& sprite) {
  return layout.Reserve(SideOnPage(sprite.width), SideOnPage(sprite.height));
}

void SetPlace(PackedSprite& sprite, std::uint32_t page, Place place) {
  sprite.page = page;
  sprite.x = std::uint16_t(place.x + pageGap);
  sprite.y = std::uint16_t(place.y + pageGap);
}

int AreaOnPage(const Sprite& sprite) {
  return SideOnPage(sprite.record.width) * SideOnPage(sprite.record.height);
}

/// Lays the sprites on the smallest square page that holds them all. If even the largest page is too small,
/// uses several pages.
void LayOutGroup(std::vector<Sprite*> sprites, std::vector<PageLayout>& layouts) {
  constexpr int sideStep = 32;
  // Place the tallest first, as the small ones still fit into the gaps between them.
  std::sort(sprites.begin(), sprites.end(), [](const Sprite* a, const Sprite* b) {
    return std::tuple(-a->record.height, -a->record.width, a->name) <
           std::tuple(-b->record.height, -b->record.width, b->name);
  });
  while (!sprites.empty()) {
    int area = 0;
    for (const Sprite* sprite : sprites) area += AreaOnPage(*sprite);
    const auto holdsAll = [&](int side) {
      PageLayout trial(side, side);
      return std::ranges::all_of(
          sprites, [&](const Sprite* sprite) { return ReservePlace(trial, sprite->record).has_value(); });
    };
    int side = int(std::sqrt(area));  // a smaller page has too little area
    while (side < pageSize && !holdsAll(side)) side += sideStep;
    side = std::min(side, pageSize);
    const auto page = std::uint32_t(layouts.size());
    PageLayout& layout = layouts.emplace_back(side, side);
    std::vector<Sprite*> remaining;  // what doesn't fit goes onto the next page
    for (Sprite* sprite : sprites) {
      if (const auto place = ReservePlace(layout, sprite->record))
        SetPlace(sprite->record, page, *place);
      else
        remaining.push_back(sprite);
    }
    sprites = std::move(remaining);
  }
}

/// Groups sprites that are shown together, so that they share a page. Leaves out those with their own page. A
/// group has the small drawings of a folder, or the layers of one large drawing. For example, the sprite
/// ui/button#normal is a layer of the drawing ui/button in the folder ui/.
std::map<std::string, std::vector<Sprite*>> GroupSpritesForSharedPages(std::vector<Sprite>& sprites) {
  const auto drawingOf = [](const Sprite& sprite) { return sprite.name.substr(0, sprite.name.find('#')); };
  const auto folderOf = [](const Sprite& sprite) {
    return sprite.name.substr(0, sprite.name.rfind('/') + 1);
  };
  std::map<std::string, int> areaByDrawing;
  for (const Sprite& sprite : sprites) areaByDrawing[drawingOf(sprite)] += AreaOnPage(sprite);
  std::map<std::string, std::vector<Sprite*>> groups;
  for (Sprite& sprite : sprites) {
    if (sprite.hasOwnPage) continue;
    const std::string drawing = drawingOf(sprite);
    const bool isLarge = areaByDrawing[drawing] > largeDrawing;
    groups[isLarge ? drawing : folderOf(sprite)].push_back(&sprite);
  }
  return groups;
}

/// Finds a place for each sprite that shares a page with others. Returns these pages, still without sprites.
std::vector<Page> LayOutSharedPages(std::vector<Sprite>& sprites) {
  std::vector<PageLayout> layouts;
  for (const auto& [name, group] : GroupSpritesForSharedPages(sprites)) LayOutGroup(group, layouts);
  std::vector<Page> pages;
  for (const PageLayout& layout : layouts) pages.push_back({layout.UsedWidth(), layout.UsedHeight(), {}});
  return pages;
}

/// Finds a place for each sprite. The shared pages come first, and then the pages for a single sprite.
std::vector<Page> LayOutPages(std::vector<Sprite>& sprites) {
  std::vector<Page> pages = LayOutSharedPages(sprites);
  for (Sprite& sprite : sprites) {
    if (!sprite.hasOwnPage) continue;
    sprite.record.page = std::uint32_t(pages.size());
    pages.push_back({sprite.record.width, sprite.record.height, {}});
  }
  for (const Sprite& sprite : sprites) pages[sprite.record.page].sprites.push_back(&sprite);
  return pages;
}

/// Copies the texels to their place. Repeats the edges around them, as a scaled sprite also shows a little of
/// what is beyond its edge.
void CopyToPage(const Sprite& sprite, const Page& page, std::vector<std::byte>& pixels) {
  const PackedSprite& record = sprite.record;
  const int margin = sprite.hasOwnPage ? 0 : pageGap;
  const std::byte* texels = sprite.drawn.texels.pixels.data();
  for (int y = -margin; y < record.height + margin; ++y) {
    const std::byte* row = texels + std::size_t(std::clamp(y, 0, record.height - 1) * record.width) * 4;
    std::byte* target = pixels.data() + std::size_t((record.y + y) * page.width + record.x) * 4;
    std::memcpy(target, row, std::size_t(record.width) * 4);
    for (int x = 1; x <= margin; ++x) {
      std::memcpy(target - x * 4, row, 4);
      std::memcpy(target + (record.width + x - 1) * 4, row + (record.width - 1) * 4, 4);
    }
  }
}

}  // namespace

void AddSprites(const std::vector<Picture>& pictures, Store& store, Mistakes& mistakes, Product& bundle) {
  if (pictures.empty()) return;
  std::vector<Sprite> sprites = DrawSprites(pictures, store, mistakes);
  if (mistakes.Any()) return;
  const std::vector<Page> pages = LayOutPages(sprites);
  std::vector<std::vector<std::byte>> packedPages(pages.size());
  RunInParallel(pages.size(), mistakes, [&](std::size_t i) {
    const Page& page = pages[i];
    std::vector<std::byte> pixels(std::size_t(page.width * page.height) * 4);
    for (const Sprite* sprite : page.sprites) CopyToPage(*sprite, page, pixels);
    packedPages[i] =
        PackedPage::WriteCompressed({page.width, page.height, Engine::PageFormat::Colour, pixels});
  });
  for (std::size_t i = 0; i < packedPages.size(); ++i)
    bundle.Add(PackedPage::Path(Engine::PackedSprites::path, std::uint32_t(i)), Engine::AssetKind::Page,
               std::move(packedPages[i]));
  std::map<std::string, PackedSprite> table;
  for (const Sprite& sprite : sprites) table[sprite.name] = sprite.record;
  bundle.Add(Engine::PackedSprites::path, Engine::AssetKind::Sprites, Engine::PackedSprites::Write(table));
}

}  // namespace Pack
