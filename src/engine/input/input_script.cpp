#include "engine/input/input_script.h"

#include <cstdio>
#include <optional>

#include "engine/base/state.h"
#include "engine/describe/values.h"
#include "engine/render/screen.h"

namespace Engine {

namespace {

using Kind = InputEvent::Kind;
constexpr Vec2 whole{1080, 1920};

struct Word {
  std::string_view word;
  Kind first, second;  // equal if the word stands for a single event
  std::string_view which;
};
constexpr Word words[] = {{"down", Kind::TouchDown, Kind::TouchDown, "finger"},
                          {"move", Kind::TouchMove, Kind::TouchMove, "finger"},
                          {"up", Kind::TouchUp, Kind::TouchUp, "finger"},
                          {"cancel", Kind::TouchCancel, Kind::TouchCancel, "finger"},
                          {"press", Kind::KeyDown, Kind::KeyDown, ""},
                          {"release", Kind::KeyUp, Kind::KeyUp, ""},
                          {"mousedown", Kind::MouseDown, Kind::MouseDown, "button"},
                          {"mousemove", Kind::MouseMove, Kind::MouseMove, "button"},
                          {"mouseup", Kind::MouseUp, Kind::MouseUp, "button"},
                          {"wheel", Kind::Wheel, Kind::Wheel, ""},
                          {"tap", Kind::TouchDown, Kind::TouchUp, "finger"},
                          {"key", Kind::KeyDown, Kind::KeyUp, ""}};

bool IsKey(Kind kind) { return kind == Kind::KeyDown || kind == Kind::KeyUp; }

// Scripts use positions on a screen of the size `whole`. Scale and Middle convert them to the real screen.
float Scale() { return std::min(float(Screen::Width()) / whole.x, float(Screen::Height()) / whole.y); }
Vec2 Middle() { return Vec2(Screen::Width(), Screen::Height()) / 2.f; }

struct Script {
  struct Entry {
    std::uint32_t frame;
    InputEvent event;
    std::optional<InputScript::Command> command = {};  // in place of the event
  };
  bool Due() const { return next < entries.size() && entries[next].frame <= frame - start + 1; }
  std::vector<Entry> entries;
  std::size_t next = 0;
  std::uint32_t frame = 1, start = 1, recordedFrom = 1;  // `frame` is the next one to play
  bool recording = false;
  std::string recorded;
};
Script& Current() { return State::Get<Script>(); }

std::optional<InputScript::Command> ReadCommand(const Tree::Line& line, const ReadContext& c) {
  using Command = InputScript::Command;
  const std::string_view word = line.pairs[0].value, value = line.pairs[1].value;
  Command command{Command::Kind::Tap, std::string(value), 0,
                  c.tree.File() + ':' + std::to_string(line.number)};
  if (word == "wait") {
    command.kind = Command::Kind::Wait;
  } else if (word == "shot") {
    command.kind = Command::Kind::Shot;
  } else if (word == "away") {
    command.kind = Command::Kind::Away;
    ReadValue(command.seconds, value, c);
    if (command.seconds < 0) c.Fail("a time can't be below 0");
  } else if (word != "tap" || value.find(',') != value.npos) {
    return {};
  }
  if (line.pairs.size() > 2) c.Fail("expected only one word after \"" + std::string(word) + '"');
  return command;
}

}  // namespace

void InputScript::Start(std::string file, std::string text) {
  const Tree tree(std::move(file), std::move(text));
  Script& script = Current();
  script.entries.clear();
  script.next = 0;
  script.start = script.frame;
  for (const Tree::Line& line : tree.Lines()) {
    const ReadContext c{tree, line.number, nullptr};
    std::uint32_t frame = 0;
    ReadValue(frame, line.head, c);
    if (!script.entries.empty() && frame < script.entries.back().frame)
      c.Fail("frames must be in ascending order");
    if (line.pairs.size() < 2) c.Fail("expected a frame, a command and its value, as in 12 tap 540,960");
    if (auto command = ReadCommand(line, c)) {
      script.entries.push_back({frame, {}, std::move(command)});
      continue;
    }
    const auto word = std::find_if(std::begin(words), std::end(words),
                                   [&](auto& w) { return w.word == line.pairs[0].value; });
    if (word == std::end(words)) c.Fail("unknown command \"" + std::string(line.pairs[0].value) + '"');
    InputEvent event{word->first, 0, {}};
    if (IsKey(event.kind)) {
      Key key{};
      ReadValue(key, line.pairs[1].value, c);
      event.which = static_cast<int>(key);
    } else {
      ReadValue(event.at, line.pairs[1].value, c);
      for (std::size_t i = 2; i < line.pairs.size(); ++i) {
        if (line.pairs[i].key != word->which)
          c.Fail("unknown keyword \"" + std::string(line.pairs[i].key) + '"');
        ReadValue(event.which, line.pairs[i].value, c);
      }
    }
    script.entries.push_back({frame, event});
    event.kind = word->second;
    if (word->second != word->first) script.entries.push_back({frame, event});
  }
}

bool InputScript::Running() { return Current().next < Current().entries.size(); }

const InputScript::Command* InputScript::DueCommand() {
  const Script& script = Current();
  return script.Due() && script.entries[script.next].command ? &*script.entries[script.next].command
                                                             : nullptr;
}
void InputScript::FinishCommand() { ++Current().next; }
void InputScript::Stop() { Current().next = Current().entries.size(); }

void InputScript::Play() {
  Script& script = Current();
  for (; script.Due() && !DueCommand(); ++script.next) {
    InputEvent event = script.entries[script.next].event;
    if (!IsKey(event.kind) && event.kind != Kind::Wheel)
      event.at = Middle() + (event.at - whole / 2.f) * Scale();
    Input::Take(event);
  }
  if (DueCommand()) ++script.start;
  ++script.frame;
}

void InputScript::Record() {
  Script& script = Current();
  script.recording = true;
  script.recordedFrom = script.frame;
  script.recorded.clear();
}
const std::string& InputScript::Recorded() { return Current().recorded; }

void InputScript::RecordEvent(const InputEvent& event) {
  Script& script = Current();
  if (!script.recording) return;
  const auto& word =
      *std::find_if(std::begin(words), std::end(words), [&](auto& w) { return w.first == event.kind; });
  script.recorded +=
      std::to_string(script.frame - script.recordedFrom + 1) + ' ' + std::string(word.word) + ' ';
  if (IsKey(event.kind)) {
    script.recorded += NamesOf<Key>::Name(static_cast<Key>(event.which));
  } else {
    Vec2 at = event.at;
    if (event.kind != Kind::Wheel) at = (at - Middle()) / Scale() + whole / 2.f;
    char place[64];
    std::snprintf(place, sizeof place, "%d,%d", int(std::lround(at.x)), int(std::lround(at.y)));
    script.recorded += place;
    if (event.which) script.recorded += ' ' + std::string(word.which) + '=' + std::to_string(event.which);
  }
  script.recorded += '\n';
}

}  // namespace Engine
