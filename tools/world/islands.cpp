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

/// Runs two frames, as new and changed objects are only visible from the next frame on.
void RunUntilChangesShow() { RunFor(0.05); }

/// Marks each of the threats' places with a ring.
void MarkThreats(IslandShow& show, Engine::TestWorld& world) {
  for (const auto& place : show.Root().Find("Visuals/Threats/Places")->Children()) {
    auto& mark =
        world.Place("Mark pos=0,0.1,0 turn=90,0,0 +SpriteRenderer sprite=effects/ring colour=#ff3020");
    mark.SetParent(place.get(), /*keepWorld=*/false);
    // The patch has room for several threats, and the other places for one.
    mark.GetTransform().SetLocalScale(place->Name() == "Patch" ? 3.4f : 1.5f);
  }
}

/// Returns a picture with the icons of all upgrades and the island's postcard.
Bitmap PhotographIcons(IslandShow& show, Engine::TestWorld& world) {
  auto& camera =
      *world.Place("Icons pos=0,5000,0 +Camera halfHeight=1.7 background=#fbe8cc").Get<Engine::Camera>();
  auto& iconRenderer = *world.Place("Icon pos=0,5000,5 +SpriteRenderer").Get<Engine::SpriteRenderer>();
  show.Root().SetActive(false);  // so that only the icons are in the pictures
  RunUntilChangesShow();
  std::vector<Bitmap> icons;
  for (const Engine::SceneObject* upgrade : show.Upgrades()) {
    iconRenderer.SetSprite(upgrade->FindInSubtree<QIV::UI::ModelIcon>(/*inactiveToo=*/true)->Sprite());
    icons.push_back(Photograph(camera, iconSize, iconSize));
  }
  const Engine::Asset<Engine::Sprite>& postcard = show.Data().Sprite();
  iconRenderer.SetSprite(postcard);
  iconRenderer.GetTransform().SetLocalScale(QIV::UI::ModelIcon::pixels / postcard->Size().x);  // icon size
  icons.push_back(Photograph(camera, iconSize, iconSize));
  show.Root().SetActive(true);
  Engine::Destroy(&camera.Object());
  Engine::Destroy(&iconRenderer.Object());
  return ArrangeInGrid(icons, /*columns=*/7);
}

/// Prints how many triangles the island has, and how many each of its meshes has.
void PrintTriangleCounts(IslandShow& show) {
  std::vector<Engine::MeshRenderer*> renderers;
  show.Root().FindAllInSubtree(renderers);
  int total = 0;
  std::string countOfEachModel;
  for (const Engine::MeshRenderer* renderer : renderers) {
    if (!renderer->Mesh()) continue;
    total += renderer->Mesh()->TriangleCount();
    // For example, "major1/new" of the mesh KettleCove/major1/new. Only "major1" is printed.
    const std::string path = renderer->Mesh()->Path().substr(show.Data().SceneName().size() + 1);
    countOfEachModel +=
        ' ' + path.substr(0, path.find('/')) + ' ' + std::to_string(renderer->Mesh()->TriangleCount());
  }
  std::printf("%s with all upgrades: %d triangles:%s\n", show.Data().SceneName().c_str(), total,
              countOfEachModel.c_str());
}

/// Returns a row of pictures of the island from four sides with all upgrades, and a row without any.
Bitmap PhotographSides(IslandShow& show) {
  const int upgradeCount = static_cast<int>(show.Upgrades().size());
  std::vector<Bitmap> sides;
  for (const int built : {upgradeCount, 0}) {
    show.SetBuilt(built);
    RunFor(1);
    IslandShow::Orbit orbit = show.RestingView();
    for (int side = 0; side < 4; ++side) {
      sides.push_back(PhotographIsland(show, orbit, sideWidth, sideHeight, /*visibleFraction=*/0.8f));
      orbit.turn += 90;
    }
  }
  return ArrangeInGrid(sides, /*columns=*/4);
}

/// Draws ISLAND-sides.png for each island, and ISLAND.png: the island with all upgrades and pets, as on a
/// phone.
void DrawIslands(Engine::TestWorld&, const Request& request) {
  for (const auto& data : IslandShow::All()) {
    if (!request.Includes(data->SceneName())) continue;
    IslandShow show(data);
    request.Save(data->SceneName() + "-sides", PhotographSides(show));
    ShowAllUpgrades(show);
    RunUntilChangesShow();
    PrintTriangleCounts(show);
    show.AddPets(show.Places().size());
    RunFor(1);
    request.Save(data->SceneName(),
                 PhotographIsland(show, show.RestingView(), 1080, 1920, /*visibleFraction=*/1));
  }
}

/// Draws ISLAND-upgrades.png for each island: the upgrades from nearby, before and after they are built.
/// ISLAND-icons.png shows the icons and the postcard.
void DrawUpgrades(Engine::TestWorld& world, const Request& request) {
  for (const auto& data : IslandShow::All()) {
    if (!request.Includes(data->SceneName())) continue;
    IslandShow show(data);
    request.Save(data->SceneName() + "-icons", PhotographIcons(show, world));
    std::vector<Bitmap> beforeAndAfter;
    for (int i = 0; i < static_cast<int>(show.Upgrades().size()); ++i)
      for (const int built : {i, i + 1}) {
        show.SetBuilt(built);
        RunUntilChangesShow();
        beforeAndAfter.push_back(
            PhotographIsland(show, show.FrontViewOf(*show.Upgrades()[static_cast<std::size_t>(i)]), closeSize,
                             closeSize, /*visibleFraction=*/0.36f));
      }
    request.Save(data->SceneName() + "-upgrades", ArrangeInGrid(beforeAndAfter, /*columns=*/6));
  }
}

/// Draws ISLAND-plan.png for each island. On the left is the island from above, at 50 pixels per unit: x
/// points right, the front is at the bottom, and 0,0 is in the middle. On the right is the island from the
/// front. Both show where pets and threats go.
void DrawPlans(Engine::TestWorld& world, const Request& request) {
  constexpr int size = 1200;
  constexpr float distance = 200, halfHeight = 12;
  for (const auto& data : IslandShow::All()) {
    if (!request.Includes(data->SceneName())) continue;
    IslandShow show(data);
    ShowAllUpgrades(show);
    MarkThreats(show, world);
    show.AddPets(show.Places().size());
    show.Root().Find("Visuals/Far")->SetActive(false);
    RunFor(0.1);  // these changes are only visible after a frame
    const Bitmap front = PhotographIsland(show, show.RestingView(), size, size, /*visibleFraction=*/0.62f);
    // Look from far away through a narrow angle, so that tall things hide little of the ground.
    show.Camera().SetFieldOfView(glm::degrees(2 * std::atan(halfHeight / distance)));
    show.LookFrom({.pitch = 89.9f, .distance = distance});
    request.Save(data->SceneName() + "-plan",
                 ArrangeInGrid({Photograph(show.Camera(), size, size), front}, /*columns=*/2));
  }
}

/// Draws ISLAND-building.png for each island: an upgrade while it is built, a pet while it arrives, and the
/// chest while it opens.
void DrawBuilding(Engine::TestWorld&, const Request& request) {
  for (const auto& data : IslandShow::All()) {
    if (!request.Includes(data->SceneName())) continue;
    IslandShow show(data);
    show.SetBuilt(1);
    RunUntilChangesShow();
    std::vector<Bitmap> sheet;
    const auto addPictures = [&](const IslandShow::Orbit& orbit, float visibleFraction, int pictures) {
      constexpr double secondsToShow = 2.2;
      for (int i = 0; i < pictures; ++i) {
        sheet.push_back(PhotographIsland(show, orbit, closeSize, closeSize, visibleFraction));
        RunFor(secondsToShow / pictures);
      }
    };
    show.BuildNext();  // one upgrade is built already, so this builds Upgrades()[1]
    addPictures(show.FrontViewOf(*show.Upgrades()[1]), /*visibleFraction=*/0.45f, /*pictures=*/12);
    show.AddPets(1);
    for (const auto& [path, trigger] :
         {std::pair{"Visuals/Places/Place1", "spawn_pet"}, {"Visuals/Chest", "Open"}}) {
      const Engine::SceneObject& object = *show.Root().Find(path);
      object.Get<Engine::Animator>()->SetTrigger(trigger);
      addPictures({.around = object.GetTransform().Position() + Engine::Vec3(0, 0.6f, 0),
                   .pitch = 40,
                   .distance = 20},
                  /*visibleFraction=*/0.22f, /*pictures=*/6);
    }
    request.Save(data->SceneName() + "-building", ArrangeInGrid(sheet, /*columns=*/6));
  }
}

/// Draws outlines.png: the black silhouettes of all islands, with all their upgrades.
void DrawOutlines(Engine::TestWorld&, const Request& request) {
  std::vector<Bitmap> outlines;
  for (const auto& data : IslandShow::All()) {
    IslandShow show(data);
    ShowAllUpgrades(show);
    RunFor(0.1);  // the upgrades are only visible after a frame
    for (const char* background : {"Visuals/Sky", "Visuals/Far", "Visuals/Life"})
      show.Root().Find(background)->SetActive(false);
    std::vector<Engine::Drawable*> drawables;
    show.Root().FindAllInSubtree(drawables);
    for (Engine::Drawable* drawable : drawables) {
      if (auto* model = dynamic_cast<Engine::MeshRenderer*>(drawable))
        model->SetColour({0, 0, 0, 1});
      else
        drawable->SetEnabled(false);
    }
    show.Camera().SetClears(Engine::Camera::Clear::ColourAndDepth, Engine::Colour::Hex(0xfbe8cc));
    outlines.push_back(
        PhotographIsland(show, show.RestingView(), outlineSize, outlineSize, /*visibleFraction=*/0.85f));
  }
  request.Save("outlines", ArrangeInGrid(outlines, /*columns=*/6));
}

const SheetKind islandSheets[] = {{"islands", &DrawIslands},
                                  {"upgrades", &DrawUpgrades},
                                  {"plan", &DrawPlans},
                                  {"building", &DrawBuilding},
                                  {"outlines", &DrawOutlines}};

}  // namespace

}  // namespace WorldTool
