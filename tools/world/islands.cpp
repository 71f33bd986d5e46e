// Draws the pictures of islands for ./dev world.
#include <cstdio>

#include "engine/animate/animator.h"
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

/// Marks each of the threats' places with a ring.
void MarkThreats(IslandShow& show, Engine::TestWorld& world) {
  for (const auto& place : show.Root().Find("Visuals/Threats/Places")->Children()) {
    auto& mark =
        world.Place("Mark pos=0,0.1,0 turn=90,0,0 +SpriteRenderer sprite=effects/ring colour=#ff3020");
    mark.SetParent(place.get(), false);
    mark.GetTransform().SetLocalScale(place->Name() == "Patch" ? 3.4f : 1.5f);
  }
}

/// Returns a picture with the icons of all upgrades and the island's postcard.
Bitmap Icons(IslandShow& show, Engine::TestWorld& world) {
  auto& camera =
      *world.Place("Icons pos=0,5000,0 +Camera halfHeight=1.7 background=#fbe8cc").Get<Engine::Camera>();
  auto& shown = *world.Place("Icon pos=0,5000,5 +SpriteRenderer").Get<Engine::SpriteRenderer>();
  show.Root().SetActive(false);
  Wait(0.05);
  std::vector<Bitmap> icons;
  for (const Engine::SceneObject* upgrade : show.Upgrades()) {
    shown.SetSprite(upgrade->FindInSubtree<QIV::UI::ModelIcon>(true)->Sprite());
    icons.push_back(Photograph(camera, iconSize, iconSize));
  }
  shown.SetSprite(show.Data().Sprite());
  shown.GetTransform().SetLocalScale(QIV::UI::ModelIcon::pixels / shown.Sprite()->Size().x);
  icons.push_back(Photograph(camera, iconSize, iconSize));
  show.Root().SetActive(true);
  Engine::Destroy(&camera.Object());
  Engine::Destroy(&shown.Object());
  return Tiled(icons, 7);
}

void TellCosts(IslandShow& show) {
  std::vector<Engine::MeshRenderer*> renderers;
  show.Root().FindAllInSubtree(renderers);
  int all = 0;
  std::string each;
  for (const Engine::MeshRenderer* renderer : renderers) {
    if (!renderer->Mesh()) continue;
    all += renderer->Mesh()->TriangleCount();
    const std::string path = renderer->Mesh()->Path().substr(show.Data().SceneName().size() + 1);
    each += ' ' + path.substr(0, path.find('/')) + ' ' + std::to_string(renderer->Mesh()->TriangleCount());
  }
  std::printf("%s with all upgrades: %d triangles:%s\n", show.Data().SceneName().c_str(), all, each.c_str());
}

/// Draws ISLAND.png for each island: the island with pets, as on a phone. ISLAND-sides.png shows it from four
/// sides, first with all upgrades and then without any.
void DrawIslands(Engine::TestWorld&, const Order& order) {
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow show(data);
    std::vector<Bitmap> sides;
    for (const bool built : {true, false}) {
      show.SetBuilt(built ? static_cast<int>(show.Upgrades().size()) : 0);
      Wait(1);
      IslandShow::Orbit orbit = show.Resting();
      for (int side = 0; side < 4; ++side, orbit.turn += 90)
        sides.push_back(Cropped(show, orbit, sideWidth, sideHeight, 0.8f));
    }
    order.Save(data->SceneName() + "-sides", Tiled(sides, 4));
    show.SetBuilt(static_cast<int>(show.Upgrades().size()));
    Wait(0.05);
    TellCosts(show);
    show.AddPets(show.Places().size());
    Wait(1);
    order.Save(data->SceneName(), Cropped(show, show.Resting(), 1080, 1920, 1));
  }
}

/// Draws ISLAND-upgrades.png for each island: the upgrades from nearby, before and after they are built.
/// ISLAND-icons.png shows the icons and the postcard.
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
        pairs.push_back(Cropped(show, show.FrontViewOf(*show.Upgrades()[static_cast<std::size_t>(i)]),
                                closeSize, closeSize, 0.36f));
      }
    order.Save(data->SceneName() + "-upgrades", Tiled(pairs, 6));
  }
}

/// Draws ISLAND-plan.png for each island. On the left is the island from above, at 50 pixels per unit: x
/// points right, the front is at the bottom, and 0,0 is in the middle. On the right is the island from the
/// front. Both show where pets and threats go.
void DrawPlans(Engine::TestWorld& world, const Order& order) {
  constexpr int size = 1200;
  constexpr float distance = 200, halfHeight = 12;
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow show(data);
    show.SetBuilt(static_cast<int>(show.Upgrades().size()));
    MarkThreats(show, world);
    show.AddPets(show.Places().size());
    show.Root().Find("Visuals/Far")->SetActive(false);
    Wait(0.1);
    const Bitmap front = Cropped(show, show.Resting(), size, size, 0.62f);
    show.Camera().SetFieldOfView(glm::degrees(2 * std::atan(halfHeight / distance)));
    show.LookFrom({.pitch = 89.9f, .distance = distance});
    order.Save(data->SceneName() + "-plan", Tiled({Photograph(show.Camera(), size, size), front}, 2));
  }
}

/// Draws ISLAND-building.png for each island: an upgrade while it is built, a pet while it arrives, and the
/// chest while it opens.
void DrawBuilding(Engine::TestWorld&, const Order& order) {
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow show(data);
    show.SetBuilt(1);
    Wait(0.05);
    std::vector<Bitmap> strip;
    const auto film = [&](const IslandShow::Orbit& orbit, float part, int pictures) {
      for (int i = 0; i < pictures; ++i, Wait(2.2 / pictures))
        strip.push_back(Cropped(show, orbit, closeSize, closeSize, part));
    };
    show.BuildNext();
    film(show.FrontViewOf(*show.Upgrades()[1]), 0.45f, 12);
    show.AddPets(1);
    for (const auto& [path, trigger] :
         {std::pair{"Visuals/Places/Place1", "spawn_pet"}, {"Visuals/Chest", "Open"}}) {
      const Engine::SceneObject& object = *show.Root().Find(path);
      object.Get<Engine::Animator>()->SetTrigger(trigger);
      film({.around = object.GetTransform().Position() + Engine::Vec3(0, 0.6f, 0),
            .pitch = 40,
            .distance = 20},
           0.22f, 6);
    }
    order.Save(data->SceneName() + "-building", Tiled(strip, 6));
  }
}

/// Draws outlines.png: the black silhouettes of all islands, with all their upgrades.
void DrawOutlines(Engine::TestWorld&, const Order& order) {
  std::vector<Bitmap> outlines;
  for (const auto& data : IslandShow::All()) {
    IslandShow show(data);
    show.SetBuilt(static_cast<int>(show.Upgrades().size()));
    Wait(0.1);
    for (const char* hidden : {"Visuals/Sky", "Visuals/Far", "Visuals/Life"})
      show.Root().Find(hidden)->SetActive(false);
    std::vector<Engine::Drawable*> drawables;
    show.Root().FindAllInSubtree(drawables);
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
