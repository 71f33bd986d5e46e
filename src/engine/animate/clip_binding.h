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
  bool Bound() const { return root != nullptr; }

  /// Writes the clip's values at `time`. A `mix` below 1 blends them with the values from Remember().
  void Pose(const Clip& clip, float time, float mix = 1);
  void Remember();
  /// Makes the next Pose write all values, even sprites, texts and flags that haven't changed.
  void Forget();

  /// Remembers the object's present values as its setup pose.
  void KeepSetup();
  void Restore(const Clip* moves = nullptr);  // with a clip, only the values that it moves

  /// Calls the event's operation on each behaviour that has it.
  void Call(const Clip::Event& event, const Report& check = nullptr);

 private:
  enum class How : std::uint8_t { Floats, Thing, Active, Enabled, Material };
  struct Target {
    Ref<Tracked> owner;
    void* at = nullptr;                  // the field, or the renderer's IMaterialValues
    void (*onChanged)(void*) = nullptr;  // called with `owner` after its field was written
    const void* shown = nullptr;         // the value that WriteThing wrote last
    int id = 0;                          // of a material value
    How how = How::Floats;
    std::array<float, 4> before{};  // from Remember(), for blending
  };
  struct Setup {
    std::array<float, 4> numbers{};
    std::shared_ptr<void> thing;
  };

  // These three return an error text, which is empty on success. Wrong keys throw ContentError.
  std::string Find(std::size_t value, SceneObject& object);
  std::string Take(std::size_t value, Tracked& owner, const ClassInfo& info, const Field& field);
  std::string SetType(std::size_t value, const ValueType& type);
  /// Binds a value of the renderer's material. Returns false if the material has no such value.
  bool TakeMaterial(std::size_t value, Behaviour& renderer);

  void Read(const Target& target, std::size_t value, float* to) const;
  // These two return whether the caller must call Changed.
  bool Write(const Target& target, std::size_t value, const float* from, int floats);
  bool WriteThing(Target& target, const ValueType& type, const void* thing);
  static void Changed(const Target& target);

  Clips* clips = nullptr;
  SceneObject* root = nullptr;
  std::vector<Target> targets;  // one for each entry of Clips::Values()
  std::vector<Setup> setup;
};

}  // namespace Engine
