#include "pack/islands/templates.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <functional>
#include <stdexcept>

#include "engine/describe/tree.h"

namespace Pack::Islands {

namespace {

using Model::Line;

constexpr std::string_view templateFolder = "islands/";

/// What a behaviour needs from its template's state machine.
struct MachineNeeds {
  std::string_view object, machine, behaviour;
  std::string_view triggers;
  std::string_view clip, event;  // the camera watches this animation, which must have this event
  bool leavesByItself;           // the camera leaves after the animation, not after a dialog
};
constexpr MachineNeeds machineNeeds[] = {
    {"Upgrade", "UpgradeMachine", "+IslandUpgrade", "Upgrade", "Build", "", true},
    {"TintedUpgrade", "UpgradeMachine", "+IslandUpgrade", "Upgrade", "Build", "", false},
    {"SpawnPoint", "SpawnPointMachine", "+PetSpawnPoint", "spawn_pet", "Spawn", "SpawnPet", true},
    {"Chest", "ChestMachine", "+TreasureChest", "ReadyToBeOpened Open Opened", "Open", "OpenRewardPopup",
     false},
};

const Line* Search(const Line& line, const std::function<bool(const Line&)>& fits) {
  if (fits(line)) return &line;
  for (const Line& below : line.lines)
    if (const Line* found = Search(below, fits)) return found;
  return nullptr;
}
const Line* SearchWord(const Line& file, std::string_view word) {
  return Search(file, [&](const Line& line) { return line.head == word || line.Has(word); });
}
const Line& NeedNamed(const Line& file, std::string_view head, std::string_view name) {
  const Line* found =
      Search(file, [&](const Line& line) { return line.head == head && line.Word() == name; });
  if (!found) file.Fail("missing " + std::string(head) + ' ' + std::string(name));
  return *found;
}

}  // namespace

Templates::Templates(const Bundle& game) {
  for (const Source& source : game.sources)
    if (source.path.starts_with(templateFolder) && source.file.ends_with('/' + source.path + ".tree"))
      files[source.path.substr(templateFolder.size())] = Model::ReadLines(source);
}

const Line& Templates::File(std::string_view name) const {
  const auto found = files.find(name);
  if (found == files.end())
    throw std::runtime_error("missing file game/islands/" + std::string(name) + ".tree");
  return found->second;
}

std::string Templates::Fill(std::string_view name, const std::string& behaviour,
                            const std::string& fields) const {
  return SearchWord(File(name), behaviour) ? ' ' + behaviour + ' ' + fields : "";
}

std::string Templates::Original(const Line& file) {
  const std::string from = file.lines.empty() ? "" : file.lines[0].Text("from");
  return from.starts_with(templateFolder) ? from.substr(templateFolder.size()) : "";
}

std::string Templates::OfUpgrade(const Upgrade& upgrade) const {
  const std::string usual = upgrade.paint < 0 ? "Upgrade" : "TintedUpgrade", folder(templateFolder);
  const std::string path = upgrade.line.Text("from", folder + usual);
  const auto own = files.find(path.starts_with(folder) ? path.substr(folder.size()) : "");
  if (path != folder + usual && (own == files.end() || Original(own->second) != usual))
    upgrade.line.Fail("from=" + path +
                      " must be a template in game/islands/ that begins with from=" + folder + usual);
  return path;
}

std::string Templates::Key() const {
  std::string key;
  for (const char* name : {"Island", "Upgrade", "SpawnPoint", "Chest"})
    for (const char* behaviour : {"+IslandService", "+IslandUpgrade", "+CameraTarget"})
      key += Fill(name, behaviour, name);
  return key;
}

void Templates::Check() const {
  const auto check = [this](const MachineNeeds& needs, const Line& object) {
    const std::string own = object.lines.empty() ? "" : object.lines[0].Text("machine");
    const Line& machine = File(own.starts_with(templateFolder) ? own.substr(templateFolder.size())
                                                               : std::string(needs.machine));
    if (needs.behaviour == "+IslandUpgrade") NeedNamed(machine, "state", "Idle");
    Engine::ForEachWord(needs.triggers, [&](std::string_view name) { NeedNamed(machine, "trigger", name); });
    const Line& clip = NeedNamed(machine, "clip", needs.clip);
    if (!needs.event.empty() && SearchWord(object, needs.behaviour) && !SearchWord(clip, needs.event))
      clip.Fail("missing event " + std::string(needs.event));

    const std::string from = Original(object);
    const Line& original = from.empty() ? object : File(from);
    if (!SearchWord(object, "+CameraTarget") && !SearchWord(original, "+CameraTarget")) return;
    const Line* leave = SearchWord(object, "autoLeaveAfterSeconds");
    if (!leave) leave = SearchWord(original, "autoLeaveAfterSeconds");
    const float seconds = leave ? leave->Number("autoLeaveAfterSeconds", -1) : -1;
    if (needs.leavesByItself && seconds <= clip.Number("length", 0))
      object.Fail("autoLeaveAfterSeconds must be longer than the clip " + std::string(needs.clip));
    if (!needs.leavesByItself && seconds > 0)
      object.Fail("autoLeaveAfterSeconds must be -1 here: the camera leaves when the dialog closes");
  };
  for (const MachineNeeds& needs : machineNeeds) {
    check(needs, File(needs.object));
    for (const auto& [name, file] : files)
      if (Original(file) == needs.object &&
          std::ranges::count(machineNeeds, name, &MachineNeeds::object) == 0)
        check(needs, file);
  }
}

std::string Figure(float number) {
  char text[64];
  const float rounded = std::round(number * 1000) / 1000 + 0.f;  // + 0 turns -0 into 0
  return {text, std::to_chars(text, std::end(text), rounded, std::chars_format::fixed).ptr};
}

std::string Figures(Model::Vec3 v) { return Figure(v.x) + ',' + Figure(v.y) + ',' + Figure(v.z); }

std::string Hex(Model::Vec3 colour) {
  const glm::ivec3 bytes(glm::clamp(colour, 0.f, 1.f) * 255.f + 0.5f);
  char text[8];
  std::snprintf(text, sizeof text, "#%02x%02x%02x", bytes.r & 255, bytes.g & 255, bytes.b & 255);
  return text;
}

}  // namespace Pack::Islands
