/*
 * Turns text descriptions of sounds and music into 16-bit samples. The two Plan functions only
 * return jobs; parsing and synthesis happen when a job runs, and the job refers to its Source,
 * which must still exist then. For sounds, each event with lines below it gets a Recording of its
 * own, which AddSoundLine fills in the order of the lines. For music, a MusicPiece first reads all
 * settings, voices and parts, and Render then plays the parts one after another into a single
 * Recording.
 */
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

constexpr float maxEffectSeconds = 6;  // the rest is cut off
constexpr float effectPeak = 0.7f, musicPeak = 0.6f;

// Copies the samples as they lie in memory, so the bytes have the byte order of the machine that
// packs.
std::vector<std::byte> ToBytes(const std::vector<std::int16_t>& samples) {
  const auto bytes = std::as_bytes(std::span(samples));
  return {bytes.begin(), bytes.end()};
}

// The number must fill the whole text: "1.5s" fails because parsing stops before the "s", and an
// empty text fails too. A leading plus sign isn't accepted either.
float ParseNumber(std::string_view text, const Tree& tree, int line) {
  float number = 0;
  const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (fault != std::errc() || end != text.data() + text.size())
    tree.Fail(line, "expected a number, got \"" + std::string(text) + '"');
  return number;
}

/// Removes the plain words after the line's head, and returns them. The line keeps its key=value pairs.
std::vector<std::string_view> RemoveWords(Tree::Line& line) {
  // A plain word is a pair with an empty key: of "440>220 0.5 gain=0.3", the first two are
  // returned and gain stays.
  std::vector<std::string_view> words;
  std::erase_if(line.pairs, [&](const Tree::Pair& pair) {
    if (pair.key.empty()) words.push_back(pair.value);
    return pair.key.empty();
  });
  return words;
}

// Doesn't check the name, as the callers allow different ones: a voice may also be "drums", a tone
// may not.
std::string_view ReadWave(Fields& fields, std::string_view usualWave) {
  std::string_view wave = usualWave;
  fields.Read("wave", wave);
  return wave;
}

/// Adds the tone or noise of this line to the recording. A line "room" adds reverberation to what is already
/// there. `seed` makes each noise different.
void AddSoundLine(Recording& recording, const Tree& tree, Tree::Line line, std::uint32_t seed) {
  // `line` is a copy, so the tree keeps its words. They are removed before Fields gets the line,
  // which leaves it only the key=value pairs.
  const auto values = RemoveWords(line);
  Fields fields(tree, line);
  auto expectValues = [&](std::size_t count) {
    if (values.size() != count)
      fields.Fail(std::string(line.head) + ": expected " + std::to_string(count) +
                  (count > 1 ? " values" : " value") + ", got " + std::to_string(values.size()));
  };
  if (line.head == "tone") {
    expectValues(2);
    Tone tone;
    // "440>220" glides from 440 to 220. Without an arrow, find returns npos, so substr takes the
    // whole text as `from`, and `to` keeps its default. "440>" fails, as the text after the arrow
    // is empty.
    const auto arrow = values[0].find('>');
    tone.from = ParseNumber(values[0].substr(0, arrow), tree, line.number);
    if (arrow != values[0].npos) tone.to = ParseNumber(values[0].substr(arrow + 1), tree, line.number);
    tone.length = ParseNumber(values[1], tree, line.number);
    fields.Read("at", tone.start);
    fields.Read("gain", tone.gain);
    fields.Read("pan", tone.pan);
    fields.Read("attack", tone.attack);
    tone.wave = ReadWave(fields, "sine");
    if (!IsWave(tone.wave)) fields.Fail("unknown wave \"" + std::string(tone.wave) + '"');
    if (tone.from <= 0 || tone.length <= 0) fields.Fail("pitch and length must be above 0");
    // Comes after the last Read, so that only keys that nothing asked for are rejected.
    fields.RejectUnknown();
    AddTone(recording, tone);
  } else if (line.head == "noise") {
    expectValues(1);
    Noise noise;
    noise.length = ParseNumber(values[0], tree, line.number);
    noise.seed = seed;
    fields.Read("at", noise.start);
    fields.Read("gain", noise.gain);
    fields.Read("pan", noise.pan);
    fields.Read("low", noise.low);
    fields.Read("high", noise.high);
    fields.Read("attack", noise.attack);
    fields.RejectUnknown();
    AddNoise(recording, noise);
  } else if (line.head == "room") {
    expectValues(1);
    fields.RejectUnknown();
    recording.Reverberate(ParseNumber(values[0], tree, line.number));
  } else {
    fields.Fail("expected tone, noise or room, got \"" + std::string(line.head) + '"');
  }
}

/// Returns the frequency of a note such as "C4", "F#3" or "Bb5" in hertz; 0 when the text isn't a note.
float PitchOfNote(std::string_view note) {
  // The position of a letter is its number of semitones above C: C is 0, E is 4, F is 5 and B is
  // 11. Since the blanks can be found as well, a blank as the note's letter is refused separately.
  constexpr std::string_view octave = "C D EF G A B";  // a blank for each black key
  if (note.size() < 2) return 0;
  const auto semitone = octave.find(note[0]);
  if (semitone == octave.npos || note[0] == ' ') return 0;
  int key = static_cast<int>(semitone);
  const bool isSharp = note[1] == '#', isFlat = note[1] == 'b';
  if (isSharp) ++key;
  if (isFlat) --key;
  // Exactly one digit from 0 to 8 must remain, so "C", "C#" and "C10" give 0.
  const std::string_view number = note.substr(isSharp || isFlat ? 2 : 1);
  if (number.size() != 1 || number[0] < '0' || number[0] > '8') return 0;
  // A4 is 9 + 5 * 12 = 69, which gives 440 Hz. Bb5 is 10 + 6 * 12 = 82, 13 semitones higher, about
  // 932 Hz. Cb4 needs no special case: -1 + 60 = 59 is the key of B3.
  key += (number[0] - '0' + 1) * 12;
  constexpr int keyOfA4 = 69;  // as MIDI counts them
  return 440 * std::pow(2.f, float(key - keyOfA4) / 12);
}

// How all notes of one voice sound. AddVoice multiplies the gain by the loudness of each step.
struct Voice {
  std::string_view wave;
  float gain = 0.4f, pan = 0, attack = 0.006f;
};

/// Reads how a voice of a piece of music sounds. Its usual instrument is a marimba.
Voice ReadVoice(Fields& fields) {
  Voice voice;
  voice.wave = ReadWave(fields, "marimba");
  // "drums" isn't a wave of the synthesizer. AddNote catches it and calls AddDrum, which takes
  // only the pan and the gain from the voice.
  if (voice.wave != "drums" && !IsWave(voice.wave))
    fields.Fail("unknown wave \"" + std::string(voice.wave) + '"');
  fields.Read("gain", voice.gain);
  fields.Read("pan", voice.pan);
  fields.Read("attack", voice.attack);
  return voice;
}

/// A .music file: reads it, and then plays it into a recording.
class MusicPiece {
 public:
  // Names aren't resolved here, so "play" may stand above the parts it lists, and a part above its
  // voices. If a name or keyword is repeated, the later line wins.
  explicit MusicPiece(const Tree& tree) : tree(tree) {
    for (const Tree::Line& original : tree.Lines()) {
      Tree::Line line = original;
      const auto words = RemoveWords(line);
      Fields fields(tree, line);
      // Only "play" takes any number of words; if it has none, the check after the loop fails.
      if (line.head != "play" && words.size() != 1)
        fields.Fail(std::string(line.head) + ": expected 1 value, got " + std::to_string(words.size()));
      if (line.head == "tempo") {
        const float tempo = ParseNumber(words[0], tree, line.number);
        fields.Read("steps", stepsPerBeat);
        if (tempo <= 0 || stepsPerBeat <= 0) fields.Fail("tempo and steps must be above 0");
        // 60 / tempo is the length of a beat in seconds. Tempo 120 with steps=2 gives 60 / 120 / 2
        // = 0.25 seconds for a step.
        stepSeconds = 60 / tempo / float(stepsPerBeat);
      } else if (line.head == "voice") {
        voices[words[0]] = ReadVoice(fields);
      } else if (line.head == "part") {
        // Must point to the tree's own line, as the copy `line` ends with this round of the loop.
        parts[words[0]] = &original;
      } else if (line.head == "play") {
        playedParts = words;
        playLine = line.number;
      } else if (line.head == "room") {
        reverberation = ParseNumber(words[0], tree, line.number);
      } else {
        fields.Fail("unknown keyword \"" + std::string(line.head) + '"');
      }
      fields.RejectUnknown();
    }
    if (playedParts.empty()) tree.Fail(1, "missing line \"play\" with the parts of the piece");
  }

  std::vector<std::int16_t> Render() {
    // A first pass over the parts, since the Recording needs its full length at the start. It also
    // finds unknown parts and voices of unequal length before anything is played. A part that is
    // listed twice counts twice.
    std::size_t totalSteps = 0;
    for (auto name : playedParts) totalSteps += CountSteps(FindPart(name));
    Recording recording(float(totalSteps) * stepSeconds, /*loop=*/true);
    std::size_t step = 0;
    for (auto name : playedParts) {
      const Tree::Line& part = FindPart(name);
      for (auto& line : part.children) AddVoice(recording, line, step);
      // Moves on by the same count as in the first pass, so the parts follow each other without
      // gaps and fill the recording exactly.
      step += CountSteps(part);
    }
    // Has to follow the last part, or the notes added afterwards would get no reverberation.
    recording.Reverberate(reverberation);
    return recording.ToPcm16(musicPeak);
  }

 private:
  const Tree::Line& FindPart(std::string_view name) {
    const auto found = parts.find(name);
    if (found == parts.end()) tree.Fail(playLine, "unknown part \"" + std::string(name) + '"');
    return *found->second;
  }
  // Bar lines are only for the reader and take no time: "C4 - | E4 ." has four steps.
  static std::vector<std::string_view> NotesOf(const Tree::Line& line) {
    std::vector<std::string_view> notes;
    for (auto& pair : line.pairs)
      if (pair.value != "|") notes.push_back(pair.value);
    return notes;
  }
  /// Returns how many steps a part has. Fails when its voices differ in length.
  std::size_t CountSteps(const Tree::Line& part) {
    std::size_t steps = 0;
    for (auto& line : part.children) {
      const std::size_t stepsOfVoice = NotesOf(line).size();
      // Zero means that no length is known yet, so there is nothing to compare with.
      if (steps && stepsOfVoice != steps)
        tree.Fail(line.number, std::string(line.head) + " has " + std::to_string(stepsOfVoice) +
                                   " steps, but the voice above has " + std::to_string(steps));
      steps = stepsOfVoice;
    }
    // Catches a part without voices as well as one whose voices have no notes.
    if (!steps) tree.Fail(part.number, "the part is empty");
    return steps;
  }

  // `firstStep` is where the part begins in the piece. Times are counted from the start of the
  // piece, but `i` counts from the start of the part.
  void AddVoice(Recording& recording, const Tree::Line& line, std::size_t firstStep) {
    const auto found = voices.find(line.head);
    if (found == voices.end()) tree.Fail(line.number, "unknown voice \"" + std::string(line.head) + '"');
    const Voice& voice = found->second;
    const auto notes = NotesOf(line);
    for (std::size_t i = 0; i < notes.size(); ++i) {
      // A "." is silence. A "-" prolongs the note before it, which has already counted it below;
      // after a "." or at the start of a part it is silent too.
      if (notes[i] == "." || notes[i] == "-") continue;
      // In "C4 - - E4" with steps of 0.3 seconds, C4 holds 3 steps, or 0.9 seconds, and E4 starts
      // at 0.9. A note can't be held into the next part, as the count ends with this line.
      std::size_t heldSteps = 1;
      while (i + heldSteps < notes.size() && notes[i + heldSteps] == "-") ++heldSteps;
      // The accents below restart with each part and assume four beats in a bar. With 2 steps per
      // beat, steps 0 and 8 get 1, steps 2, 4 and 6 get 0.9, and odd steps 0.78. The sine scales
      // this by 0.88 to 1; it depends only on the step, so a piece sounds the same each time it is
      // made.
      const float start = float(firstStep + i) * stepSeconds, length = float(heldSteps) * stepSeconds;
      // The first note of a bar is the loudest. The loudness also varies a little from note to note.
      const float loudness = (i % (std::size_t(stepsPerBeat) * 4) == 0 ? 1.f
                              : i % std::size_t(stepsPerBeat) == 0     ? 0.9f
                                                                       : 0.78f) *
                             (0.94f + 0.06f * std::sin(float(i * 7 + firstStep)));
      // "C4+E4" is split into notes that start together, each with the full gain. First noteEnd is
      // 2 and three characters go, the plus included. Then no plus is left, so noteEnd is the size
      // of "E4", and the limit in remove_prefix keeps it from going past the end.
      std::string_view chord = notes[i];
      while (!chord.empty()) {
        const auto noteEnd = std::min(chord.find('+'), chord.size());
        AddNote(recording, voice, chord.substr(0, noteEnd), start, length, voice.gain * loudness,
                line.number);
        chord.remove_prefix(std::min(noteEnd + 1, chord.size()));
      }
    }
  }

  /// Adds one note or drum beat.
  void AddNote(Recording& recording, const Voice& voice, std::string_view note, float start, float length,
               float gain, int line) {
    // The length isn't passed on, as each drum has a fixed one: a "-" after a beat doesn't prolong
    // it.
    if (voice.wave == "drums") return AddDrum(recording, voice.pan, note, start, gain, line);
    const float pitch = PitchOfNote(note);
    // Zero can only mean a bad note, as the formula for the pitch gives positive numbers.
    if (pitch == 0)
      tree.Fail(line, "expected a note such as C4, F#3 or Bb5, got \"" + std::string(note) + '"');
    AddTone(recording, {.from = pitch,
                        .start = start,
                        .length = length * 0.95f,  // so that two equal notes don't merge
                        .gain = gain,
                        .pan = voice.pan,
                        .attack = voice.attack,
                        .wave = voice.wave});
  }

  void AddDrum(Recording& recording, float pan, std::string_view drum, float start, float gain, int line) {
    constexpr float click = 0.001f;  // an attack so short that the beat sounds hard
    // The start in milliseconds, so 1.5 seconds gives 1500. Beats at different times get different
    // noise, yet the same piece gives the same samples again.
    const auto seed = static_cast<std::uint32_t>(start * 1000);
    if (drum == "k") {
      // The fast fall in pitch is what makes a plain tone sound like a struck drum.
      AddTone(recording, {.from = 120,
                          .to = 46,
                          .start = start,
                          .length = 0.11f,
                          .gain = gain * 1.5f,
                          .pan = pan,
                          .attack = 0.002f});
    } else if (drum == "s") {
      // This beat has two layers with the same start: noise for the rattle, and a shorter falling
      // tone for the body.
      AddNoise(recording, {.start = start,
                           .length = 0.14f,
                           .gain = gain * 0.8f,
                           .pan = pan,
                           .low = 700,
                           .high = 5000,
                           .attack = click,
                           .seed = seed});
      AddTone(recording, {.from = 210,
                          .to = 160,
                          .start = start,
                          .length = 0.05f,
                          .gain = gain * 0.5f,
                          .pan = pan,
                          .attack = click});
    } else if (drum == "h") {
      // Sits 0.2 to one side of the voice's pan, and the drum "b" 0.2 to the other, so the two are
      // heard apart.
      AddNoise(recording, {.start = start,
                           .length = 0.045f,
                           .gain = gain * 0.45f,
                           .pan = pan + 0.2f,
                           .low = 5000,
                           .high = 14000,
                           .attack = click,
                           .seed = seed});
    } else if (drum == "b") {
      AddTone(recording, {.from = 740,
                          .to = 700,
                          .start = start,
                          .length = 0.03f,
                          .gain = gain * 0.7f,
                          .pan = pan - 0.2f,
                          .attack = click,
                          .wave = "marimba"});
    } else {
      tree.Fail(line, "expected the drum k, s, h or b, got \"" + std::string(drum) + '"');
    }
  }

  // Not owned; the tree must outlive the piece, as `parts` points to its lines.
  const Tree& tree;
  // stepsPerBeat must stay above 0, because AddVoice takes remainders by it.
  int stepsPerBeat = 2, playLine = 1;
  // For a piece without a "tempo" line. 0.3 seconds fits 2 steps per beat at tempo 100, so change
  // the two defaults together.
  float stepSeconds = 0.3f, reverberation = 0.2f;
  std::map<std::string_view, Voice> voices;
  std::map<std::string_view, const Tree::Line*> parts;
  std::vector<std::string_view> playedParts;
};

}  // namespace

std::vector<Job> PlanSounds(const Source& source, const Content&) {
  // Keeps the slash: "a/b" gives "a/". For a path without a slash, npos + 1 wraps to 0, which
  // gives an empty folder.
  const std::string folder = source.path.substr(0, source.path.rfind('/') + 1);
  // The key includes the path, as the names of the products depend on it. `folder` is captured by
  // value because it ends with this function.
  return {{Digest({source.path, source.file, source.digest}), [&source, folder](Product& product) {
             const Tree tree(source.file, source.bytes);
             std::uint32_t seed = 1;  // another one for each line, so that no two noises are the same
             for (auto& event : tree.Lines()) {
               // An event without sounds of its own may stop others, or start music.
               if (event.children.empty()) continue;
               Recording recording(maxEffectSeconds);
               // The seed also advances for tones and rooms, and runs on across events. Inserting
               // a line therefore changes the noises of all lines after it.
               for (auto& line : event.children) AddSoundLine(recording, tree, line, seed++);
               // Waits for the last line, as any line may still add sound later in the recording.
               recording.Trim();
               product.Add(folder + std::string(event.head), Engine::AssetKind::Sound,
                           ToBytes(recording.ToPcm16(effectPeak)));
             }
           }}};
}

std::vector<Job> PlanMusic(const Source& source, const Content&) {
  // One job makes one asset under the source's own path. The tree is a local of the job, so it
  // outlives the temporary MusicPiece that refers to it.
  return {{Digest({source.path, source.file, source.digest}), [&source](Product& product) {
             const Tree tree(source.file, source.bytes);
             product.Add(source.path, Engine::AssetKind::Music, Engine::PackMusic(MusicPiece(tree).Render()));
           }}};
}

}  // namespace Pack
