// Saves pictures of islands, pets and threats. Options: --picture FOLDER --only KettleCove --sheets islands
#include <cstdio>
#include <filesystem>

#include "engine/app/command_line.h"
#include "engine/app/content.h"
#include "engine/render/graphics.h"
#include "world/sheets.h"

// Returns 2 for a wrong command line, and 1 if drawing fails.
int main(int count, char** words) {
  WorldTool::Request request;
  std::string requestedKind, kindNames;
  // Gathered before the options are made, because the help of --sheets lists the names. Each name
  // brings its own leading space.
  for (const WorldTool::SheetKind& kind : WorldTool::SheetKind::All()) kindNames += ' ' + kind.name;
  const std::vector<Engine::Option> options{
      Engine::MakeOption("--picture", "FOLDER", "saves the pictures in this folder", request.folder),
      Engine::MakeOption("--only", "NAME", "draws only this island and its pets", request.onlyIsland),
      Engine::MakeOption("--sheets", "KIND", "draws only one kind of picture:" + kindNames, requestedKind)};
  if (!Engine::ReadCommandLine(options, count, words)) return 2;
  // No kind means all kinds, so an empty text is accepted here and skips nothing in the loop
  // below.
  const bool isKnownKind =
      requestedKind.empty() ||
      std::ranges::count(WorldTool::SheetKind::All(), requestedKind, &WorldTool::SheetKind::name) > 0;
  if (request.folder.empty() || !isKnownKind) {
    std::fprintf(stderr, "--picture FOLDER is required, and --sheets must be one of:%s\n", kindNames.c_str());
    return 2;
  }
  try {
    std::filesystem::create_directories(request.folder);
    for (const WorldTool::SheetKind& kind : WorldTool::SheetKind::All()) {
      if (!requestedKind.empty() && kind.name != requestedKind) continue;
      // The world and the graphics last for one kind of sheet, so the objects that one kind places
      // in its world are gone before the next is drawn.
      Engine::TestWorld world;
      const Engine::OffscreenGraphics graphics(108, 192);  // this size doesn't affect the sheets
      Engine::OpenContent();
      // Checked before anything is drawn, because the functions that draw islands just skip those
      // that the request doesn't include. A misspelt name would otherwise end without an error.
      if (std::ranges::none_of(Gallery::IslandShow::All(),
                               [&](auto& data) { return request.Includes(data->SceneName()); }))
        throw std::runtime_error("unknown island " + request.onlyIsland);
      kind.draw(world, request);
    }
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
