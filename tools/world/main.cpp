// Saves pictures of islands, pets and threats. Options: --picture FOLDER --only KettleCove --sheets islands
#include <cstdio>
#include <filesystem>

#include "engine/app/command_line.h"
#include "engine/app/content.h"
#include "engine/render/graphics.h"
#include "world/sheets.h"

int main(int count, char** words) {
  WorldTool::Order order;
  std::string kind, kinds;
  for (const WorldTool::Sheets& sheets : WorldTool::Sheets::All()) kinds += ' ' + sheets.name;
  const std::vector<Engine::Option> options{
      Engine::MakeOption("--picture", "FOLDER", "saves the pictures in this folder", order.folder),
      Engine::MakeOption("--only", "NAME", "draws only this island and its pets", order.only),
      Engine::MakeOption("--sheets", "KIND", "draws only one kind of picture:" + kinds, kind)};
  if (!Engine::ReadCommandLine(options, count, words)) return 2;
  if (order.folder.empty() || (kinds + ' ').find(kind.empty() ? "" : ' ' + kind + ' ') == std::string::npos) {
    std::fprintf(stderr, "--picture FOLDER is required, and --sheets must be one of:%s\n", kinds.c_str());
    return 2;
  }
  try {
    std::filesystem::create_directories(order.folder);
    for (const WorldTool::Sheets& sheets : WorldTool::Sheets::All()) {
      if (!kind.empty() && sheets.name != kind) continue;
      Engine::TestWorld world;
      const Engine::OffscreenGraphics graphics(108, 192);  // this size doesn't affect the sheets
      Engine::OpenContent();
      if (std::ranges::none_of(Gallery::IslandShow::All(),
                               [&](auto& data) { return order.Wants(data->SceneName()); }))
        throw std::runtime_error("unknown island " + order.only);
      sheets.draw(world, order);
    }
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
