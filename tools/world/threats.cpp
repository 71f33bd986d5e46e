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

void ShowUpgradesAndPets(IslandShow& island) {
  ShowAllUpgrades(island);
  island.AddPets(island.Places().size());
}

/// Returns the island that the command line names, or else the first one.
Engine::Asset<QIV::Metagame::IslandData> FirstRequestedIsland(const Request& request) {
  for (const auto& data : IslandShow::All())
    if (request.Includes(data->SceneName())) return data;
  throw std::runtime_error("unknown island " + request.onlyIsland);
}

/// Draws threats-near.png and threats-far.png: each theme from nearby, and from the camera's usual place.
void DrawThreats(Engine::TestWorld&, const Request& request) {
  IslandShow island(FirstRequestedIsland(request));
  ShowUpgradesAndPets(island);
  std::vector<Bitmap> closeViews, distantViews;
  for (const DailyChallengeThemeId theme : ThreatShow::AllThemes()) {
    const ThreatShow threat(island, theme);
    RunFor(secondsToArrive);
    closeViews.push_back(
        PhotographIsland(island, threat.Target(), threatWidth, threatHeight, /*visibleFraction=*/0.7f));
    distantViews.push_back(
        PhotographIsland(island, island.RestingView(), 360, 450, /*visibleFraction=*/0.7f));
  }
  request.Save("threats-near", ArrangeInGrid(closeViews, /*columns=*/7));
  request.Save("threats-far", ArrangeInGrid(distantViews, /*columns=*/7));
}

/// Draws threats-figures.png: all models of each theme.
void DrawThreatFigures(Engine::TestWorld& world, const Request& request) {
  auto& camera =
      *world.Place("Camera pos=0,4.2,-12.5 turn=15,0,0 +Camera fieldOfView=12 samples=4 background=#62bb84")
           .Get<Engine::Camera>();
  std::vector<Bitmap> figures;
  for (const DailyChallengeThemeId theme : ThreatShow::AllThemes())
    for (const auto& original : DailyChallengesThemeConfig::GetConfigById(theme)->ThreatTemplates()) {
      Engine::SceneObject& figure = original.Instantiate();
      RunFor(secondsToArrive);
      figures.push_back(Photograph(camera, 240, 260));
      Engine::Destroy(&figure);
    }
  request.Save("threats-figures", ArrangeInGrid(figures, /*columns=*/6));
}

/// Draws threats-film.png, which has a row for each theme. It shows how the threat arrives and leaves.
void DrawThreatFilms(Engine::TestWorld&, const Request& request) {
  IslandShow island(FirstRequestedIsland(request));
  ShowUpgradesAndPets(island);
  std::vector<Bitmap> film;
  for (const DailyChallengeThemeId theme : ThreatShow::AllThemes()) {
    ThreatShow threat(island, theme);
    for (const bool leaving : {false, true}) {
      if (leaving) threat.Leave();
      RunFor(leaving ? 1.2 : 0.6);  // until the threat begins to move
      for (int i = 0; i < filmPictures; ++i) {
        RunFor(0.3);
        film.push_back(
            PhotographIsland(island, threat.Target(), filmWidth, filmHeight, /*visibleFraction=*/0.7f));
      }
    }
  }
  request.Save("threats-film", ArrangeInGrid(film, /*columns=*/2 * filmPictures));
}

/// Draws ISLAND-threats.png for each island: a UFO, a kraken and moles, from nearby and from the camera's
/// usual place.
void DrawThreatPlaces(Engine::TestWorld&, const Request& request) {
  using enum DailyChallengeThemeId;
  for (const auto& data : IslandShow::All()) {
    if (!request.Includes(data->SceneName())) continue;
    IslandShow island(data);
    ShowUpgradesAndPets(island);
    std::vector<Bitmap> pictures;
    for (const DailyChallengeThemeId theme : {UFO, Kraken, MolesDogbeard}) {
      const ThreatShow threat(island, theme);
      RunFor(secondsToArrive);
      for (const IslandShow::Orbit& orbit : {threat.Target(), island.RestingView()})
        pictures.push_back(PhotographIsland(island, orbit, 360, 450, /*visibleFraction=*/0.7f));
    }
    request.Save(data->SceneName() + "-threats", ArrangeInGrid(pictures, /*columns=*/6));
  }
}

const SheetKind threatSheets[] = {{"threats", &DrawThreats},
                                  {"threat-figures", &DrawThreatFigures},
                                  {"threat-film", &DrawThreatFilms},
                                  {"threat-places", &DrawThreatPlaces}};

}  // namespace

}  // namespace WorldTool
