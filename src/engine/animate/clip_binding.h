// Binds the tracks of clips to the fields of one object tree.
#pragma once
#include "engine/animate/clip.h"
#include "engine/animate/material_values.h"
#include "engine/scene/scene_object.h"

namespace Engine {

class ClipBinding {
 public:
  using Report = std::function<void(const std::string& mistake)>;

  /// Finds the objects and fields that the clips animate. Passes mistakes to `report`, or else to the log.
  void Bind(Clips& clips, SceneObject& root, const Report& report = nullptr);
  bool IsBound() const { return root != nullptr; }

  /// Writes the clip's values at `time`. A `blend` below 1 mixes them with the values from StoreBlendStart().
  void ApplyPose(const Clip& clip, float time, float blend = 1);
  void StoreBlendStart();
  /// Makes the next ApplyPose write all values, even sprites, texts and flags that haven't changed.
  void WriteAllInNextPose();

  /// Remembers the object's present values as its setup pose.
  void StoreSetupPose();
  void RestoreSetupPose();

  /// Calls the event's operation on each behaviour that has it. With `report`, only checks the event, and
  /// passes mistakes to `report` instead of the log.
  void CallEvent(const Clip::Event& event, const Report& report = nullptr);

 private:
  enum class Kind : std::uint8_t { Numbers, Discrete, ObjectActive, BehaviourEnabled, MaterialValue };
  /// Where an entry of Clips::Values() is written.
  struct Target {
    Ref<Tracked> owner;                  // the object or behaviour; null if it wasn't found
    void* address = nullptr;             // of the field, or of the renderer's IMaterialValues
    void (*onChanged)(void*) = nullptr;  // called with `owner` after its field was written
    const void* lastWritten = nullptr;   // the value that WriteDiscrete wrote last
    int materialValueId = 0;
    Kind kind = Kind::Numbers;
    std::array<float, 4> blendStart{};  // from StoreBlendStart()
    bool HasNumbers() const { return kind == Kind::Numbers || kind == Kind::MaterialValue; }
  };
  struct SetupValue {
    std::array<float, 4> numbers{};
    std::shared_ptr<void> discrete;  // null if the value consists of numbers
  };

  SceneObject* FindObject(std::string_view path, int line) const;
  void BindValue(std::size_t valueIndex, SceneObject& object);
  Behaviour* FindBehaviourWithField(SceneObject& object, const Clips::Value& value) const;
  bool BindToLastField(std::size_t valueIndex, SceneObject& object);
  bool BindActiveOrMaterialValue(std::size_t valueIndex, SceneObject& object);
  void BindField(std::size_t valueIndex, Tracked& owner, const ClassInfo& info, const Field& field);
  bool BindMaterialValue(std::size_t valueIndex, Behaviour& renderer);
  void SetType(std::size_t valueIndex, const ValueType& type);
  void CallOperations(SceneObject& object, const Clip::Event& event, const Report& report);
  const void* ParsedArgument(const Clip::Event& event, const Operation& operation) const;
  /// Throws ContentError with the line of the clip's file.
  [[noreturn]] void Fail(int line, const std::string& mistake) const;

  void ReadNumbers(const Target& target, std::size_t valueIndex, float* numbers) const;
  bool WriteNumbers(const Target& target, std::size_t valueIndex, const float* numbers, int count);
  bool WriteDiscrete(Target& target, const ValueType& type, const void* value);
  bool WriteTrack(const Clip::Track& track, float time, float blend);
  static std::shared_ptr<void> CopyDiscrete(const Target& target, const ValueType& type);
  static void CallOnChanged(const Target& target);

  Clips* clips = nullptr;
  SceneObject* root = nullptr;
  std::vector<Target> targets;  // one for each entry of Clips::Values()
  std::vector<SetupValue> setupPose;
};

}  // namespace Engine
