#include "engine/assets/bundle_cache.h"

#include <filesystem>

#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {
constexpr double secondsPerFrame = 0.004;       // the time for hashing files in each frame
constexpr std::size_t bytesPerPiece = 1 << 20;  // hashed between two looks at the clock
constexpr std::size_t hashLength = 32;  // the packer's list has the first 32 digits of each SHA-256 hash
constexpr int stepsUntilSaving = 60;    // after the last change, so that one write saves several changes

std::string PathOf(std::string_view address) {
  constexpr std::string_view scheme = "file://";
  return std::string(address.starts_with(scheme) ? address.substr(scheme.size()) : address);
}
}  // namespace

struct BundleOpening::Job {
  std::string address, hash, error;
  float progress = 0;
  std::weak_ptr<Bundle> bundle;

  std::unique_ptr<BundleFile> file;
  Crypto::Sha256Sum hashSum;  // of the first `hashedBytes` of the file
  std::size_t hashedBytes = 0;
};

namespace {
using Job = BundleOpening::Job;

/// The bundles that are being opened, and a list of all bundles whose hash was found right.
struct Cache {
  Cache() {
    const std::string text = Files::Read(ListPath()).value_or("");
    for (std::size_t at = 0; at < text.size();) {
      const std::size_t end = std::min(text.find('\n', at), text.size());
      checkedLines.push_back(text.substr(at, end - at));
      at = end + 1;
    }
  }
  static std::string ListPath() { return Files::DataFolder() + "/known_bundles.txt"; }
  static std::string MakeLine(std::string_view address, std::string_view hash) {
    return std::string(hash) + ' ' + PathOf(address);
  }
  bool HasLine(const std::string& line) const {
    return std::find(checkedLines.begin(), checkedLines.end(), line) != checkedLines.end();
  }
  void Add(std::string line) {
    // Removes the line of an older version of this bundle.
    const std::string address = line.substr(line.find(' '));
    std::erase_if(checkedLines, [&](const std::string& old) { return old.ends_with(address); });
    checkedLines.push_back(std::move(line));
    stepToSaveAt = steps + stepsUntilSaving;
  }
  void Save() {
    std::string text;
    for (const std::string& checkedLine : checkedLines) text += checkedLine + '\n';
    if (!Files::Write(ListPath(), text)) Log::Warning("can't write the list of checked bundles");
  }

  std::vector<std::string> checkedLines;  // a line for each checked bundle: "hash address"
  std::vector<std::shared_ptr<Job>> jobs;
  int steps = 0, stepToSaveAt = 0;
};
Cache& CurrentCache() { return State::Get<Cache>(); }

/// Hashes the bundle's file until `deadline`. Returns true when the whole file is hashed.
bool HashFile(Job& job, double deadline) {
  const std::string_view content = job.file->Whole();
  do {
    job.hashSum.Add(content.substr(job.hashedBytes, bytesPerPiece));
    job.hashedBytes = std::min(job.hashedBytes + bytesPerPiece, content.size());
    // Stays below 1, as the bundle must still be opened.
    job.progress = 0.99f * float(job.hashedBytes) / float(content.size());
    // A simulation ignores the deadline, so that the result doesn't depend on how fast the machine is.
  } while (job.hashedBytes < content.size() && (Simulation::Running() || Clock::RealSeconds() < deadline));
  return job.hashedBytes == content.size();
}

/// Called when the job's file has been checked. Returns the bundle, which is then open.
Bundle& AddToAssets(Job& job) {
  // OpenContent may have opened this bundle already, without a hash.
  if (Bundle* open = Assets::AddHashToOpenBundle(job.address, job.hash)) return *open;
  const std::string name = job.address.substr(job.address.rfind('/') + 1);
  return Assets::Add(std::make_shared<Bundle>(name, std::move(job.file), job.address, job.hash));
}

/// Works on opening a bundle until `deadline`. Returns true when the job is finished, even if it has failed.
bool ContinueOpening(Job& job, double deadline) {
  if (Bundle* open = Assets::Reopen(job.address, job.hash)) {
    job.bundle = open->weak_from_this();
    return true;
  }
  if (!job.file) job.file = BundleFile::Open(PathOf(job.address), &job.error);
  if (!job.file) return true;
  // The hash is checked only once on each device: the cache keeps a line for each checked bundle.
  if (!CurrentCache().HasLine(Cache::MakeLine(job.address, job.hash))) {
    if (!HashFile(job, deadline)) return false;
    if (Crypto::Hex(job.hashSum.Finish()).substr(0, hashLength) != job.hash) {
      job.error = job.address + ": the file doesn't match its hash in the list of versions";
      return true;
    }
    CurrentCache().Add(Cache::MakeLine(job.address, job.hash));
  }
  job.bundle = AddToAssets(job).weak_from_this();
  return true;
}
}  // namespace

bool BundleOpening::Done() const { return Progress() == 1; }
float BundleOpening::Progress() const { return job ? job->progress : 0; }
const std::string& BundleOpening::Error() const {
  static const std::string none;
  return job ? job->error : none;
}
Bundle* BundleOpening::Get() const { return job ? job->bundle.lock().get() : nullptr; }

bool BundleCache::Ready() { return CurrentCache().steps > 1; }
bool BundleCache::Holds(std::string_view address, std::string_view hash) {
  return CurrentCache().HasLine(Cache::MakeLine(address, hash));
}
/// To notice a change of the file, its line in the list also contains the time of its last change.
bool BundleCache::HasHash(const BundleFile& opened, const std::string& file, const std::string& hash) {
  std::error_code ignored;
  const auto changeTime = std::filesystem::last_write_time(file, ignored).time_since_epoch().count();
  const std::string line = Cache::MakeLine(file, hash + '@' + std::to_string(changeTime));
  if (CurrentCache().HasLine(line)) return true;
  if (Crypto::Hex(Crypto::Sha256(opened.Whole())).substr(0, hashLength) != hash) return false;
  CurrentCache().Add(line);
  return true;
}
std::uint64_t BundleCache::FreeSpace() {
  std::error_code unknown;
  const auto space = std::filesystem::space(Files::DataFolder(), unknown);
  return unknown ? 0 : space.available;
}

BundleOpening Bundle::Open(std::string_view address, std::string_view hash) {
  BundleOpening opening;
  opening.job = CurrentCache().jobs.emplace_back(std::make_shared<Job>());
  opening.job->address = address;
  opening.job->hash = hash;
  return opening;
}

void BundleCache::Step() {
  auto& cache = CurrentCache();
  // Saves the list of checked bundles some time after its last change.
  if (++cache.steps == cache.stepToSaveAt) cache.Save();
  const double deadline = Clock::RealSeconds() + secondsPerFrame;
  while (!cache.jobs.empty()) {
    if (cache.jobs.front().use_count() > 1) {  // a caller still waits for this job
      Job& job = *cache.jobs.front();
      if (!ContinueOpening(job, deadline)) return;
      job.progress = 1;
    }
    cache.jobs.erase(cache.jobs.begin());
  }
}

}  // namespace Engine
