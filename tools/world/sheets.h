// The pictures that ./dev world draws. Each is a sheet of smaller pictures, such as one of each pet. A kind
// of sheet registers itself in a file beside this one:
//   static const WorldTool::SheetKind pets("pets", &DrawPets);
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/app/test_world.h"
#include "engine/render/bitmap.h"
#include "engine/render/camera.h"
#include "gallery/island_show.h"

namespace WorldTool {

/// What was asked for on the command line.
struct Request {
  std::string folder;
  std::string onlyIsland;  // draws only this island and its family of pets; empty: all

  bool Includes(std::string_view name) const { return onlyIsland.empty() || onlyIsland == name; }
  /// Saves the picture as `folder`/`name`.png. Throws if the file can't be written.
  void Save(const std::string& name, const Engine::Bitmap& picture) const;
};

struct SheetKind {
  /// Called in a new world. The bundle "game" is open, and frames can be drawn.
  using Draw = void (*)(Engine::TestWorld& world, const Request& request);
  SheetKind(std::string name, Draw draw);
  static const std::vector<SheetKind>& All();

  std::string name;
  Draw draw;
};

/// Returns a picture of what the camera sees now, in any size.
Engine::Bitmap Photograph(Engine::Camera& camera, int width, int height);

/// Shows the island with all its upgrades built.
void ShowAllUpgrades(Gallery::IslandShow& show);

/// Runs frames without drawing them.
void RunFor(double seconds);

/// Returns a picture of the island as seen from the orbit. Shows only the middle of what a phone would show:
/// `visibleFraction` of its height.
Engine::Bitmap PhotographIsland(Gallery::IslandShow& show, const Gallery::IslandShow::Orbit& orbit, int width,
                                int height, float visibleFraction);

/// Joins pictures of the same size into one, row by row from the upper left.
Engine::Bitmap ArrangeInGrid(const std::vector<Engine::Bitmap>& pictures, int columns);

}  // namespace WorldTool
