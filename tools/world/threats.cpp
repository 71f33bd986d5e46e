// Draws the pictures of threats for ./dev world.
#include "gallery/threat_show.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "world/sheets.h"

namespace WorldTool {

namespace {

using Engine::Bitmap, Gallery::IslandShow, Gallery::ThreatShow;
using QIV::DailyChallengesThemeConfig, QIV::DailyChallengeThemeId;

constexpr double secondsToArrive = 3.2;
constexpr int threatWidth = 480, threatHeight = 600, filmWidth = 200, filmHeight = 250, filmPictures = 8;

void Finish(IslandShow& island) {
  island.SetBuilt(static_cast<int>(island.Upgrades().size()));
  island.AddPets(island.Places().size());
}

/// The first island, unless the order names one.
Engine::Asset<QIV::Metagame::IslandData> ChosenIsland(const Order& order) {
  for (const auto& data : IslandShow::All())
    if (order.Wants(data->SceneName())) return data;
  throw std::runtime_error("unknown island " + order.only);
}

/// Draws threats-near.png and threats-far.png: each theme from nearby, and from the camera's usual place.
void DrawThreats(Engine::TestWorld&, const Order& order) {
  IslandShow island(ChosenIsland(order));
  Finish(island);
  std::vector<Bitmap> near, far;
  for (const DailyChallengeThemeId theme : ThreatShow::AllThemes()) {
    const ThreatShow threat(island, theme);
    Wait(secondsToArrive);
    near.push_back(Cropped(island, threat.Target(), threatWidth, threatHeight, 0.7f));
    far.push_back(Cropped(island, island.Resting(), 360, 450, 0.7f));
  }
  order.Save("threats-near", Tiled(near, 7));
  order.Save("threats-far", Tiled(far, 7));
}

/// Draws threats-figures.png: all models of each theme.
void DrawThreatFigures(Engine::TestWorld& world, const Order& order) {
  auto& camera =
      *world.Place("Camera pos=0,4.2,-12.5 turn=15,0,0 +Camera fieldOfView=12 samples=4 background=#62bb84")
           .Get<Engine::Camera>();
  std::vector<Bitmap> figures;
  for (const DailyChallengeThemeId theme : ThreatShow::AllThemes())
    for (const auto& original : DailyChallengesThemeConfig::GetConfigById(theme)->ThreatTemplates()) {
      Engine::SceneObject& figure = original.Instantiate();
      Wait(secondsToArrive);
      figures.push_back(Photograph(camera, 240, 260));
      Engine::Destroy(&figure);
    }
  order.Save("threats-figures", Tiled(figures, 6));
}

/// Draws threats-film.png, which has a row for each theme. It shows how the threat arrives and leaves.
void DrawThreatFilms(Engine::TestWorld&, const Order& order) {
  IslandShow island(ChosenIsland(order));
  Finish(island);
  std::vector<Bitmap> film;
  for (const DailyChallengeThemeId theme : ThreatShow::AllThemes()) {
    ThreatShow threat(island, theme);
    for (const bool leaving : {false, true}) {
      if (leaving) threat.Leave();
      Wait(leaving ? 1.2 : 0.6);  // until the threat begins to move
      for (int i = 0; i < filmPictures; ++i) {
        Wait(0.3);
        film.push_back(Cropped(island, threat.Target(), filmWidth, filmHeight, 0.7f));
      }
    }
  }
  order.Save("threats-film", Tiled(film, 2 * filmPictures));
}

/// Draws ISLAND-threats.png for each island: a UFO, a kraken and moles, from nearby and from the camera's
/// usual place.
void DrawThreatPlaces(Engine::TestWorld&, const Order& order) {
  using enum DailyChallengeThemeId;
  for (const auto& data : IslandShow::All()) {
    if (!order.Wants(data->SceneName())) continue;
    IslandShow island(data);
    Finish(island);
    std::vector<Bitmap> pictures;
    for (const DailyChallengeThemeId theme : {UFO, Kraken, MolesDogbeard}) {
      const ThreatShow threat(island, theme);
      Wait(secondsToArrive);
      for (const IslandShow::Orbit& orbit : {threat.Target(), island.Resting()})
        pictures.push_back(Cropped(island, orbit, 360, 450, 0.7f));
    }
    order.Save(data->SceneName() + "-threats", Tiled(pictures, 6));
  }
}

const Sheets threatSheets[] = {{"threats", &DrawThreats},
                               {"threat-figures", &DrawThreatFigures},
                               {"threat-film", &DrawThreatFilms},
                               {"threat-places", &DrawThreatPlaces}};

}  // namespace

}  // namespace WorldTool
