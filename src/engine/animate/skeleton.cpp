#include "engine/animate/skeleton.h"

#include "engine/animate/animation.h"
#include "engine/base/log.h"

namespace Engine {

ENGINE_REGISTER(SkeletonClips, Skeleton);

void SkeletonClips::ReadLine(const Tree::Line& line, const ReadContext& context) {
  if (!line.pairs.empty()) context.Fail("expected only clips and skins");
  for (auto& child : line.children) {
    if (child.head == "clip")
      clips.ReadClip(child, context.tree);
    else if (child.head == "skin")
      skins.ReadSkin(child, context.tree);
    else
      context.tree.Fail(child.number, "expected a clip or skin");
  }
  for (auto& clip : clips.All())
    if (clip->loop)
      context.tree.Fail(clip->line,
                        "a skeleton's clip can't set loop: the code that plays it chooses whether it loops");
  if (const Clip* skin = skins.Find("default"))
    context.tree.Fail(skin->line, "\"default\" is already the name of the template's own look");
}

/// Finds what the clips and skins change, and remembers its present state as the setup pose. Does nothing if
/// that was done before.
void Skeleton::BindClips() {
  if (!clips || clipBinding.IsBound()) return;
  clipBinding.Bind(clips->Clips(), Object());
  clipBinding.StoreSetupPose();
  skinBinding.Bind(clips->Skins(), Object());
  skinBinding.StoreSetupPose();
}

void Skeleton::Enabled() {
  Animation::Add(*this);
  ApplyPose();
}

void Skeleton::Disabled() {
  if (!clearWhenOff) return;
  Clear();
  SetupPose();
}

float Skeleton::Play(std::string_view name, bool loop) {
  BindClips();
  const Clip* clip = clips ? clips->Clips().Find(name) : nullptr;
  if (!clip) {
    Log::Error(LogName() + ": unknown clip \"" + std::string(name) + '"');
    return 0;
  }
  // If an event of the old clip has called this function, the old clip's Step is still running. This ends it.
  ++playCount;
  playback = {clip, loop};
  clipBinding.WriteAllInNextPose();  // as other code may have changed some values
  return clip->length;
}

void Skeleton::Clear() {
  ++playCount;
  playback = {};
}

void Skeleton::SetupPose() {
  BindClips();
  if (!clips) return;
  clipBinding.RestoreSetupPose();
  ApplySkin();
}

/// Undoes the last skin first, as the new one may leave some parts unchanged.
void Skeleton::ApplySkin() {
  skinBinding.RestoreSetupPose();
  if (currentSkin) skinBinding.ApplyPose(*currentSkin, /*time=*/0);
}

std::size_t Skeleton::SkinCount() const { return clips ? clips->Skins().All().size() + 1 : 1; }

std::string_view Skeleton::SkinName(std::size_t index) const {
  Require(index < SkinCount(), "skin index out of range");
  return index ? std::string_view(clips->Skins().All()[index - 1]->name) : "default";
}

void Skeleton::SetSkin(std::string_view name) {
  BindClips();
  const Clip* skin = clips ? clips->Skins().Find(name) : nullptr;
  // "default" is the template's own look, without a skin.
  if (!skin && name != "default")
    return Log::Error(LogName() + ": unknown skin \"" + std::string(name) + '"');
  currentSkin = skin;
  if (clips) ApplySkin();
}

Skeleton::ClipState Skeleton::State(std::string_view name) const {
  const Clip* clip = clips ? clips->Clips().Find(name) : nullptr;
  ClipState state;
  state.speed = timeScale;
  if (!clip || clip != playback.clip) return state;
  state.normalisedTime = static_cast<float>(playback.time / static_cast<double>(clip->length));
  state.enabled = playback.loop || state.normalisedTime < 1;
  state.weight = state.enabled ? 1 : 0;  // a skeleton never blends two clips
  return state;
}

void Skeleton::Step(double seconds) {
  if (!playback.clip) return;
  // State().enabled becomes false at the end of a clip that doesn't loop.
  const bool hasEnded = playback.hasBegun && !State(playback.clip->name).enabled;
  if (hasEnded) return;
  // A new clip shows its first pose, so no time passes in its first step.
  const double passed = playback.hasBegun ? seconds * static_cast<double>(timeScale) : 0;
  // Advance calls the clip's events. One of them may play another clip or destroy this skeleton.
  const auto isStillPlaying = [this, oldPlayCount = playCount] {
    return Alive() && playCount == oldPlayCount;
  };
  if (playback.Advance(playback.time + passed, clipBinding, isStillPlaying)) ApplyPose();
}

void Skeleton::ApplyPose() {
  if (playback.clip) clipBinding.ApplyPose(*playback.clip, playback.TimeInClip());
}

}  // namespace Engine
