#include "engine/scene/scenes.h"

#include <span>

#include "engine/assets/bundle.h"
#include "engine/base/state.h"
#include "engine/scene/builder.h"
#include "engine/scene/world.h"

namespace Engine {

namespace {
constexpr double loadingSecondsPerFrame = 0.004;
constexpr float readyProgress = 0.9f;
}  // namespace

struct SceneLoad::Job {
  enum class Stage { Building, Ready, Done, Failed };
  enum class Kind { Load, Unload };
  std::string name;
  Kind kind = Kind::Load;
  SceneMode mode = SceneMode::Replace;
  bool addWhenLoaded = false, inOneFrame = false;
  Stage stage = Stage::Building;
  float progress = 0;

  std::optional<Tree> text;
  std::optional<Builder> builder;
  std::size_t builtLines = 0;  // lines of `text` that are built so far

  void StartBuilding();
  void Continue(const Assets::TimeSlice* slice);
  void UpdateProgress();
  void AddToWorld();
};

namespace {
using Job = SceneLoad::Job;
struct SceneQueue {
  std::vector<std::shared_ptr<Job>> jobs;
  bool freeUnusedAssets = false;  // in the next frame; set when a scene is removed
};
SceneQueue& CurrentQueue() { return State::Get<SceneQueue>(); }

std::shared_ptr<Job> AddJob(std::string_view name, Job::Kind kind) {
  auto& job = CurrentQueue().jobs.emplace_back(std::make_shared<Job>());
  job->name = name;
  job->kind = kind;
  return job;
}

/// Removes the scene from the world or, if it is still being loaded, cancels that. `earlierJobs` are the jobs
/// that were requested before the call of UnloadScene. Later ones may load the scene again.
void Unload(const std::string& name, std::span<const std::shared_ptr<Job>> earlierJobs) {
  if (Scene* scene = World::Current().FindScene(name)) {
    World::Current().RemoveScene(*scene);
    CurrentQueue().freeUnusedAssets = true;
    return;
  }
  for (const auto& job : earlierJobs)
    if (job->name == name && job->stage < Job::Stage::Done) {
      job->stage = Job::Stage::Failed;  // StepScenes then removes the job
      return;
    }
  Log::Warning("can't unload the scene \"" + name + "\", as it isn't loaded");
}
}  // namespace

// Finds the scene's content in the open bundles, and creates the builder that turns it into objects.
void Job::StartBuilding() {
  for (auto& bundle : Assets::Bundles())
    if (const BundleEntry* entry = bundle->Text(name)) {
      text.emplace(std::string(entry->source), std::string(entry->Text()));
      builder.emplace(*text, /*isScene=*/true);
      return;
    }
  throw ContentError("there is no scene \"" + name + '"');
}

/// Continues to build the scene, until it is ready or the time slice is over. Without a slice, builds all.
void Job::Continue(const Assets::TimeSlice* slice) {
  try {
    if (!text) StartBuilding();
    const auto& lines = text->Lines();
    while (!slice || !slice->IsOver()) {
      if (builtLines < lines.size()) {
        builder->MakeRoot(lines[builtLines]);
        ++builtLines;
      } else if (!builder->SetFieldsOfNextBehaviour()) {
        stage = Stage::Ready;
        progress = readyProgress;
        return;
      }
      UpdateProgress();
    }
  } catch (const Assets::TimeSlice::Ended&) {  // the time slice is over: the next call continues
  } catch (...) {
    Log::Exception(nullptr);
    stage = Stage::Failed;
  }
}

// Creating the objects is 30 % of the progress. Reading their fields takes longer, as it loads pictures and
// templates.
void Job::UpdateProgress() {
  const std::size_t lines = text->Lines().size(), behaviours = builder->BehaviourCount();
  const float createdPart = lines ? float(builtLines) / float(lines) : 1;
  const float filledPart = behaviours ? float(builder->FilledCount()) / float(behaviours) : 1;
  progress = readyProgress * (0.3f * createdPart + (builtLines < lines ? 0 : 0.7f * filledPart));
}

void Job::AddToWorld() {
  World& world = World::Current();
  if (mode == SceneMode::Replace) {
    world.RemoveScenes();
    CurrentQueue().freeUnusedAssets = true;
  }
  Scene& scene = world.AddScene(name);
  if (mode == SceneMode::Replace) world.SetActiveScene(scene);
  stage = Stage::Done;
  progress = 1;
  world.Place(builder->TakeRoots(), scene);
  builder.reset();
  text.reset();
}

float SceneLoad::Progress() const { return job ? job->progress : 0; }
void SceneLoad::AddWhenLoaded() {
  if (job) job->addWhenLoaded = true;
}
bool SceneLoad::Done() const { return job && job->stage == Job::Stage::Done; }
bool SceneLoad::Failed() const { return job && job->stage == Job::Stage::Failed; }

void LoadScene(std::string_view name) {
  auto job = AddJob(name, Job::Kind::Load);
  job->inOneFrame = job->addWhenLoaded = true;
}
SceneLoad LoadSceneInBackground(std::string_view name, SceneMode mode) {
  SceneLoad load;
  load.job = AddJob(name, Job::Kind::Load);
  load.job->mode = mode;
  return load;
}
void UnloadScene(std::string_view name) { AddJob(name, Job::Kind::Unload); }

/// Builds the scene completely (LoadScene), or until this frame's time for loading in the background is over
/// (LoadSceneInBackground). All background jobs share this time: the first of them creates the slice.
static void BuildInThisFrame(Job& job, std::optional<Assets::TimeSlice>& backgroundTimeSlice) {
  if (job.inOneFrame) {
    // As long as a slice exists, it limits the loading of all assets, and so would interrupt this job.
    backgroundTimeSlice.reset();
    job.Continue(/*slice=*/nullptr);
    return;
  }
  if (!backgroundTimeSlice) backgroundTimeSlice.emplace(loadingSecondsPerFrame);
  job.Continue(&*backgroundTimeSlice);
}

/// Builds the scene. When it is ready, waits for AddWhenLoaded, and then adds it to the world.
static void ContinueLoading(Job& job, std::optional<Assets::TimeSlice>& backgroundTimeSlice) {
  if (job.stage == Job::Stage::Building) BuildInThisFrame(job, backgroundTimeSlice);
  if (job.stage == Job::Stage::Ready && job.addWhenLoaded) job.AddToWorld();
}

static void FreeAssetsOfRemovedScenes() {
  if (!CurrentQueue().freeUnusedAssets) return;
  CurrentQueue().freeUnusedAssets = false;
  Assets::FreeUnused();
}

void StepScenes() {
  BundleCache::Step();
  FreeAssetsOfRemovedScenes();
  auto& jobs = CurrentQueue().jobs;
  const std::size_t n = jobs.size();  // jobs that are added from now on wait for the next frame
  std::optional<Assets::TimeSlice> backgroundTimeSlice;  // shared by all scenes that load in the background
  for (std::size_t i = 0; i < n; ++i) {
    const auto job = jobs[i];
    if (job->kind == Job::Kind::Unload) {
      Unload(job->name, /*earlierJobs=*/std::span(jobs).first(i));
      job->stage = Job::Stage::Done;
    } else {
      ContinueLoading(*job, backgroundTimeSlice);
    }
  }
  std::erase_if(jobs, [](auto& job) { return job->stage >= Job::Stage::Done; });
}

}  // namespace Engine
