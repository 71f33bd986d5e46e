#include "pack/islands/templates.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <functional>
#include <stdexcept>

#include "engine/describe/tree.h"

namespace Pack::Islands {

using Model::Line;

/// What the code needs of a template in islands/ and its state machine.
struct MachineNeeds {
  std::string_view templateName, machine, behaviour;
  std::string_view triggers;
  std::string_view clip, event;  // the camera watches this animation, which must have this event
  bool cameraLeavesByItself;     // after the animation, not after a dialog
};

namespace {

constexpr std::string_view templateFolder = "islands/";

constexpr MachineNeeds machineNeeds[] = {
    {"Upgrade", "UpgradeMachine", "+IslandUpgrade", "Upgrade", "Build", "", true},
    {"TintedUpgrade", "UpgradeMachine", "+IslandUpgrade", "Upgrade", "Build", "", false},
    {"SpawnPoint", "SpawnPointMachine", "+PetSpawnPoint", "spawn_pet", "Spawn", "SpawnPet", true},
    {"Chest", "ChestMachine", "+TreasureChest", "ReadyToBeOpened Open Opened", "Open", "OpenRewardPopup",
     false},
};

/// Returns the first line that `fits`, among this line and all lines below it, or null.
const Line* FindLine(const Line& line, const std::function<bool(const Line&)>& fits) {
  if (fits(line)) return &line;
  for (const Line& child : line.children)
    if (const Line* found = FindLine(child, fits)) return found;
  return nullptr;
}
/// Returns the first line that begins with this word, or contains it as a keyword.
const Line* FindWord(const Line& file, std::string_view word) {
  return FindLine(file, [&](const Line& line) { return line.head == word || line.Has(word); });
}
/// Returns the line with this head and name, such as "trigger Upgrade". Throws if there is none.
const Line& RequireLine(const Line& file, std::string_view head, std::string_view name) {
  const Line* found =
      FindLine(file, [&](const Line& line) { return line.head == head && line.FirstWord() == name; });
  if (!found) file.Fail("missing " + std::string(head) + ' ' + std::string(name));
  return *found;
}

/// Checks that the object's state machine has the states, triggers and animations that the code needs.
void CheckMachine(const Line& object, const Line& machine, const MachineNeeds& needs) {
  if (needs.behaviour == "+IslandUpgrade") RequireLine(machine, "state", "Idle");
  Engine::ForEachWord(needs.triggers, [&](std::string_view name) { RequireLine(machine, "trigger", name); });
  const Line& clip = RequireLine(machine, "clip", needs.clip);
  if (!needs.event.empty() && FindWord(object, needs.behaviour) && !FindWord(clip, needs.event))
    clip.Fail("missing event " + std::string(needs.event));
}

/// Checks that the camera watches the object's whole animation (needs.clip). The camera leaves after
/// autoLeaveAfterSeconds, or if this is -1, when the player closes a dialog. `base` is the template that the
/// object copies, and from which it inherits settings.
void CheckCamera(const Line& object, const Line& base, const Line& machine, const MachineNeeds& needs) {
  if (!FindWord(object, "+CameraTarget") && !FindWord(base, "+CameraTarget")) return;
  const Line* setting = FindWord(object, "autoLeaveAfterSeconds");
  if (!setting) setting = FindWord(base, "autoLeaveAfterSeconds");
  const float seconds = setting ? setting->Number("autoLeaveAfterSeconds", -1) : -1;
  const Line& clip = RequireLine(machine, "clip", needs.clip);
  if (needs.cameraLeavesByItself && seconds <= clip.Number("length", 0))
    object.Fail("autoLeaveAfterSeconds must be longer than the clip " + std::string(needs.clip));
  if (!needs.cameraLeavesByItself && seconds > 0)
    object.Fail("autoLeaveAfterSeconds must be -1 here: the camera leaves when the dialog closes");
}

/// Returns the file in islands/ to which this keyword of the template's first line refers. For example,
/// returns "Upgrade" for from=islands/Upgrade. Empty if there is none.
std::string ReferenceIn(const Line& file, std::string_view keyword) {
  const std::string path = file.children.empty() ? "" : file.children[0].Text(keyword);
  return path.starts_with(templateFolder) ? path.substr(templateFolder.size()) : "";
}
/// Returns the name of the template that this one copies, such as "Upgrade".
std::string BaseOf(const Line& file) { return ReferenceIn(file, "from"); }

}  // namespace

Templates::Templates(const Bundle& game) {
  for (const Source& source : game.sources)
    if (source.path.starts_with(templateFolder) && source.file.ends_with('/' + source.path + ".tree"))
      files[source.path.substr(templateFolder.size())] = Model::ReadLines(source);
}

const Line& Templates::FileOf(std::string_view name) const {
  const auto found = files.find(name);
  if (found == files.end())
    throw std::runtime_error("missing file game/islands/" + std::string(name) + ".tree");
  return found->second;
}

std::string Templates::BehaviourText(std::string_view name, const std::string& behaviour,
                                     const std::string& fields) const {
  return FindWord(FileOf(name), behaviour) ? ' ' + behaviour + ' ' + fields : "";
}

/// An upgrade can name its own template, which must copy the usual one.
std::string Templates::TemplateOf(const Upgrade& upgrade) const {
  const std::string usual = upgrade.IsRecolourable() ? "TintedUpgrade" : "Upgrade", folder(templateFolder);
  const std::string path = upgrade.line.Text("from", folder + usual);
  if (path == folder + usual) return path;
  // `files` has the templates in islands/, by their names without this folder.
  const auto own = files.find(path.starts_with(folder) ? path.substr(folder.size()) : "");
  const bool copiesUsual = own != files.end() && BaseOf(own->second) == usual;
  if (!copiesUsual)
    upgrade.line.Fail("from=" + path +
                      " must be a template in game/islands/ that begins with from=" + folder + usual);
  return path;
}

std::string Templates::JobKey() const {
  std::string key;
  for (const char* name : {"Island", "Upgrade", "SpawnPoint", "Chest"})
    for (const char* behaviour : {"+IslandService", "+IslandUpgrade", "+CameraTarget"})
      key += BehaviourText(name, behaviour, /*fields=*/name);
  return key;
}

/// Checks that the template and its state machine have what the code needs.
void Templates::CheckTemplate(const Line& templateFile, const MachineNeeds& needs) const {
  // A template can name its own state machine, in place of the usual one.
  const std::string ownMachine = ReferenceIn(templateFile, "machine");
  const Line& machineFile = FileOf(ownMachine.empty() ? needs.machine : ownMachine);
  CheckMachine(templateFile, machineFile, needs);
  // It can also copy another template, and then inherits the settings of its camera.
  const std::string base = BaseOf(templateFile);
  const Line& baseFile = base.empty() ? templateFile : FileOf(base);
  CheckCamera(templateFile, baseFile, machineFile, needs);
}

void Templates::Check() const {
  const auto isInTable = [](const std::string& name) {
    return std::ranges::count(machineNeeds, name, &MachineNeeds::templateName) > 0;
  };
  for (const MachineNeeds& needs : machineNeeds) {
    CheckTemplate(FileOf(needs.templateName), needs);
    // Templates that copy this one need the same, unless they are in the table themselves.
    for (const auto& [name, file] : files)
      if (BaseOf(file) == needs.templateName && !isInTable(name)) CheckTemplate(file, needs);
  }
}

std::string ToText(float number) {
  char text[64];
  const float rounded = std::round(number * 1000) / 1000 + 0.f;  // + 0 turns -0 into 0
  return {text, std::to_chars(text, std::end(text), rounded, std::chars_format::fixed).ptr};
}

std::string ToText(Model::Vec3 v) { return ToText(v.x) + ',' + ToText(v.y) + ',' + ToText(v.z); }

std::string ToHex(Model::Vec3 colour) {
  const glm::ivec3 bytes(glm::clamp(colour, 0.f, 1.f) * 255.f + 0.5f);
  char text[8];
  std::snprintf(text, sizeof text, "#%02x%02x%02x", bytes.r & 255, bytes.g & 255, bytes.b & 255);
  return text;
}

}  // namespace Pack::Islands
