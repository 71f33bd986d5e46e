// The sheets of the islands.
#include <cstdio>

#include "engine/app/step_frame.h"
#include "engine/render/mesh_renderer.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scene/template.h"
#include "gallery/island_show.h"
#include "game/ui/rendering/model_icon.h"
#include "world/sheets.h"

namespace WorldTool {

namespace {

using Engine::Bitmap, Gallery::IslandShow;

constexpr int sideWidth = 500, sideHeight = 680, closeSize = 330, iconSize = 240, outlineSize = 180;

void Wait(double seconds) {
  for (int frame = 0; frame < seconds * 30; ++frame) Engine::StepFrame(1 / 30., false);
}

/// Sheets have no room for all the sky of a phone: this much of its height is left.
Bitmap Cropped(IslandShow& show, const IslandShow::Orbit& orbit, int width, int height, float part) {
  Engine::Camera& camera = show.Camera();
  const float whole = camera.FieldOfView();
  show.LookFrom(orbit);
  camera.SetFieldOfView(glm::degrees(2 * std::atan(std::tan(glm::radians(whole / 2)) * part)));
  Bitmap picture = Photograph(camera, width, height);
  camera.SetFieldOfView(whole);
  return picture;
}

/// A stand-in of a pet's size on each of their places, and a ring round the threats' patch.
void MarkPlaces(IslandShow& show, Engine::TestWorld& world) {
  const auto mark = [&](Engine::SceneObject& place, const std::string& text) {
    world.Place(text).SetParent(&place, false);
  };
  for (Engine::SceneObject* place : show.Places())
    mark(*place,
         "Mark pos=0,0.75,0 scale=1.1,1.55 +SpriteRenderer sprite=effects/ring colour=#ffffff\n"
         "  Foot pos=0,-0.46,0 turn=90,0,0 +SpriteRenderer sprite=effects/ring colour=#ff40a0");
  mark(*show.Root().Find("Visuals/Threats"),
       "Mark pos=0,0.1,0 turn=90,0,0 scale=3.4 +SpriteRenderer sprite=effects/ring colour=#ff3020");
}

Bitmap Icons(IslandShow& show, Engine::TestWorld& world) {
  auto& camera =
      *world.Place("Icons pos=0,5000,0 +Camera halfHeight=1.7 background=#fbe8cc").Get<Engine::Camera>();
  auto& shown = *world.Place("Icon pos=0,5000,5 +SpriteRenderer").Get<Engine::SpriteRenderer>();
  show.Root().SetActive(false);
  Wait(0.05);
  std::vector<Bitmap> icons;
  for (const Engine::SceneObject* upgrade : show.Upgrades()) {
    shown.SetSprite(upgrade->GetBelow<QIV::UI::ModelIcon>(true)->Sprite());
    icons.push_back(Photograph(camera, iconSize, iconSize));
  }
  show.Root().SetActive(true);
  Engine::Destroy(&camera.Object());
  Engine::Destroy(&shown.Object());
  return Tiled(icons, 7);
}

void TellCosts(IslandShow& show) {
  std::vector<Engine::MeshRenderer*> renderers;
  show.Root().GetAllBelow(renderers);
  int all = 0;
  std::string each;
  for (const Engine::MeshRenderer* renderer : renderers) {
    if (!renderer->Mesh()) continue;
    all += renderer->Mesh()->Triangles();
    const std::string path = renderer->Mesh()->Path().substr(show.Data().SceneName().size() + 1);
    each += ' ' + path.substr(0, path.find('/')) + ' ' + std::to_string(renderer->Mesh()->Triangles());
  }
  std::printf("%s, built: %d triangles:%s\n", show.Data().SceneName().c_str(), all, each.c_str());
}

/// NAME as on a phone, and NAME-sides: built and neglected from four sides.
void DrawIslands(Engine::TestWorld&, const Order& order) {
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow show(data);
    std::vector<Bitmap> sides;
    for (const bool built : {true, false}) {
      show.SetBuilt(built ? static_cast<int>(show.Upgrades().size()) : 0);
      Wait(1);
      IslandShow::Orbit orbit = show.Resting();
      if (built) order.Save(data->SceneName(), Cropped(show, orbit, 1080, 1920, 1)), TellCosts(show);
      for (int side = 0; side < 4; ++side, orbit.turn += 90)
        sides.push_back(Cropped(show, orbit, sideWidth, sideHeight, 0.8f));
    }
    order.Save(data->SceneName() + "-sides", Tiled(sides, 4));
  }
}

/// NAME-upgrades: each before and after, from nearby. NAME-icons.
void DrawUpgrades(Engine::TestWorld& world, const Order& order) {
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow show(data);
    order.Save(data->SceneName() + "-icons", Icons(show, world));
    std::vector<Bitmap> pairs;
    for (int i = 0; i < static_cast<int>(show.Upgrades().size()); ++i)
      for (const int built : {i, i + 1}) {
        show.SetBuilt(built);
        Wait(0.05);
        pairs.push_back(Cropped(show, show.Before(*show.Upgrades()[static_cast<std::size_t>(i)]), closeSize,
                                closeSize, 0.45f));
      }
    order.Save(data->SceneName() + "-upgrades", Tiled(pairs, 6));
  }
}

/// NAME-plan: from above, with x to the right and the front below, 50 pixels to the unit and 0,0 in the
/// middle; beside it the same from the front. Both show where pets and threats go.
void DrawPlans(Engine::TestWorld& world, const Order& order) {
  constexpr int size = 1200;
  constexpr float distance = 200, halfHeight = 12;
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow show(data);
    show.SetBuilt(static_cast<int>(show.Upgrades().size()));
    MarkPlaces(show, world);
    show.Root().Find("Visuals/Far")->SetActive(false);
    Wait(0.1);
    const Bitmap front = Cropped(show, show.Resting(), size, size, 0.62f);
    show.Camera().SetFieldOfView(glm::degrees(2 * std::atan(halfHeight / distance)));
    show.LookFrom({.pitch = 89.9f, .distance = distance});
    order.Save(data->SceneName() + "-plan", Tiled({Photograph(show.Camera(), size, size), front}, 2));
  }
}

/// NAME-building: the second major while it is built.
void DrawBuilding(Engine::TestWorld&, const Order& order) {
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow show(data);
    show.SetBuilt(1);
    Wait(0.05);
    show.BuildNext();
    std::vector<Bitmap> strip;
    for (int i = 0; i < 12; ++i, Wait(0.19))
      strip.push_back(Cropped(show, show.Before(*show.Upgrades()[1]), closeSize, closeSize, 0.55f));
    order.Save(data->SceneName() + "-building", Tiled(strip, 6));
  }
}

/// All islands, built, filled dark.
void DrawOutlines(Engine::TestWorld&, const Order& order) {
  std::vector<Bitmap> outlines;
  for (const auto& data : IslandShow::All()) {
    IslandShow show(data);
    show.SetBuilt(static_cast<int>(show.Upgrades().size()));
    Wait(0.1);
    for (const char* hidden : {"Visuals/Sky", "Visuals/Far", "Visuals/Life"})
      show.Root().Find(hidden)->SetActive(false);
    std::vector<Engine::Drawable*> drawables;
    show.Root().GetAllBelow(drawables);
    for (Engine::Drawable* drawable : drawables) {
      auto* model = dynamic_cast<Engine::MeshRenderer*>(drawable);
      model ? model->SetColour({0, 0, 0, 1}) : drawable->SetEnabled(false);
    }
    show.Camera().SetClears(Engine::Camera::Clear::ColourAndDepth, Engine::Colour::Hex(0xfbe8cc));
    outlines.push_back(Cropped(show, show.Resting(), outlineSize, outlineSize, 0.85f));
  }
  order.Save("outlines", Tiled(outlines, 6));
}

const Sheets islandSheets[] = {{"islands", &DrawIslands},
                               {"upgrades", &DrawUpgrades},
                               {"plan", &DrawPlans},
                               {"building", &DrawBuilding},
                               {"outlines", &DrawOutlines}};

}  // namespace

}  // namespace WorldTool
