#include "engine/scene/scenes.h"

#include "engine/assets/bundle.h"
#include "engine/base/state.h"
#include "engine/scene/builder.h"
#include "engine/scene/world.h"

namespace Engine {

namespace {
constexpr double secondsOfAFrame = 0.004;
constexpr float ready = 0.9f;
}  // namespace

struct SceneLoad::Job {
  enum class Stage { Building, Ready, Live, Failed };
  enum class Order { Load, Unload };
  std::string name;
  Order order = Order::Load;
  SceneMode mode = SceneMode::Replace;
  bool released = false, atOnce = false;
  Stage stage = Stage::Building;
  float progress = 0;

  std::optional<Tree> text;
  std::optional<Builder> builder;
  std::size_t made = 0;  // lines of `text` that are built so far

  void Open();
  void Build();
  void Step(const Assets::Slice* slice);
  void GoLive();
};

namespace {
using Job = SceneLoad::Job;
struct Queue {
  std::vector<std::shared_ptr<Job>> jobs;
  bool trim = false;  // a scene was removed, so unused assets must be freed
};
Queue& All() { return State::Part<Queue>(); }

std::shared_ptr<Job> Ask(std::string_view name, Job::Order order) {
  auto& job = All().jobs.emplace_back(std::make_shared<Job>());
  job->name = name;
  job->order = order;
  return job;
}

void Unload(const std::string& name) {
  if (Scene* scene = World::Current().FindScene(name)) {
    World::Current().RemoveScene(*scene);
    All().trim = true;
    return;
  }
  for (auto& job : All().jobs) {  // the scene may still be loading
    if (job->order == Job::Order::Unload) break;
    if (job->name == name && job->stage < Job::Stage::Live) {
      job->stage = Job::Stage::Failed;
      return;
    }
  }
  Log::Warning("can't unload the scene \"" + name + "\", as it isn't loaded");
}
}  // namespace

void Job::Open() {
  for (auto& bundle : Assets::Bundles())
    if (const BundleEntry* entry = bundle->Text(name)) {
      text.emplace(std::string(entry->source), std::string(entry->Text()));
      builder.emplace(*text, true);
      return;
    }
  throw ContentError("there is no scene \"" + name + '"');
}

/// Continues to build the scene, until it is ready or the time slice is over.
void Job::Step(const Assets::Slice* slice) {
  try {
    if (!text) Open();
    const auto& lines = text->Lines();
    while (!slice || !slice->Over()) {
      if (made < lines.size()) {
        builder->Make(lines[made]);
        ++made;
      } else if (!builder->FillNext()) {
        stage = Stage::Ready;
        progress = ready;
        return;
      }
      // Creating the objects is 30 % of the progress. Reading their fields takes longer, as it loads pictures
      // and templates.
      const float objects = lines.empty() ? 1 : float(made) / float(lines.size());
      const float parts = builder->Parts() ? float(builder->Filled()) / float(builder->Parts()) : 1;
      progress = ready * (0.3f * objects + (made < lines.size() ? 0 : 0.7f * parts));
    }
  } catch (const Assets::Slice::Ended&) {  // the time slice is over: the next call continues
  } catch (...) {
    Log::Exception(nullptr);
    stage = Stage::Failed;
  }
}

void Job::GoLive() {
  World& world = World::Current();
  if (mode == SceneMode::Replace) {
    world.RemoveScenes();
    All().trim = true;
  }
  Scene& scene = world.AddScene(name);
  if (mode == SceneMode::Replace) world.SetActiveScene(scene);
  stage = Stage::Live;
  progress = 1;
  world.Place(builder->Take(), scene);
  builder.reset();
  text.reset();
}

float SceneLoad::Progress() const { return job ? job->progress : 0; }
void SceneLoad::Release() {
  if (job) job->released = true;
}
bool SceneLoad::Done() const { return job && job->stage == Job::Stage::Live; }
bool SceneLoad::Failed() const { return job && job->stage == Job::Stage::Failed; }

void LoadScene(std::string_view name) {
  auto job = Ask(name, Job::Order::Load);
  job->atOnce = job->released = true;
}
SceneLoad LoadSceneInBackground(std::string_view name, SceneMode mode) {
  SceneLoad load;
  load.job = Ask(name, Job::Order::Load);
  load.job->mode = mode;
  return load;
}
void UnloadScene(std::string_view name) { Ask(name, Job::Order::Unload); }

void StepScenes() {
  BundleCache::Step();
  auto& jobs = All().jobs;
  if (std::exchange(All().trim, false)) Assets::Trim();
  const std::size_t n = jobs.size();  // jobs that are added from now on wait for the next frame
  std::optional<Assets::Slice> slice;
  for (std::size_t i = 0; i < n; ++i) {
    const auto job = jobs[i];
    if (job->order == Job::Order::Unload) {
      Unload(job->name);
      job->stage = Job::Stage::Live;
      continue;
    }
    if (job->stage == Job::Stage::Building && job->atOnce) {
      slice.reset();
      job->Step(nullptr);
    }
    if (job->stage == Job::Stage::Building) {
      if (!slice) slice.emplace(secondsOfAFrame);
      job->Step(&*slice);
    }
    if (job->stage == Job::Stage::Ready && job->released) job->GoLive();
  }
  std::erase_if(jobs, [](auto& job) { return job->stage >= Job::Stage::Live; });
}

}  // namespace Engine
