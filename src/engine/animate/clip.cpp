#include "engine/animate/clip.h"

#include "engine/describe/event.h"
#include "engine/describe/text_context.h"

namespace Engine {

namespace {

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

/// Returns the word at this position of the line. If there is none, reports that `expected` is missing.
std::string_view RequiredWord(const Tree::Line& line, std::size_t position, const char* expected,
                              const Tree& tree) {
  if (position >= line.pairs.size() || !line.pairs[position].key.empty())
    tree.Fail(line.number, "expected " + std::string(expected));
  return line.pairs[position].value;
}

float ReadSeconds(std::string_view text, int line, const Tree& tree) {
  float seconds = 0;
  ReadValue(seconds, text, {tree, line});
  if (seconds < 0) tree.Fail(line, "a time can't be below 0");
  return seconds;
}

/// Refuses absolute paths, as templates with different object trees may use the same clip.
void CheckPath(std::string_view path, int line, const Tree& tree) {
  if (path.starts_with('/'))
    tree.Fail(line, "expected a path relative to the object that plays the clip, got " + Quoted(path));
}

/// Returns the index of x, y, z, w or of r, g, b, a; -1 for any other name.
int NumberIndex(std::string_view name) {
  if (name.size() != 1) return -1;
  const auto index = std::string_view("xyzwrgba").find(name[0]);
  return index == std::string_view::npos ? -1 : static_cast<int>(index % 4);
}

/// Reads the numbers of an animation key into `numbers`, and returns how many there are. If a key of a Vec3
/// has only two, the clip doesn't change z.
int ReadNumbers(const Clips::Value& value, const ValueType& type, std::string_view text, const ReadContext& c,
                float* numbers) {
  const auto commas = std::count(text.begin(), text.end(), ',');
  const bool isColour = text.starts_with('#');
  if (value.numberIndex != Clips::Value::allNumbers || type.floatCount == 1) {  // a single number
    ReadValue(numbers[0], text, c);
    return 1;
  }
  const bool isMaterialValue = value.field.starts_with('_');
  if (isMaterialValue && !isColour) {  // has 1 to 4 numbers
    if (commas == 0) ReadParts(text, c, numbers[0]);
    if (commas == 1) ReadParts(text, c, numbers[0], numbers[1]);
    if (commas == 2) ReadParts(text, c, numbers[0], numbers[1], numbers[2]);
    if (commas > 2) ReadParts(text, c, numbers[0], numbers[1], numbers[2], numbers[3]);
    return std::min(static_cast<int>(commas) + 1, 4);
  }
  if (value.field == "scale" && commas == 0) {  // one number for all axes
    ReadValue(numbers[0], text, c);
    std::fill(numbers + 1, numbers + type.floatCount, numbers[0]);
    return type.floatCount;
  }
  const ValueType& readType = isColour ? TypeOf<Colour>() : type;
  const auto object = readType.make();
  readType.read(object.get(), text, c);
  std::copy_n(static_cast<const float*>(object.get()), readType.floatCount, numbers);
  const bool lacksZ = type.kind == ValueType::Kind::Vector && type.floatCount == 3 && commas == 1;
  return lacksZ ? 2 : readType.floatCount;
}

/// ReadTrack reads a "turn" with a single number as "turn.z", the angle of an object. But some classes, such
/// as ParticleSystem, have a `turn` of another type, without a .z.
bool IsTurnWithoutZ(const Clips::Value& value, const ValueType& type) {
  return value.field == "turn" && value.numberIndex >= type.floatCount;
}

}  // namespace

/// Returns the index of the last key up to this time, or 0 if the first key is later.
std::size_t Clip::Track::KeyIndexAt(float time) const {
  std::size_t key = 0;
  while (key + 1 < times.size() && times[key + 1] <= time) ++key;
  return key;
}

void Clip::Track::Interpolate(float time, float* result) const {
  const std::size_t key = KeyIndexAt(time);
  const float* keyNumbers = &numbers[key * static_cast<std::size_t>(numbersPerKey)];
  const float* nextNumbers = keyNumbers + numbersPerKey;
  std::copy_n(keyNumbers, numbersPerKey, result);
  if (key + 1 == times.size() || time <= times[key]) return;
  const float fraction = (time - times[key]) / (times[key + 1] - times[key]);
  // There is one ease for each interval between keys, or a single one for all.
  const float progress = Eased(eases[std::min(key, eases.size() - 1)], fraction);
  for (int i = 0; i < numbersPerKey; ++i) result[i] += (nextNumbers[i] - keyNumbers[i]) * progress;
}

const Clip* Clips::Find(std::string_view name) const {
  for (auto& clip : clips)
    if (clip->name == name) return clip.get();
  return nullptr;
}

Clip& Clips::AddClip(const Tree::Line& line, const Tree& tree) {
  file = tree.File();  // for reports of mistakes
  const std::string_view name = RequiredWord(line, 0, "a name", tree);
  if (Find(name)) tree.Fail(line.number, "duplicate name " + Quoted(name));
  clips.push_back(std::make_unique<Clip>());
  clips.back()->name = name;
  clips.back()->line = line.number;
  return *clips.back();
}

void Clips::ReadClip(const Tree::Line& line, const Tree& tree) {
  Clip& clip = AddClip(line, tree);
  clip.length = 0;
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {  // after the clip's name
    auto& [key, value] = line.pairs[i];
    if (key == "length")
      clip.length = ReadSeconds(value, line.number, tree);
    else if (key == "loop")
      ReadValue(clip.loop, value, {tree, line.number});
    else if (key == "from")
      clip.baseClip = Find(value);
    else
      tree.Fail(line.number, "expected length, loop or from, got " + Quoted(key.empty() ? value : key));
    if (key == "from" && (!clip.baseClip || clip.baseClip == &clip))
      tree.Fail(line.number, "no clip " + Quoted(value) + " above this one");
  }
  for (auto& child : line.children)
    child.head == "event" ? ReadEvent(clip, child, tree) : ReadTrack(clip, child, tree);
  if (clip.baseClip) InheritTracks(clip);
  UpdateLength(clip, tree);
  std::stable_sort(clip.events.begin(), clip.events.end(), [](auto& a, auto& b) { return a.time < b.time; });
}

/// Copies the tracks of the base clip that this clip lacks.
void Clips::InheritTracks(Clip& clip) {
  for (const Clip::Track& track : clip.baseClip->tracks)
    if (std::ranges::find(clip.tracks, track.valueIndex, &Clip::Track::valueIndex) == clip.tracks.end())
      clip.tracks.push_back(track);
  // Sorts the tracks, so that those of one object are usually next to each other. ClipBinding::ApplyPose then
  // tells the object only once that they have changed it.
  std::ranges::stable_sort(clip.tracks, {}, &Clip::Track::valueIndex);
}

/// If content gives no length, the clip ends with its last key or event. Otherwise, none may come later.
void Clips::UpdateLength(Clip& clip, const Tree& tree) {
  const bool hasLength = clip.length > 0;
  auto includeTime = [&](float time, int line) {
    if (hasLength && time > clip.length)
      tree.Fail(line, "a time is after the end of the clip " + Quoted(clip.name));
    clip.length = std::max(clip.length, time);
  };
  for (auto& track : clip.tracks) includeTime(track.times.back(), track.line);
  for (auto& event : clip.events) includeTime(event.time, event.line);
  if (clip.length == 0) clip.length = 1;  // all keys are at 0 s, but a length of 0 isn't allowed
}

/// Returns the index of an animated value, and adds it if it is new. `target` is a path such as
/// Panel/Icon+Image, and `fieldAndNumber` a field such as colour.a.
std::size_t Clips::FindOrAddValue(std::string_view target, std::string_view fieldAndNumber, int line,
                                  const Tree& tree) {
  CheckPath(target, line, tree);
  Value value;
  const auto plus = std::min(target.find('+'), target.size());
  value.path = plus ? target.substr(0, plus) : ".";
  value.component = target.substr(std::min(plus + 1, target.size()));
  const auto dot = std::min(fieldAndNumber.find('.'), fieldAndNumber.size());
  value.field = fieldAndNumber.substr(0, dot);
  if (dot < fieldAndNumber.size()) {
    value.numberIndex = NumberIndex(fieldAndNumber.substr(dot + 1));
    value.numberName = fieldAndNumber.back();
    if (value.numberIndex < 0)
      tree.Fail(line,
                "expected one of .x, .y, .z, .w, .r, .g, .b, .a, got " + Quoted(fieldAndNumber.substr(dot)));
  }
  value.line = line;
  for (std::size_t i = 0; i < values.size(); ++i)
    if (values[i].Covers(value) && values[i].numberIndex == value.numberIndex) return i;
  values.push_back(std::move(value));
  return values.size() - 1;
}

/// Reads the keys of one animated value, such as "Panel scale 0=1 0.06=1.15 ease=out".
void Clips::ReadTrack(Clip& clip, const Tree::Line& line, const Tree& tree) {
  if (line.head.empty())
    tree.Fail(line.number, "expected the path of the animated object at the start of the line");
  Clip::Track track;
  track.line = line.number;
  const std::string_view field = RequiredWord(line, 0, "a field", tree);
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {  // after the field
    auto& [key, value] = line.pairs[i];
    if (key == "ease") {
      ForEachWord(value, [&](std::string_view name) {
        ReadValue(track.eases.emplace_back(), name, {tree, line.number});
      });
      continue;
    }
    if (key.empty()) tree.Fail(line.number, "expected a time and a value, as in 0.2=1");
    const float time = ReadSeconds(key, line.number, tree);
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
  const bool turnsInPlane = field == "turn" && track.texts[0].find(',') == std::string::npos;
  track.valueIndex = FindOrAddValue(line.head, turnsInPlane ? "turn.z" : field, line.number, tree);
  for (auto& other : clip.tracks)
    if (other.valueIndex == track.valueIndex)
      tree.Fail(line.number, "duplicate field in the clip " + Quoted(clip.name));
  clip.tracks.push_back(std::move(track));
}

/// Reads a line such as "event 0.3 OnAnimationEnded".
void Clips::ReadEvent(Clip& clip, const Tree::Line& line, const Tree& tree) {
  Clip::Event event;
  event.line = line.number;
  event.time = ReadSeconds(RequiredWord(line, 0, "a time", tree), line.number, tree);
  const std::string_view callText = RequiredWord(line, 1, "a call such as OnAnimationEnded", tree);
  const CallText call = CallText::Split(callText, {tree, line.number});
  CheckPath(call.path, line.number, tree);
  event.path = call.path;
  event.operation = call.operation;
  event.argument = call.argument;
  event.hasArgument = call.hasArgument;
  if (line.pairs.size() > 2) tree.Fail(line.number, "expected only a time and a call");
  clip.events.push_back(std::move(event));
}

void Clips::ReadSkin(const Tree::Line& line, const Tree& tree) {
  Clip& skin = AddClip(line, tree);
  const bool hasOnlyName = line.pairs.size() == 1;
  if (!hasOnlyName) tree.Fail(line.number, "expected only a name");
  for (const Tree::Line& child : line.children) {  // such as "Body sprite=bubbles/red"
    const std::string_view objectPath = child.head;
    for (auto& [field, text] : child.pairs) {
      if (field.empty() || objectPath.empty())
        tree.Fail(child.number, "expected a path and a field, as in Body sprite=bee");
      Clip::Track track;
      track.valueIndex = FindOrAddValue(objectPath, field, child.number, tree);
      track.times = {0};
      track.eases = {Ease::Linear};
      track.texts = {std::string(text)};
      track.line = child.number;
      skin.tracks.push_back(std::move(track));
    }
  }
}

void Clips::SetType(std::size_t valueIndex, const ValueType& type) {
  Value& value = values[valueIndex];
  if (IsTurnWithoutZ(value, type)) value.numberIndex = Value::allNumbers;
  const bool lacksNumber = value.numberIndex >= type.floatCount;  // such as .z if the type is Vec2
  if (lacksNumber) throw ContentError(Location(value.line) + value.field + " has no ." + value.numberName);
  for (auto& clip : clips)
    for (auto& track : clip->tracks)
      if (track.valueIndex == valueIndex) ParseKeys(track, value, type, TextContext(file, track.line));
  value.type = &type;
}

/// Converts the texts of the track's keys to numbers or, for types that can't be blended, to objects.
void Clips::ParseKeys(Clip::Track& track, const Value& value, const ValueType& type,
                      const ReadContext& context) {
  track.numbers.clear();
  track.discreteValues.clear();
  for (auto& text : track.texts) {
    if (type.floatCount == 0) {
      auto object = type.make();
      type.read(object.get(), text, context);
      track.discreteValues.push_back(std::move(object));
      continue;
    }
    float numbers[4] = {};
    const int count = ReadNumbers(value, type, text, context, numbers);
    if (!track.numbers.empty() && count != track.numbersPerKey)
      context.Fail("all keys must have the same count of numbers");
    track.numbersPerKey = count;
    track.numbers.insert(track.numbers.end(), numbers, numbers + count);
  }
}

}  // namespace Engine
