#include "engine/assets/bundle.h"

#include "engine/base/state.h"
#include "engine/system/clock.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {
struct Opened {
  std::vector<std::shared_ptr<Bundle>> bundles;
  std::vector<std::weak_ptr<Bundle>> closed;
  std::vector<std::pair<std::string, Detail::AssetMaker>> inWork;
  Assets::Slice* slice = nullptr;
  ~Opened() {
    while (!bundles.empty()) bundles.back()->Close();
  }
};
Opened& All() { return State::Get<Opened>(); }
}  // namespace

Bundle::Bundle(std::string name, std::unique_ptr<BundleFile> file, std::string address, std::string hash)
    : name(std::move(name)), address(std::move(address)), hash(std::move(hash)), file(std::move(file)) {}

const BundleEntry* Bundle::Text(std::string_view path, std::string_view extension) const {
  const auto& entries = file->Entries();
  const BundleEntry* entry = file->Find(path, AssetKind::Text);
  for (; entry && entry != entries.data() + entries.size(); ++entry) {
    if (entry->path != path || entry->kind != AssetKind::Text) break;
    if (entry->Extension() == extension) return entry;
  }
  return nullptr;
}

Resource* Bundle::Find(std::string_view path, Detail::AssetMaker maker) {
  for (auto [at, end] = loaded.equal_range(path); at != end; ++at)
    if (at->second.maker == maker) {
      at->second.held = at->second.asset;
      return at->second.asset;
    }
  auto& inWork = All().inWork;
  for (auto& [otherPath, otherMaker] : inWork)
    if (otherPath == path && otherMaker == maker)
      throw Detail::NeedsItself(std::string(path) + " depends on itself");
  Assets::Slice* const slice = All().slice;
  if (slice && slice->loaded && slice->Over()) throw Assets::Slice::Ended();
  struct Work {
    Work(std::string_view path, Detail::AssetMaker maker) { All().inWork.emplace_back(path, maker); }
    ~Work() { All().inWork.pop_back(); }
  } work(path, maker);
  std::unique_ptr<Resource> made = maker(*this, path);
  if (!made) return nullptr;
  made->path = path;
  made->name = path.substr(path.rfind('/') + 1);
  made->home = shared_from_this();
  if (slice) slice->loaded = true;
  Asset<Resource> held = made.release();
  return loaded.emplace(path, Loaded{maker, held.Get(), held})->second.asset;
}

void Bundle::Forget(const Resource& asset) {
  for (auto [at, end] = loaded.equal_range(asset.path); at != end; ++at)
    if (at->second.asset == &asset) return void(loaded.erase(at));
}

void Bundle::DropHolds(const Resource* only) {
  std::vector<Asset<Resource>> dropped;  // freed after the loop, as each may free others
  for (auto& [path, entry] : loaded)
    if (!only || entry.asset == only) dropped.push_back(std::move(entry.held));
}

const std::vector<std::shared_ptr<Bundle>>& Assets::Bundles() { return All().bundles; }

Bundle& Assets::Add(std::shared_ptr<Bundle> bundle) { return *All().bundles.emplace_back(std::move(bundle)); }

Bundle* Assets::Reopen(std::string_view address, std::string_view hash) {
  auto means = [&](const std::shared_ptr<Bundle>& b) {
    return b && b->address == address && b->hash == hash;
  };
  for (auto& bundle : All().bundles)
    if (means(bundle)) return bundle.get();
  std::erase_if(All().closed, [](auto& bundle) { return bundle.expired(); });
  for (auto& bundle : All().closed)
    // Keeps the bundle alive while checking it, as the audio thread may release it at any time.
    if (const auto kept = bundle.lock(); means(kept)) return &Add(kept);
  return nullptr;
}

Bundle* Assets::SetMissingHash(std::string_view address, std::string_view hash) {
  for (auto& bundle : All().bundles)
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
  auto& all = All().bundles;
  std::rotate(all.begin(), all.end() - 1, all.end());
  return bundle;
}

void Bundle::Close() {
  const auto keep = shared_from_this();
  if (std::erase(All().bundles, keep) && !address.empty()) All().closed.push_back(keep);
  DropHolds();
}

void Assets::Unload(const Resource* asset) {
  if (asset && asset->home) std::shared_ptr(asset->home)->DropHolds(asset);
}

// Repeats, as a freed asset may have been the last user of others, even in other bundles.
void Assets::FreeUnused() {
  for (bool again = true; std::exchange(again, false);)
    for (std::size_t i = 0; i < All().bundles.size(); ++i) again |= All().bundles[i]->FreeUnused();
}

bool Bundle::FreeUnused() {
  std::vector<Asset<Resource>> unused;
  for (auto& [path, entry] : loaded)
    if (entry.held && entry.asset->users == 1) unused.push_back(std::move(entry.held));
  return !unused.empty();
}

Assets::Slice::Slice(double seconds) : end(Clock::RealSeconds() + seconds) { All().slice = this; }
Assets::Slice::~Slice() { All().slice = nullptr; }
bool Assets::Slice::Over() const { return !Simulation::Running() && Clock::RealSeconds() > end; }

Resource* Detail::FindAsset(std::string_view path, AssetMaker maker) {
  if (path.empty() || path.front() == '/' || path.find("..") != path.npos) return nullptr;
  for (std::size_t i = 0; i < All().bundles.size(); ++i)
    if (Resource* found = All().bundles[i]->Find(path, maker)) return found;
  return nullptr;
}

}  // namespace Engine
