// Clips: how fields change over time, and which functions are called on the way.
//
//   clip Hurt length=0.3 loop=yes                        without a length: up to the last key or event
//     Panel scale 0=1 0.06=1.15 0.3=1 ease=[out spring]  one ease, or one for each gap between two keys
//     Panel/Icon+Image colour.a 0=0.7 0.3=1              +Image: needed if several components have this field
//     Panel/Zzz active 0=no 0.2=yes                      what can't be blended jumps from key to key
//     Body _FadeLine 0=0 0.3=1                           a value of the renderer's material
//     event 0.3 OnAnimationEnded                         called on the object that plays the clip
//     event 0.3 ..:Close                                 called on that object's parent
//   clip Wave from=Rest                                  copies the tracks of Rest that Wave lacks
#pragma once
#include "engine/animate/ease.h"
#include "engine/describe/description.h"

namespace Engine {

struct Clip {
  /// The keys of one animated value. Its type is known once the track is bound to an object.
  struct Track {
    std::size_t valueIndex = 0;  // in Clips::Values
    std::vector<float> times;
    std::vector<Ease> eases;
    std::vector<std::string> texts;  // the value at each key, as in content
    int line = 0;
    int numbersPerKey = 0;  // 0 if the type can't be blended
    std::vector<float> numbers;
    std::vector<std::shared_ptr<const void>> discreteValues;  // for types that can't be blended

    void Interpolate(float time, float* result) const;
    const void* DiscreteValueAt(float time) const { return discreteValues[KeyIndexAt(time)].get(); }

   private:
    std::size_t KeyIndexAt(float time) const;
  };
  struct Event {
    float time = 0;
    std::string path = ".", operation, argument;
    bool hasArgument = false;
    int line = 0;
    struct ParsedArgument {
      const ValueType* type = nullptr;
      std::shared_ptr<const void> value;
    };
    mutable ParsedArgument cachedArgument;  // empty until the first call parses `argument`
    mutable bool hasLoggedMistake = false;
  };

  std::string name;
  float length = 1;
  bool loop = false;
  const Clip* baseClip = nullptr;  // an earlier clip, whose tracks this one inherits
  std::vector<Track> tracks;
  std::vector<Event> events;  // in order of their times
  int line = 0;
};

/// The clips of one state machine or Skeleton, and the values that they animate.
class Clips {
 public:
  struct Value {
    std::string path, component, field;
    static constexpr int allNumbers = -1;
    int numberIndex = allNumbers;  // which number of a vector or colour is animated, such as 2 for .z
    char numberName = 0;           // as in content, where the last number is .w or .a
    int line = 0;
    const ValueType* type = nullptr;  // null until the value is bound to an object
    bool hasLoggedMistake = false;
    // Where ClipBinding last found the field. It looks there first, to save time.
    const ClassInfo* lastClass = nullptr;
    const Field* lastField = nullptr;
    /// Which numbers of the field are animated. Only for bound values that consist of numbers.
    int FirstNumber() const { return std::max(numberIndex, 0); }
    int NumberCount() const { return numberIndex == allNumbers ? type->floatCount : 1; }
    bool Covers(const Value& other) const {
      return path == other.path && component == other.component && field == other.field &&
             (numberIndex == allNumbers || numberIndex == other.numberIndex);
    }
  };

  /// Reads a line such as "clip Hurt length=0.3", with its tracks and events.
  void ReadClip(const Tree::Line& line, const Tree& tree);
  /// Reads "skin red", with lines such as "Body sprite=bubbles/red", as a clip. Its values have a single
  /// key, at 0 s.
  void ReadSkin(const Tree::Line& line, const Tree& tree);

  const Clip* Find(std::string_view name) const;
  const std::vector<std::unique_ptr<Clip>>& All() const { return clips; }
  const std::vector<Value>& Values() const { return values; }
  /// Content file, for reports of mistakes.
  const std::string& File() const { return file; }
  /// Returns "file:line: ", for reports of mistakes.
  std::string Location(int line) const { return file + ':' + std::to_string(line) + ": "; }

 private:
  friend class ClipBinding;
  Clip& AddClip(const Tree::Line& line, const Tree& tree);
  std::size_t FindOrAddValue(std::string_view target, std::string_view fieldAndNumber, int line,
                             const Tree& tree);
  static void InheritTracks(Clip& clip);
  static void UpdateLength(Clip& clip, const Tree& tree);
  void ReadTrack(Clip& clip, const Tree::Line& line, const Tree& tree);
  void ReadEvent(Clip& clip, const Tree::Line& line, const Tree& tree);
  /// Called when a value is bound to an object for the first time, as only then its type is known. Converts
  /// the texts of its keys to this type. Throws ContentError.
  void SetType(std::size_t valueIndex, const ValueType& type);
  static void ParseKeys(Clip::Track& track, const Value& value, const ValueType& type,
                        const ReadContext& context);

  std::string file;
  std::vector<std::unique_ptr<Clip>> clips;
  std::vector<Value> values;
};

}  // namespace Engine
