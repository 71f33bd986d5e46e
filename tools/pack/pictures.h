// Makes sprites from the drawings of a bundle. A file pictures.tree describes the drawings in its folder:
//   pixelsPerUnit=80                      for all drawings of the folder; only as its first line
//   button size=480,192 borders=96,0      size on a screen 1080 wide, edges that are not stretched
//     normal                              makes the sprite ui/button#normal from the layer with this id
//     whole                               makes the sprite ui/button from the whole drawing
//     dim draws=[normal veil]             several layers in one picture
// More settings:
//   pivot=0.5,0   the point of the drawing that is placed at the object's position
//   raster=2      texels per pixel
//   alone=yes     gives the sprite a texture page of its own, for big drawings and repeated patterns
//   fitted=yes    cuts off the empty space around the sprite
#pragma once
#include "engine/assets/packed_page.h"
#include "engine/assets/packed_sprites.h"
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

struct Picture {
  std::string name;                      // "ui/button#pressed"
  Engine::PackedSprite sprite{};         // its place on a page is set later
  int width = 0, height = 0;             // texels of the whole picture
  bool ownPage = false, fitted = false;  // see alone and fitted above
  Job job;

  bool IsTrimmed() const { return !ownPage && !sprite.borders; }
};

/// Reads the settings of all drawings in the bundle. Draws nothing yet: Picture::job does.
std::vector<Picture> PlanPictures(const Bundle& bundle, Mistakes& mistakes);

/// A finished picture, as the packer stores it between runs.
struct DrawnPicture {
  int x, y;  // where the texels begin in the whole picture, from its lower left corner
  Engine::PackedPage texels;

  static DrawnPicture Read(const Engine::BundleFile& product);
  void Write(Product& product) const;
};

}  // namespace Pack
