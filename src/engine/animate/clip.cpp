#include "engine/animate/clip.h"

#include "engine/describe/event.h"

namespace Engine {

namespace {

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

std::string_view Word(const Tree::Line& line, std::size_t i, const char* what, const Tree& tree) {
  if (i >= line.pairs.size() || !line.pairs[i].key.empty())
    tree.Fail(line.number, "expected " + std::string(what));
  return line.pairs[i].value;
}

float Seconds(std::string_view text, int line, const Tree& tree) {
  float seconds = 0;
  ReadValue(seconds, text, {tree, line, nullptr});
  if (seconds < 0) tree.Fail(line, "a time can't be below 0");
  return seconds;
}

/// Refuses absolute paths, as templates with different object trees may use the same clip.
void CheckPath(std::string_view path, int line, const Tree& tree) {
  if (path.starts_with('/'))
    tree.Fail(line, "expected a path relative to the object that plays the clip, got " + Quoted(path));
}

/// Returns the index of x, y, z, w or of r, g, b, a; -1 for any other name.
int PartNamed(std::string_view name) {
  if (name.size() != 1) return -1;
  const auto place = std::string_view("xyzwrgba").find(name[0]);
  return place == std::string_view::npos ? -1 : static_cast<int>(place % 4);
}

/// Reads the numbers of an animation key into `to`, and returns how many there are. If a key of a Vec3 has
/// only two, the clip doesn't change z.
int ReadNumbers(const Clips::Value& value, const ValueType& type, std::string_view text, const ReadContext& c,
                float* to) {
  const auto commas = std::count(text.begin(), text.end(), ',');
  const bool colour = text.starts_with('#');
  if (value.part >= 0 || type.floats == 1) {
    ReadValue(to[0], text, c);
    return 1;
  }
  if (value.field.starts_with('_') && !colour) {  // a material value has 1 to 4 numbers
    if (commas == 0) ReadParts(text, c, to[0]);
    if (commas == 1) ReadParts(text, c, to[0], to[1]);
    if (commas == 2) ReadParts(text, c, to[0], to[1], to[2]);
    if (commas > 2) ReadParts(text, c, to[0], to[1], to[2], to[3]);
    return std::min(static_cast<int>(commas) + 1, 4);
  }
  if (value.field == "scale" && commas == 0) {
    ReadValue(to[0], text, c);
    std::fill(to + 1, to + type.floats, to[0]);
    return type.floats;
  }
  const ValueType& read = colour ? TypeOf<Colour>() : type;
  const auto whole = read.make();
  read.read(whole.get(), text, c);
  std::copy_n(static_cast<const float*>(whole.get()), read.floats, to);
  return type.kind == ValueType::Kind::Vector && type.floats == 3 && commas == 1 ? 2 : read.floats;
}

}  // namespace

std::size_t Clip::Track::KeyAt(float time) const {
  std::size_t key = 0;
  while (key + 1 < times.size() && times[key + 1] <= time) ++key;
  return key;
}

void Clip::Track::Mix(float time, float* to) const {
  const std::size_t key = KeyAt(time);
  const float* from = &numbers[key * static_cast<std::size_t>(floats)];
  std::copy_n(from, floats, to);
  if (key + 1 == times.size() || time <= times[key]) return;
  const float part = (time - times[key]) / (times[key + 1] - times[key]);
  const float eased = Eased(eases[std::min(key, eases.size() - 1)], part);
  for (int i = 0; i < floats; ++i) to[i] += (from[floats + i] - from[i]) * eased;
}

const Clip* Clips::Find(std::string_view name) const {
  for (auto& clip : clips)
    if (clip->name == name) return clip.get();
  return nullptr;
}

Clip& Clips::Add(const Tree::Line& line, const Tree& tree) {
  file = tree.File();
  const std::string_view name = Word(line, 0, "a name", tree);
  if (Find(name)) tree.Fail(line.number, "duplicate name " + Quoted(name));
  clips.push_back(std::make_unique<Clip>());
  clips.back()->name = name;
  clips.back()->line = line.number;
  return *clips.back();
}

void Clips::ReadClip(const Tree::Line& line, const Tree& tree) {
  Clip& clip = Add(line, tree);
  clip.length = 0;
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {
    auto& [key, value] = line.pairs[i];
    if (key == "length")
      clip.length = Seconds(value, line.number, tree);
    else if (key == "loop")
      ReadValue(clip.loop, value, {tree, line.number, nullptr});
    else if (key == "from")
      clip.from = Find(value);
    else
      tree.Fail(line.number, "expected length, loop or from, got " + Quoted(key.empty() ? value : key));
    if (key == "from" && (!clip.from || clip.from == &clip))
      tree.Fail(line.number, "no clip " + Quoted(value) + " above this one");
  }
  const bool given = clip.length > 0;
  for (auto& child : line.children)
    child.head == "event" ? ReadEvent(clip, child, tree) : ReadTrack(clip, child, tree);
  if (clip.from) {
    for (const Clip::Track& track : clip.from->tracks)
      if (std::ranges::find(clip.tracks, track.value, &Clip::Track::value) == clip.tracks.end())
        clip.tracks.push_back(track);
    // Sorts the tracks, so that those of one object are usually next to each other. ClipBinding::Pose then
    // calls Changed only once for them.
    std::ranges::stable_sort(clip.tracks, {}, &Clip::Track::value);
  }
  auto within = [&](float time, int number) {
    if (given && time > clip.length)
      tree.Fail(number, "a time is after the end of the clip " + Quoted(clip.name));
    clip.length = std::max(clip.length, time);
  };
  for (auto& track : clip.tracks) within(track.times.back(), track.line);
  for (auto& event : clip.events) within(event.time, event.line);
  if (clip.length == 0) clip.length = 1;  // all keys are at 0 s, but a length of 0 isn't allowed
  std::stable_sort(clip.events.begin(), clip.events.end(), [](auto& a, auto& b) { return a.time < b.time; });
}

std::size_t Clips::ValueOf(std::string_view target, std::string_view field, int line, const Tree& tree) {
  CheckPath(target, line, tree);
  Value value;
  const auto plus = std::min(target.find('+'), target.size());
  value.path = plus ? target.substr(0, plus) : ".";
  value.component = target.substr(std::min(plus + 1, target.size()));
  const auto dot = std::min(field.find('.'), field.size());
  value.field = field.substr(0, dot);
  if (dot < field.size() && (value.part = PartNamed(field.substr(dot + 1))) < 0)
    tree.Fail(line, "expected one of .x, .y, .z, .w, .r, .g, .b, .a, got " + Quoted(field.substr(dot)));
  value.line = line;
  for (std::size_t i = 0; i < values.size(); ++i)
    if (values[i].Covers(value) && values[i].part == value.part) return i;
  values.push_back(std::move(value));
  return values.size() - 1;
}

void Clips::ReadTrack(Clip& clip, const Tree::Line& line, const Tree& tree) {
  if (line.head.empty())
    tree.Fail(line.number, "expected the path of the animated object at the start of the line");
  Clip::Track track;
  track.line = line.number;
  const std::string_view field = Word(line, 0, "a field", tree);
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {
    auto& [key, value] = line.pairs[i];
    if (key == "ease") {
      ForEachWord(value, [&](std::string_view name) {
        ReadValue(track.eases.emplace_back(), name, {tree, line.number, nullptr});
      });
      continue;
    }
    if (key.empty()) tree.Fail(line.number, "expected a time and a value, as in 0.2=1");
    const float time = Seconds(key, line.number, tree);
    if (!track.times.empty() && time <= track.times.back())
      tree.Fail(line.number, "keys must be in order of time");
    track.times.push_back(time);
    track.texts.emplace_back(value);
  }
  if (track.times.empty()) tree.Fail(line.number, "expected a time and a value, as in 0.2=1");
  if (track.eases.empty()) track.eases.push_back(Ease::Linear);
  if (track.eases.size() > 1 && track.eases.size() + 1 != track.times.size())
    tree.Fail(line.number, "expected one ease, or one for each interval between keys");
  // A "turn" with a single number is a rotation around the z axis.
  const bool inPlane = field == "turn" && track.texts[0].find(',') == std::string::npos;
  track.value = ValueOf(line.head, inPlane ? "turn.z" : field, line.number, tree);
  for (auto& other : clip.tracks)
    if (other.value == track.value)
      tree.Fail(line.number, "duplicate field in the clip " + Quoted(clip.name));
  clip.tracks.push_back(std::move(track));
}

void Clips::ReadEvent(Clip& clip, const Tree::Line& line, const Tree& tree) {
  Clip::Event event;
  event.line = line.number;
  event.time = Seconds(Word(line, 0, "a time", tree), line.number, tree);
  const CallText call =
      CallText::Split(Word(line, 1, "a call such as OnAnimationEnded", tree), {tree, line.number, nullptr});
  CheckPath(call.path, line.number, tree);
  event.path = call.path;
  event.operation = call.operation;
  event.argument = call.argument;
  event.hasArgument = call.hasArgument;
  if (line.pairs.size() > 2) tree.Fail(line.number, "expected only a time and a call");
  clip.events.push_back(std::move(event));
}

void Clips::ReadSkin(const Tree::Line& line, const Tree& tree) {
  Clip& skin = Add(line, tree);
  if (line.pairs.size() > 1) tree.Fail(line.number, "expected only a name");
  for (auto& child : line.children)
    for (auto& [key, value] : child.pairs) {
      if (key.empty() || child.head.empty())
        tree.Fail(child.number, "expected a path and a field, as in Body sprite=bee");
      Clip::Track track;
      track.value = ValueOf(child.head, key, child.number, tree);
      track.times = {0};
      track.eases = {Ease::Linear};
      track.texts = {std::string(value)};
      track.line = child.number;
      skin.tracks.push_back(std::move(track));
    }
}

void Clips::SetType(std::size_t place, const ValueType& type) {
  Value& value = values[place];
  const Tree tree(file, "");
  if (value.part >= type.floats) {
    if (value.field != "turn") tree.Fail(value.line, value.field + " has no ." + "xyzw"[value.part]);
    // ReadTrack took this for the angles of an object, and stored "turn.z". But this field has no z.
    value.part = -1;
  }
  for (auto& clip : clips)
    for (auto& track : clip->tracks) {
      if (track.value != place) continue;
      const ReadContext context{tree, track.line, nullptr};
      track.numbers.clear();
      track.things.clear();
      for (auto& text : track.texts) {
        if (type.floats == 0) {
          auto thing = type.make();
          type.read(thing.get(), text, context);
          track.things.push_back(std::move(thing));
          continue;
        }
        float parts[4] = {};
        const int count = ReadNumbers(value, type, text, context, parts);
        if (!track.numbers.empty() && count != track.floats)
          context.Fail("all keys must have the same count of numbers");
        track.floats = count;
        track.numbers.insert(track.numbers.end(), parts, parts + count);
      }
    }
  value.type = &type;
}

}  // namespace Engine
