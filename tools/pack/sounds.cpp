#include "pack/sounds.h"

#include <charconv>
#include <cmath>
#include <map>

#include "engine/audio/samples.h"
#include "pack/fields.h"
#include "pack/synth.h"

namespace Pack {

namespace {

using Engine::Tree;

constexpr float longest = 6;  // limit for the length of an effect, in seconds
constexpr float effectPeak = 0.7f, musicPeak = 0.6f;

std::vector<std::byte> Bytes(const std::vector<std::int16_t>& samples) {
  const auto bytes = std::as_bytes(std::span(samples));
  return {bytes.begin(), bytes.end()};
}

float Number(std::string_view text, const Tree& tree, int line) {
  float number = 0;
  const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (fault != std::errc() || end != text.data() + text.size())
    tree.Fail(line, "expected a number, got \"" + std::string(text) + '"');
  return number;
}

/// Removes the plain words after the line's head, and returns them. The line keeps its key=value pairs.
std::vector<std::string_view> TakeWords(Tree::Line& line) {
  std::vector<std::string_view> words;
  std::erase_if(line.pairs, [&](const Tree::Pair& pair) {
    if (pair.key.empty()) words.push_back(pair.value);
    return pair.key.empty();
  });
  return words;
}

std::string_view TakeWave(Fields& fields, std::string_view otherwise) {
  std::string_view wave = otherwise;
  fields.Take("wave", wave);
  return wave;
}

void PlayLine(Sheet& sheet, const Tree& tree, Tree::Line line, std::uint32_t seed) {
  const auto words = TakeWords(line);
  Fields fields(tree, line);
  auto need = [&](std::size_t count) {
    if (words.size() != count)
      fields.Fail(std::string(line.head) + ": expected " + std::to_string(count) +
                  (count > 1 ? " values" : " value") + ", got " + std::to_string(words.size()));
  };
  if (line.head == "tone") {
    need(2);
    Tone tone;
    const auto arrow = words[0].find('>');
    tone.from = Number(words[0].substr(0, arrow), tree, line.number);
    if (arrow != words[0].npos) tone.to = Number(words[0].substr(arrow + 1), tree, line.number);
    tone.length = Number(words[1], tree, line.number);
    fields.Take("at", tone.start);
    fields.Take("gain", tone.gain);
    fields.Take("pan", tone.pan);
    fields.Take("attack", tone.attack);
    tone.wave = TakeWave(fields, "sine");
    if (!Knows(tone.wave)) fields.Fail("unknown wave \"" + std::string(tone.wave) + '"');
    if (tone.from <= 0 || tone.length <= 0) fields.Fail("pitch and length must be above 0");
    fields.Done();
    Play(sheet, tone);
  } else if (line.head == "noise") {
    need(1);
    Noise noise;
    noise.length = Number(words[0], tree, line.number);
    noise.seed = seed;
    fields.Take("at", noise.start);
    fields.Take("gain", noise.gain);
    fields.Take("pan", noise.pan);
    fields.Take("low", noise.low);
    fields.Take("high", noise.high);
    fields.Take("attack", noise.attack);
    fields.Done();
    Play(sheet, noise);
  } else if (line.head == "room") {
    need(1);
    fields.Done();
    sheet.Reverberate(Number(words[0], tree, line.number));
  } else {
    fields.Fail("expected tone, noise or room, got \"" + std::string(line.head) + '"');
  }
}

/// Returns the frequency of a note such as "C4", "F#3" or "Bb5" in hertz; 0 when the text isn't a note.
float Pitch(std::string_view note) {
  constexpr std::string_view letters = "C D EF G A B";
  if (note.size() < 2) return 0;
  const auto step = letters.find(note[0]);
  if (step == letters.npos || note[0] == ' ') return 0;
  int key = static_cast<int>(step);
  std::size_t i = 1;
  if (note[i] == '#')
    ++key, ++i;
  else if (note[i] == 'b')
    --key, ++i;
  if (i + 1 != note.size() || note[i] < '0' || note[i] > '8') return 0;
  key += (note[i] - '0' + 1) * 12;
  return 440 * std::pow(2.f, float(key - 69) / 12);
}

struct Voice {
  std::string_view wave;
  float gain = 0.4f, pan = 0, attack = 0.006f;
};

class Piece {
 public:
  explicit Piece(const Tree& tree) : tree(tree) {
    for (const Tree::Line& original : tree.Lines()) {
      Tree::Line line = original;
      const auto words = TakeWords(line);
      Fields fields(tree, line);
      if (line.head != "play" && words.size() != 1)
        fields.Fail(std::string(line.head) + ": expected 1 value, got " + std::to_string(words.size()));
      if (line.head == "tempo") {
        const float tempo = Number(words[0], tree, line.number);
        fields.Take("steps", steps);
        if (tempo <= 0 || steps <= 0) fields.Fail("tempo and steps must be above 0");
        stepSeconds = 60 / tempo / float(steps);
      } else if (line.head == "voice") {
        Voice voice;
        voice.wave = TakeWave(fields, "marimba");
        if (voice.wave != "drums" && !Knows(voice.wave))
          fields.Fail("unknown wave \"" + std::string(voice.wave) + '"');
        fields.Take("gain", voice.gain);
        fields.Take("pan", voice.pan);
        fields.Take("attack", voice.attack);
        voices[words[0]] = voice;
      } else if (line.head == "part") {
        parts[words[0]] = &original;
      } else if (line.head == "play") {
        order = words;
        orderLine = line.number;
      } else if (line.head == "room") {
        room = Number(words[0], tree, line.number);
      } else {
        fields.Fail("unknown keyword \"" + std::string(line.head) + '"');
      }
      fields.Done();
    }
    if (order.empty()) tree.Fail(1, "missing line \"play\" with the parts of the piece");
  }

  std::vector<std::int16_t> Make() {
    std::size_t total = 0;
    for (auto name : order) total += Length(Part(name));
    Sheet sheet(float(total) * stepSeconds, true);
    std::size_t at = 0;
    for (auto name : order) {
      const Tree::Line& part = Part(name);
      for (auto& line : part.children) PlayVoice(sheet, line, at);
      at += Length(part);
    }
    sheet.Reverberate(room);
    return sheet.Finish(musicPeak);
  }

 private:
  const Tree::Line& Part(std::string_view name) {
    const auto found = parts.find(name);
    if (found == parts.end()) tree.Fail(orderLine, "unknown part \"" + std::string(name) + '"');
    return *found->second;
  }
  static std::vector<std::string_view> Notes(const Tree::Line& line) {
    std::vector<std::string_view> notes;
    for (auto& pair : line.pairs)
      if (pair.value != "|") notes.push_back(pair.value);
    return notes;
  }
  /// Returns how many steps a part has. Fails when its voices differ in length.
  std::size_t Length(const Tree::Line& part) {
    std::size_t length = 0;
    for (auto& line : part.children) {
      const std::size_t own = Notes(line).size();
      if (length && own != length)
        tree.Fail(line.number, std::string(line.head) + " has " + std::to_string(own) +
                                   " steps, but the voice above has " + std::to_string(length));
      length = own;
    }
    if (!length) tree.Fail(part.number, "the part is empty");
    return length;
  }

  void PlayVoice(Sheet& sheet, const Tree::Line& line, std::size_t from) {
    const auto found = voices.find(line.head);
    if (found == voices.end()) tree.Fail(line.number, "unknown voice \"" + std::string(line.head) + '"');
    const Voice& voice = found->second;
    const auto notes = Notes(line);
    for (std::size_t i = 0; i < notes.size(); ++i) {
      if (notes[i] == "." || notes[i] == "-") continue;
      std::size_t held = 1;
      while (i + held < notes.size() && notes[i + held] == "-") ++held;
      const float start = float(from + i) * stepSeconds, length = float(held) * stepSeconds;
      // The first note of a bar is the loudest. The loudness also varies a little from note to note.
      const float weight = (i % (std::size_t(steps) * 4) == 0 ? 1.f
                            : i % std::size_t(steps) == 0     ? 0.9f
                                                              : 0.78f) *
                           (0.94f + 0.06f * std::sin(float(i * 7 + from)));
      std::string_view chord = notes[i];
      while (!chord.empty()) {
        const auto plus = std::min(chord.find('+'), chord.size());
        Strike(sheet, voice, chord.substr(0, plus), start, length, voice.gain * weight, line.number);
        chord.remove_prefix(std::min(plus + 1, chord.size()));
      }
    }
  }

  void Strike(Sheet& sheet, const Voice& voice, std::string_view note, float start, float length, float gain,
              int line) {
    const auto seed = static_cast<std::uint32_t>(start * 1000);
    if (voice.wave == "drums") {
      const float pan = voice.pan;
      if (note == "k") {
        Play(sheet, Tone{120, 46, start, 0.11f, gain * 1.5f, pan, 0.002f, "sine"});
      } else if (note == "s") {
        Play(sheet, Noise{start, 0.14f, gain * 0.8f, pan, 700, 5000, 0.001f, seed});
        Play(sheet, Tone{210, 160, start, 0.05f, gain * 0.5f, pan, 0.001f, "sine"});
      } else if (note == "h") {
        Play(sheet, Noise{start, 0.045f, gain * 0.45f, pan + 0.2f, 5000, 14000, 0.001f, seed});
      } else if (note == "b") {
        Play(sheet, Tone{740, 700, start, 0.03f, gain * 0.7f, pan - 0.2f, 0.001f, "marimba"});
      } else {
        tree.Fail(line, "expected the drum k, s, h or b, got \"" + std::string(note) + '"');
      }
      return;
    }
    const float pitch = Pitch(note);
    if (pitch == 0)
      tree.Fail(line, "expected a note such as C4, F#3 or Bb5, got \"" + std::string(note) + '"');
    Play(sheet, Tone{pitch, 0, start, length * 0.95f, gain, voice.pan, voice.attack, voice.wave});
  }

  const Tree& tree;
  int steps = 2, orderLine = 1;
  float stepSeconds = 0.3f, room = 0.2f;
  std::map<std::string_view, Voice> voices;
  std::map<std::string_view, const Tree::Line*> parts;
  std::vector<std::string_view> order;
};

}  // namespace

std::vector<Job> PlanSounds(const Source& source, const Content&) {
  const std::string folder = source.path.substr(0, source.path.rfind('/') + 1);
  return {{Digest({source.path, source.file, source.digest}), [&source, folder](Product& product) {
             const Tree tree(source.file, source.bytes);
             std::uint32_t seed = 1;
             for (auto& event : tree.Lines()) {
               if (event.children.empty()) continue;
               Sheet sheet(longest);
               for (auto& line : event.children) PlayLine(sheet, tree, line, seed++);
               sheet.Trim();
               product.Add(folder + std::string(event.head), Engine::AssetKind::Sound,
                           Bytes(sheet.Finish(effectPeak)));
             }
           }}};
}

std::vector<Job> PlanMusic(const Source& source, const Content&) {
  return {{Digest({source.path, source.file, source.digest}), [&source](Product& product) {
             const Tree tree(source.file, source.bytes);
             product.Add(source.path, Engine::AssetKind::Music, Engine::PackMusic(Piece(tree).Make()));
           }}};
}

}  // namespace Pack
