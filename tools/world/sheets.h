// The pictures that ./dev world draws. Each kind of sheet registers itself in a file beside this one:
//   static const WorldTool::Sheets pets("pets", &DrawPets);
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
struct Order {
  std::string folder;
  std::string only;  // draws only this island and its family of pets; empty: all

  bool Wants(std::string_view name) const { return only.empty() || only == name; }
  /// Saves the picture as `folder`/`name`.png. Throws if the file can't be written.
  void Save(const std::string& name, const Engine::Bitmap& picture) const;
};

struct Sheets {
  /// Called in a new world. The bundle "game" is open, and frames can be drawn.
  using Draw = void (*)(Engine::TestWorld& world, const Order& order);
  Sheets(std::string name, Draw draw);
  static const std::vector<Sheets>& All();

  std::string name;
  Draw draw;
};

/// Returns a picture of what the camera sees now, in any size.
Engine::Bitmap Photograph(Engine::Camera& camera, int width, int height);

/// Runs frames without drawing them.
void Wait(double seconds);

/// Draws the middle of what a phone would show. `part` is the fraction of the height that is kept.
Engine::Bitmap Cropped(Gallery::IslandShow& show, const Gallery::IslandShow::Orbit& orbit, int width,
                       int height, float part);

/// Pictures of one size side by side, row by row from the upper left.
Engine::Bitmap Tiled(const std::vector<Engine::Bitmap>& pictures, int inARow);

}  // namespace WorldTool
