#include "pack/islands/templates.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <functional>
#include <stdexcept>

#include "engine/describe/tree.h"

namespace Pack::Islands {

using Model::TextLine;

/// What the game's code needs of a template in islands/, and of the state machine that animates it.
struct TemplateNeeds {
  std::string_view templateName;
  std::string_view usualMachine;  // the file of the state machine, unless the template names another one
  std::string_view behaviour;
  std::string_view triggers;
  std::string_view clip, event;  // the camera watches this animation, which must have this event
  bool cameraLeavesByItself;     // after the animation, not after a dialog
};

namespace {

constexpr std::string_view templateFolder = "islands/";

constexpr TemplateNeeds templateNeeds[] = {
    {"Upgrade", "UpgradeMachine", "+IslandUpgrade", "Upgrade", "Build", "", true},
    {"TintedUpgrade", "UpgradeMachine", "+IslandUpgrade", "Upgrade", "Build", "", false},
    {"SpawnPoint", "SpawnPointMachine", "+PetSpawnPoint", "spawn_pet", "Spawn", "SpawnPet", true},
    {"Chest", "ChestMachine", "+TreasureChest", "ReadyToBeOpened Open Opened", "Open", "OpenRewardPopup",
     false},
};

/// Returns the first line that `fits`, among this line and all lines below it, or null.
const TextLine* FindLine(const TextLine& line, const std::function<bool(const TextLine&)>& fits) {
  if (fits(line)) return &line;
  for (const TextLine& child : line.children)
    if (const TextLine* found = FindLine(child, fits)) return found;
  return nullptr;
}
/// Returns the first line that begins with this word, or contains it as a keyword.
const TextLine* FindWord(const TextLine& file, std::string_view word) {
  return FindLine(file, [&](const TextLine& line) { return line.head == word || line.Has(word); });
}
/// Returns the line with this head and name, such as "trigger Upgrade". Throws if there is none.
const TextLine& RequireLine(const TextLine& file, std::string_view head, std::string_view name) {
  const TextLine* found =
      FindLine(file, [&](const TextLine& line) { return line.head == head && line.FirstWord() == name; });
  if (!found) file.Fail("missing " + std::string(head) + ' ' + std::string(name));
  return *found;
}

/// Checks that the template's state machine has the states, triggers and animations that the code needs.
void CheckMachine(const TextLine& templateFile, const TextLine& machine, const TemplateNeeds& needs) {
  if (needs.behaviour == "+IslandUpgrade") RequireLine(machine, "state", "Idle");
  Engine::ForEachWord(needs.triggers, [&](std::string_view name) { RequireLine(machine, "trigger", name); });
  const TextLine& clip = RequireLine(machine, "clip", needs.clip);
  if (!needs.event.empty() && FindWord(templateFile, needs.behaviour) && !FindWord(clip, needs.event))
    clip.Fail("missing event " + std::string(needs.event));
}

/// Returns the file in islands/ to which this keyword of the template's first line refers. For example,
/// returns "Upgrade" for from=islands/Upgrade. Empty if there is none.
std::string ReferenceIn(const TextLine& file, std::string_view keyword) {
  const std::string path = file.children.empty() ? "" : file.children[0].Text(keyword);
  return path.starts_with(templateFolder) ? path.substr(templateFolder.size()) : "";
}
/// Returns the name of the template that this one copies, such as "Upgrade".
std::string BaseOf(const TextLine& file) { return ReferenceIn(file, "from"); }

}  // namespace

Templates::Templates(const Bundle& game) {
  for (const Source& source : game.sources)
    if (source.path.starts_with(templateFolder) && source.file.ends_with('/' + source.path + ".tree"))
      files[source.path.substr(templateFolder.size())] = Model::ReadLines(source);
}

const TextLine& Templates::FileOf(std::string_view name) const {
  const auto found = files.find(name);
  if (found == files.end())
    throw std::runtime_error("missing file game/islands/" + std::string(name) + ".tree");
  return found->second;
}

std::string Templates::BehaviourText(std::string_view name, const std::string& behaviour,
                                     const std::string& fields) const {
  return FindWord(FileOf(name), behaviour) ? ' ' + behaviour + ' ' + fields : "";
}

/// Whether this is the path of a template that begins with from=islands/BASE.
bool Templates::CopiesTemplate(std::string_view path, std::string_view base) const {
  if (!path.starts_with(templateFolder)) return false;
  const auto found = files.find(path.substr(templateFolder.size()));
  return found != files.end() && BaseOf(found->second) == base;
}

/// An upgrade can name its own template, which must copy the usual one.
std::string Templates::TemplateOf(const Upgrade& upgrade) const {
  const std::string usualName = upgrade.IsRecolourable() ? "TintedUpgrade" : "Upgrade";
  const std::string usualPath = std::string(templateFolder) + usualName;
  const std::string path = upgrade.line.Text("from", usualPath);
  if (path != usualPath && !CopiesTemplate(path, usualName))
    upgrade.line.Fail("from=" + path +
                      " must be a template in game/islands/ that begins with from=" + usualPath);
  return path;
}

std::string Templates::JobKey() const {
  std::string key;
  for (const char* name : {"Island", "Upgrade", "SpawnPoint", "Chest"})
    for (const char* behaviour : {"+IslandService", "+IslandUpgrade", "+CameraTarget"})
      key += BehaviourText(name, behaviour, /*fields=*/name);
  return key;
}

/// Returns the first line with this word in the template, or else in the template that it copies. Returns
/// null if neither has one.
const TextLine* Templates::FindOwnOrInherited(const TextLine& templateFile, std::string_view word) const {
  const std::string base = BaseOf(templateFile);
  const TextLine* own = FindWord(templateFile, word);
  const TextLine* inherited = base.empty() ? nullptr : FindWord(FileOf(base), word);
  return own ? own : inherited;
}

/// The camera watches an object while it plays an animation, such as an upgrade that is being built. Checks
/// that the camera leaves at the right time: after the animation, or when the player closes a dialog.
void Templates::CheckCamera(const TextLine& templateFile, const TextLine& clip,
                            const TemplateNeeds& needs) const {
  const bool isWatched = FindOwnOrInherited(templateFile, "+CameraTarget") != nullptr;
  if (!isWatched) return;
  const TextLine* setting = FindOwnOrInherited(templateFile, "autoLeaveAfterSeconds");
  const float leavesAfter = setting ? setting->Number("autoLeaveAfterSeconds", -1) : -1;
  const bool leavesByItself = leavesAfter > 0;  // with -1, it stays until the player closes a dialog
  if (needs.cameraLeavesByItself) {
    const bool leavesTooEarly = leavesAfter <= clip.Number("length", 0);
    if (!leavesByItself || leavesTooEarly)
      templateFile.Fail("autoLeaveAfterSeconds must be longer than the clip " + std::string(needs.clip));
  } else if (leavesByItself) {
    templateFile.Fail("autoLeaveAfterSeconds must be -1 here: the camera leaves when the dialog closes");
  }
}

/// Checks that the template's state machine has what the code needs, and that the camera watches the whole
/// animation.
void Templates::CheckTemplate(const TextLine& templateFile, const TemplateNeeds& needs) const {
  // A template can name its own state machine, in place of the usual one.
  const std::string ownMachine = ReferenceIn(templateFile, "machine");
  const TextLine& machineFile = FileOf(ownMachine.empty() ? needs.usualMachine : ownMachine);
  CheckMachine(templateFile, machineFile, needs);
  CheckCamera(templateFile, /*clip=*/RequireLine(machineFile, "clip", needs.clip), needs);
}

void Templates::Check() const {
  const auto hasOwnNeeds = [](const std::string& name) {
    return std::ranges::count(templateNeeds, name, &TemplateNeeds::templateName) > 0;
  };
  for (const TemplateNeeds& needs : templateNeeds) {
    CheckTemplate(FileOf(needs.templateName), needs);
    // Templates that copy this one need the same, unless `templateNeeds` lists them, too.
    for (const auto& [name, file] : files)
      if (BaseOf(file) == needs.templateName && !hasOwnNeeds(name)) CheckTemplate(file, needs);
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
