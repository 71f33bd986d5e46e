// Animates an object and its descendants. Code plays the clips by name.
#pragma once
#include "engine/animate/playback.h"
#include "engine/assets/asset.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// Clips and skins for one kind of object, such as a pet. A clip is written as in clip.h.
///
///   +SkeletonClips
///     clip idle
///       Wing turn 0=0 0.2=30 0.4=0
///     skin red                         besides "default", which is the template's look
///       Body sprite=bubbles/bee-red
class SkeletonClips : public Resource {
 public:
  static void Describe(Description<SkeletonClips>& d) { d.Base<Resource>(); }
  Engine::Clips& Clips() const { return clips; }
  Engine::Clips& Skins() const { return skins; }

 protected:
  void ReadLine(const Tree::Line& line, const ReadContext& context) override;

 private:
  mutable Engine::Clips clips, skins;  // mutable, as ClipBinding stores types in them
};

/// Animates its object and all descendants. When a clip ends, they keep their pose.
class Skeleton : public Behaviour {
 public:
  static void Describe(Description<Skeleton>& d) {
    d.Base<Behaviour>().Fields<&Skeleton::clips, &Skeleton::timeScale, &Skeleton::clearWhenOff>();
  }

  /// Plays this clip instead of the current one. Returns its length in seconds at normal speed, or 0 for an
  /// unknown clip.
  float Play(std::string_view clip, bool loop = false);
  void SetTimeScale(float value) { timeScale = value; }
  /// Stops the clip; all parts stay where they are.
  void Clear();
  /// Puts all parts back as the template has them, in the present skin.
  void SetupPose();
  /// Sets whether disabling the skeleton also stops its clip and resets its pose.
  void SetClearWhenOff(bool value) { clearWhenOff = value; }

  /// The first skin is "default".
  std::size_t SkinCount() const;
  std::string_view SkinName(std::size_t index) const;
  void SetSkin(std::string_view name);

  struct ClipState {
    bool enabled = false;  // is playing
    float normalisedTime = 0, weight = 0, speed = 1;
  };
  /// Returns how far the clip has been played. A clip that isn't the current one counts as not started.
  ClipState State(std::string_view clip) const;

  const Asset<SkeletonClips>& GetClips() const { return clips; }

  void Created() override { BindClips(); }
  void Enabled() override;
  void Disabled() override;

 private:
  friend class Animation;
  void Step(double seconds);
  void ApplyPose();
  void ApplySkin();
  void BindClips();

  Asset<SkeletonClips> clips;
  float timeScale = 1;
  bool clearWhenOff = false;
  ClipBinding clipBinding, skinBinding;
  const Clip* currentSkin = nullptr;  // null: the default skin
  ClipPlayback playback;
  std::uint32_t playCount = 0;  // calls of Play and Clear
  bool isListed = false;        // in the list of Animation
};

}  // namespace Engine
