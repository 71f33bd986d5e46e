#include "engine/input/input_script.h"

#include <cstdio>
#include <optional>
#include <stdexcept>

#include "engine/base/state.h"
#include "engine/describe/values.h"
#include "engine/render/screen.h"

namespace Engine {

namespace {

using Kind = InputEvent::Kind;
using CommandKind = InputScript::Command::Kind;
constexpr Vec2 scriptScreen{1080, 1920};  // positions in scripts are pixels of a screen of this size

/// A word for input events, such as "tap" in "60 tap 540,200 finger=1".
struct EventWord {
  std::string_view name;
  Kind kind;
  std::string_view numberKey;            // sets InputEvent::which, as in "finger=1"
  std::optional<Kind> releaseKind = {};  // if the word also stands for the release, as "tap" does
};
constexpr EventWord eventWords[] = {{"down", Kind::TouchDown, "finger"},
                                    {"move", Kind::TouchMove, "finger"},
                                    {"up", Kind::TouchUp, "finger"},
                                    {"cancel", Kind::TouchCancel, "finger"},
                                    {"press", Kind::KeyDown, ""},
                                    {"release", Kind::KeyUp, ""},
                                    {"mousedown", Kind::MouseDown, "button"},
                                    {"mousemove", Kind::MouseMove, "button"},
                                    {"mouseup", Kind::MouseUp, "button"},
                                    {"wheel", Kind::Wheel, ""},
                                    {"tap", Kind::TouchDown, "finger", Kind::TouchUp},
                                    {"key", Kind::KeyDown, "", Kind::KeyUp}};

bool IsKey(Kind kind) { return kind == Kind::KeyDown || kind == Kind::KeyUp; }
/// Whether InputEvent::at is a position on the screen.
bool HasPosition(Kind kind) { return !IsKey(kind) && kind != Kind::Wheel; }

/// Returns the word that stands for this event alone, such as "down". Skips "tap", which also has a release.
const EventWord& WordForSingleEvent(Kind kind) {
  for (const EventWord& word : eventWords)
    if (word.kind == kind && !word.releaseKind) return word;
  throw std::logic_error("an input event without a word");
}

float Scale() {
  return std::min(float(Screen::Width()) / scriptScreen.x, float(Screen::Height()) / scriptScreen.y);
}
Vec2 Middle() { return Vec2(Screen::Width(), Screen::Height()) / 2.f; }
/// Converts a position on the scriptScreen to pixels of the real screen, whose middle stays the middle.
Vec2 ToScreen(Vec2 scriptPosition) { return Middle() + (scriptPosition - scriptScreen / 2.f) * Scale(); }
Vec2 ToScript(Vec2 screenPosition) { return (screenPosition - Middle()) / Scale() + scriptScreen / 2.f; }

struct Script {
  struct Entry {
    std::uint32_t frame;
    InputEvent event;
    std::optional<InputScript::Command> command = {};  // in place of the event
  };
  bool HasDueEntry() const { return nextEntry < entries.size() && entries[nextEntry].frame <= scriptFrame; }
  bool HasDueCommand() const { return HasDueEntry() && entries[nextEntry].command; }
  bool HasDueEvent() const { return HasDueEntry() && !entries[nextEntry].command; }
  std::vector<Entry> entries;
  std::size_t nextEntry = 0;
  std::uint32_t scriptFrame = 1;    // the next frame to play, as numbered in the script
  std::uint32_t recordedFrame = 1;  // the next frame, counted from the start of the recording
  bool recording = false;
  std::string recorded;
};
Script& CurrentScript() { return State::Get<Script>(); }

/// Returns the kind of a command such as "wait Play". Returns nothing if the words stand for an input event.
std::optional<CommandKind> FindCommandKind(std::string_view word, std::string_view value) {
  if (word == "wait") return CommandKind::Wait;
  if (word == "shot") return CommandKind::Screenshot;
  if (word == "away") return CommandKind::Background;
  // "tap Play" is a command, but "tap 540,200" an input event.
  const bool isPosition = value.find(',') != value.npos;
  if (word == "tap" && !isPosition) return CommandKind::Tap;
  return {};
}

/// Reads a line such as "140 wait Play". Returns nothing if it is an input event, such as "60 tap 540,200".
std::optional<InputScript::Command> ReadCommand(const Tree::Line& line, const ReadContext& c) {
  // The frame, such as 140, is the line's head.
  const std::string_view word = line.pairs[0].value, value = line.pairs[1].value;
  const std::optional<CommandKind> kind = FindCommandKind(word, value);
  if (!kind) return {};
  InputScript::Command command{*kind, std::string(value), /*seconds=*/0,
                               c.tree.File() + ':' + std::to_string(line.number)};
  if (kind == CommandKind::Background) {
    ReadValue(command.seconds, value, c);
    if (command.seconds < 0) c.Fail("a time can't be below 0");
  }
  if (line.pairs.size() > 2) c.Fail("expected only one word after \"" + std::string(word) + '"');
  return command;
}

const EventWord& FindEventWord(const Tree::Line& line, const ReadContext& c) {
  const std::string_view wanted = line.pairs[0].value;
  for (const EventWord& word : eventWords)
    if (word.name == wanted) return word;
  c.Fail("unknown command \"" + std::string(wanted) + '"');
}

/// Reads the event of a line such as "90 down 540,900 finger=1" or "120 key Escape". `word` describes "down"
/// or "key".
InputEvent ReadEvent(const Tree::Line& line, const EventWord& word, const ReadContext& c) {
  InputEvent event{word.kind, /*which=*/0, /*at=*/{}};
  const std::string_view keyOrPosition = line.pairs[1].value;  // pairs[0] is "down" or "key"
  if (IsKey(event.kind)) {
    Key key{};
    ReadValue(key, keyOrPosition, c);
    event.which = static_cast<int>(key);
    return event;
  }
  ReadValue(event.at, keyOrPosition, c);
  for (std::size_t i = 2; i < line.pairs.size(); ++i) {  // "finger=1" or "button=1"
    if (line.pairs[i].key != word.numberKey)
      c.Fail("unknown keyword \"" + std::string(line.pairs[i].key) + '"');
    ReadValue(event.which, line.pairs[i].value, c);
  }
  return event;
}

}  // namespace

void InputScript::Start(std::string file, std::string text) {
  const Tree tree(std::move(file), std::move(text));
  Script& script = CurrentScript();
  script.entries.clear();
  script.nextEntry = 0;
  script.scriptFrame = 1;
  for (const Tree::Line& line : tree.Lines()) {
    const ReadContext c{tree, line.number};
    std::uint32_t frame = 0;
    ReadValue(frame, line.head, c);
    if (!script.entries.empty() && frame < script.entries.back().frame)
      c.Fail("frames must be in ascending order");
    if (line.pairs.size() < 2) c.Fail("expected a frame, a command and its value, as in 12 tap 540,960");
    if (auto command = ReadCommand(line, c)) {
      script.entries.push_back({frame, {}, std::move(command)});
      continue;
    }
    const EventWord& word = FindEventWord(line, c);
    InputEvent event = ReadEvent(line, word, c);
    script.entries.push_back({frame, event});
    if (!word.releaseKind) continue;
    event.kind = *word.releaseKind;
    script.entries.push_back({frame, event});
  }
}

bool InputScript::Running() { return CurrentScript().nextEntry < CurrentScript().entries.size(); }

const InputScript::Command* InputScript::DueCommand() {
  const Script& script = CurrentScript();
  return script.HasDueCommand() ? &*script.entries[script.nextEntry].command : nullptr;
}
void InputScript::FinishCommand() { ++CurrentScript().nextEntry; }
void InputScript::Stop() { CurrentScript().nextEntry = CurrentScript().entries.size(); }

void InputScript::PlayFrame() {
  Script& script = CurrentScript();
  while (script.HasDueEvent()) {
    InputEvent event = script.entries[script.nextEntry].event;
    if (HasPosition(event.kind)) event.at = ToScreen(event.at);
    Input::Take(event);
    ++script.nextEntry;
  }
  // RunScriptCommands in engine/app carries out a command such as "wait Play", which may take many frames.
  // Meanwhile, the script stands still.
  if (!script.HasDueCommand()) ++script.scriptFrame;
  ++script.recordedFrame;
}

void InputScript::Record() {
  Script& script = CurrentScript();
  script.recording = true;
  script.recordedFrame = 1;
  script.recorded.clear();
}
const std::string& InputScript::Recorded() { return CurrentScript().recorded; }

void InputScript::RecordEvent(const InputEvent& event) {
  Script& script = CurrentScript();
  if (!script.recording) return;
  const EventWord& word = WordForSingleEvent(event.kind);
  script.recorded += std::to_string(script.recordedFrame) + ' ' + std::string(word.name) + ' ';
  if (IsKey(event.kind)) {
    script.recorded += NamesOf<Key>::Name(static_cast<Key>(event.which));
  } else {
    // A wheel's `at` isn't a position, but how far it was turned.
    const Vec2 at = HasPosition(event.kind) ? ToScript(event.at) : event.at;
    char positionText[64];
    std::snprintf(positionText, sizeof positionText, "%d,%d", int(std::lround(at.x)), int(std::lround(at.y)));
    script.recorded += positionText;
    // Finger 0 and button 0 are the defaults.
    if (event.which) script.recorded += ' ' + std::string(word.numberKey) + '=' + std::to_string(event.which);
  }
  script.recorded += '\n';
}

}  // namespace Engine
