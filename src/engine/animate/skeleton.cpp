#include "engine/animate/skeleton.h"

#include "engine/animate/animation.h"
#include "engine/base/log.h"

namespace Engine {

ENGINE_REGISTER(SkeletonClips, Skeleton);

void SkeletonClips::ReadLine(const Tree::Line& line, const ReadContext& context) {
  if (!line.pairs.empty()) context.Fail("expected only clips and skins");
  for (auto& l : line.children) {
    if (l.head == "clip")
      clips.ReadClip(l, context.tree);
    else if (l.head == "skin")
      skins.ReadSkin(l, context.tree);
    else
      context.tree.Fail(l.number, "expected a clip or skin");
  }
  for (auto& clip : clips.All())
    if (clip->loop)
      context.tree.Fail(clip->line, "a skeleton's clip can't have loop: the code that plays it does");
  if (const Clip* own = skins.Find("default"))
    context.tree.Fail(own->line, "\"default\" is already the name of the template's own look");
}

void Skeleton::Bind() {
  if (!clips || bones.Bound()) return;
  bones.Bind(clips->Clips(), Object());
  bones.KeepSetup();
  skin.Bind(clips->Skins(), Object());
  skin.KeepSetup();
}

void Skeleton::Enabled() {
  Animation::Add(*this);
  Pose();
}

void Skeleton::Disabled() {
  if (!clearWhenOff) return;
  Clear();
  SetupPose();
}

float Skeleton::Play(std::string_view name, bool loop) {
  Bind();
  const Clip* clip = clips ? clips->Clips().Find(name) : nullptr;
  if (!clip) {
    Log::Error(Where() + ": unknown clip \"" + std::string(name) + '"');
    return 0;
  }
  ++revision;
  play = {clip, loop};
  bones.Forget();
  return clip->length;
}

void Skeleton::Clear() {
  ++revision;
  play = {};
}

void Skeleton::SetupPose() {
  Bind();
  if (!clips) return;
  bones.Restore();
  skin.Restore();
  if (worn) skin.Pose(*worn, 0);
}

std::size_t Skeleton::SkinCount() const { return clips ? clips->Skins().All().size() + 1 : 1; }

std::string_view Skeleton::SkinName(std::size_t index) const {
  Require(index < SkinCount(), "skin index out of range");
  return index ? std::string_view(clips->Skins().All()[index - 1]->name) : "default";
}

void Skeleton::SetSkin(std::string_view name) {
  Bind();
  const Clip* other = clips ? clips->Skins().Find(name) : nullptr;
  if (!other && name != "default") return Log::Error(Where() + ": unknown skin \"" + std::string(name) + '"');
  worn = other;
  if (!clips) return;
  skin.Restore();
  if (worn) skin.Pose(*worn, 0);
}

Skeleton::ClipState Skeleton::State(std::string_view name) const {
  const Clip* clip = clips ? clips->Clips().Find(name) : nullptr;
  ClipState state;
  state.speed = timeScale;
  if (!clip || clip != play.clip) return state;
  state.normalisedTime = static_cast<float>(play.time / static_cast<double>(clip->length));
  state.enabled = play.loop || state.normalisedTime < 1;
  state.weight = state.enabled ? 1 : 0;
  return state;
}

void Skeleton::Step(double seconds) {
  if (!play.clip || (play.begun && !State(play.clip->name).enabled)) return;
  const double passed = play.begun ? seconds * static_cast<double>(timeScale) : 0;
  if (play.Advance(play.time + passed, bones, *this, revision)) Pose();
}

void Skeleton::Pose() {
  if (play.clip) bones.Pose(*play.clip, play.TimeInClip());
}

}  // namespace Engine
