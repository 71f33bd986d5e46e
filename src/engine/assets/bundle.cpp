#include "engine/assets/bundle.h"

#include "engine/base/state.h"
#include "engine/system/clock.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {
struct AssetsState {
  std::vector<std::shared_ptr<Bundle>> bundles;
  std::vector<std::weak_ptr<Bundle>> closed;  // some of their assets may still be in use
  std::vector<std::pair<std::string, Detail::AssetLoader>> beingLoaded;  // the path and type of each
  Assets::TimeSlice* slice = nullptr;
  ~AssetsState() {
    while (!bundles.empty()) bundles.back()->Close();
  }
};
AssetsState& CurrentAssets() { return State::Get<AssetsState>(); }

/// Exists while an asset is being loaded. Throws if the asset is being loaded already, as it would then need
/// itself.
class LoadingMark {
 public:
  LoadingMark(std::string_view path, Detail::AssetLoader loader) {
    for (const auto& [otherPath, otherLoader] : CurrentAssets().beingLoaded)
      if (otherPath == path && otherLoader == loader)
        throw Detail::CircularReference(std::string(path) + " depends on itself");
    CurrentAssets().beingLoaded.emplace_back(path, loader);
  }
  ~LoadingMark() { CurrentAssets().beingLoaded.pop_back(); }
  LoadingMark(const LoadingMark&) = delete;
  LoadingMark& operator=(const LoadingMark&) = delete;
};
}  // namespace

Bundle::Bundle(std::string name, std::unique_ptr<BundleFile> file, std::string address, std::string hash)
    : name(std::move(name)), address(std::move(address)), hash(std::move(hash)), file(std::move(file)) {}

const BundleEntry* Bundle::Text(std::string_view path, std::string_view extension) const {
  const auto& entries = file->Entries();
  // Files that only differ in their extension are neighbours.
  const BundleEntry* entry = file->Find(path, AssetKind::Text);
  for (; entry && entry != entries.data() + entries.size(); ++entry) {
    if (entry->path != path || entry->kind != AssetKind::Text) break;
    if (entry->Extension() == extension) return entry;
  }
  return nullptr;
}

Resource* Bundle::Find(std::string_view path, Detail::AssetLoader loader) {
  Loaded* found = FindLoaded(path, loader);
  if (!found) return LoadAsset(path, loader);
  found->keepAlive = found->asset;  // keeps it loaded again, if Assets::Unload has ended that
  return found->asset;
}

/// `loader` loads the wanted kind of asset. Assets of other kinds may have the same path.
Bundle::Loaded* Bundle::FindLoaded(std::string_view path, Detail::AssetLoader loader) {
  for (auto [at, end] = loaded.equal_range(path); at != end; ++at)
    if (at->second.loader == loader) return &at->second;
  return nullptr;
}

/// Returns null if the bundle lacks the asset.
Resource* Bundle::LoadAsset(std::string_view path, Detail::AssetLoader loader) {
  const LoadingMark loadingMark(path, loader);  // throws if the asset depends on itself
  Assets::TimeSlice* const slice = CurrentAssets().slice;
  // A TimeSlice limits the time for loading in this frame, but at least one asset is loaded. When the time is
  // up, the caller catches Ended and asks for the asset again in a later frame.
  const bool mustWaitForLaterFrame = slice && slice->hasLoadedAsset && slice->IsOver();
  if (mustWaitForLaterFrame) throw Assets::TimeSlice::Ended();
  std::unique_ptr<Resource> made = loader(*this, path);
  if (!made) return nullptr;
  made->path = path;
  made->name = path.substr(path.rfind('/') + 1);
  made->sourceBundle = shared_from_this();
  if (slice) slice->hasLoadedAsset = true;
  // From now on, the asset counts its users, and is freed with the last one. `keepAlive` is a user until
  // Assets::Unload, Assets::FreeUnused or Close drops it. The plain pointer `asset` isn't one.
  Resource* asset = made.release();
  loaded.emplace(path, Loaded{.loader = loader, .asset = asset, .keepAlive = asset});
  return asset;
}

/// Called when the asset is destroyed.
void Bundle::Forget(const Resource& asset) {
  for (auto [at, end] = loaded.equal_range(asset.path); at != end; ++at)
    if (at->second.asset == &asset) return void(loaded.erase(at));
}

/// From now on, the asset `only` is freed as soon as nothing uses it. If that is null, all assets are.
void Bundle::StopKeepingAlive(const Resource* only) {
  std::vector<Asset<Resource>> dropped;  // freed after the loop, as each may free others
  for (auto& [path, entry] : loaded)
    if (!only || entry.asset == only) dropped.push_back(std::move(entry.keepAlive));
}

const std::vector<std::shared_ptr<Bundle>>& Assets::Bundles() { return CurrentAssets().bundles; }

Bundle& Assets::Add(std::shared_ptr<Bundle> bundle) {
  return *CurrentAssets().bundles.emplace_back(std::move(bundle));
}

Bundle* Assets::Reopen(std::string_view address, std::string_view hash) {
  auto isWanted = [&](const std::shared_ptr<Bundle>& b) {
    return b && b->address == address && b->hash == hash;
  };
  for (auto& bundle : CurrentAssets().bundles)
    if (isWanted(bundle)) return bundle.get();
  std::erase_if(CurrentAssets().closed, [](auto& bundle) { return bundle.expired(); });
  for (auto& bundle : CurrentAssets().closed)
    // Keeps the bundle alive while checking it, as the audio thread may release it at any time.
    if (const auto lockedBundle = bundle.lock(); isWanted(lockedBundle)) return &Add(lockedBundle);
  return nullptr;
}

Bundle* Assets::AddHashToOpenBundle(std::string_view address, std::string_view hash) {
  for (auto& bundle : CurrentAssets().bundles)
    if (bundle->address == address && bundle->hash.empty()) {
      bundle->hash = hash;
      return bundle.get();
    }
  return nullptr;
}

Bundle& Assets::AddText(const std::map<std::string, std::string>& files) {
  BundleWriter writer;
  for (auto& [source, text] : files)
    writer.Add(source.substr(0, source.rfind('.')), source, AssetKind::Text,
               std::as_bytes(std::span(text.data(), text.size())));
  Bundle& bundle = Add("text", BundleFile::Open(writer.Pack()));
  auto& bundles = CurrentAssets().bundles;
  std::rotate(bundles.begin(), bundles.end() - 1, bundles.end());  // moves the new bundle to the front
  return bundle;
}

void Bundle::Close() {
  const auto keep = shared_from_this();
  const bool wasOpen = std::erase(CurrentAssets().bundles, keep) > 0;
  if (wasOpen && !address.empty()) CurrentAssets().closed.push_back(keep);  // Reopen may find it there
  StopKeepingAlive();
}

void Assets::Unload(const Resource* asset) {
  if (asset && asset->sourceBundle) std::shared_ptr(asset->sourceBundle)->StopKeepingAlive(asset);
}

// Repeats, as a freed asset may have been the last user of others, even in other bundles.
void Assets::FreeUnused() {
  bool hasFreed = false;
  do {
    hasFreed = false;
    for (std::size_t i = 0; i < CurrentAssets().bundles.size(); ++i)
      if (CurrentAssets().bundles[i]->FreeUnused()) hasFreed = true;
  } while (hasFreed);
}

/// Frees the assets that nothing uses. Returns whether there were any.
bool Bundle::FreeUnused() {
  std::vector<Asset<Resource>> unused;  // freed at the end of this function, as each may free others
  for (auto& [path, entry] : loaded)
    if (entry.keepAlive && entry.asset->users == 1)  // the only user is `keepAlive`
      unused.push_back(std::move(entry.keepAlive));
  return !unused.empty();
}

Assets::TimeSlice::TimeSlice(double seconds) : end(Clock::RealSeconds() + seconds) {
  CurrentAssets().slice = this;
}
Assets::TimeSlice::~TimeSlice() { CurrentAssets().slice = nullptr; }
bool Assets::TimeSlice::IsOver() const { return !Simulation::Running() && Clock::RealSeconds() > end; }

Resource* Detail::FindAsset(std::string_view path, AssetLoader loader) {
  if (path.empty() || path.front() == '/' || path.find("..") != path.npos) return nullptr;
  for (std::size_t i = 0; i < CurrentAssets().bundles.size(); ++i)
    if (Resource* found = CurrentAssets().bundles[i]->Find(path, loader)) return found;
  return nullptr;
}

}  // namespace Engine
