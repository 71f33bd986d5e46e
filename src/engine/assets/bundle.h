// The bundles that are open, and the assets loaded from them.
#pragma once
#include <map>

#include "engine/assets/asset.h"
#include "engine/assets/bundle_cache.h"
#include "engine/assets/bundle_file.h"

namespace Engine {

/// Lives until it is closed and its last asset has gone.
class Bundle : public std::enable_shared_from_this<Bundle> {
 public:
  Bundle(std::string name, std::unique_ptr<BundleFile> file, std::string address = {}, std::string hash = {});

  /// Opens a bundle in a later frame, unless it is open already. `address` is the path of a file, with or
  /// without "file://". `hash` is from the packer's list.
  static BundleOpening Open(std::string_view address, std::string_view hash);
  /// Removes this bundle from Assets::Bundles(). Its assets stay loaded while something uses them.
  void Close();

  const std::string& Name() const { return name; }
  const BundleFile& File() const { return *file; }
  /// Returns the text file at the path, as in Text("Localization/terms", "csv"), or null.
  const BundleEntry* Text(std::string_view path, std::string_view extension = "tree") const;

  /// Like Engine::Load, but from this bundle alone.
  template <class T>
  Asset<T> Load(std::string_view path) {
    return dynamic_cast<T*>(Find(path, Detail::LoaderOf<T>()));
  }
  /// Returns the asset, and loads it first if necessary. Null if this bundle lacks it.
  Resource* Find(std::string_view path, Detail::AssetLoader loader);

 private:
  friend class Assets;
  friend class Resource;
  struct Loaded {
    Detail::AssetLoader loader;
    Resource* asset;            // always exists, as Forget removes this entry when the asset is destroyed
    Asset<Resource> keepAlive;  // keeps the asset loaded even if nothing uses it; null after Assets::Unload
  };
  Loaded* FindLoaded(std::string_view path, Detail::AssetLoader loader);
  Resource* LoadAsset(std::string_view path, Detail::AssetLoader loader);
  void Forget(const Resource& asset);
  void StopKeepingAlive(const Resource* only = nullptr);
  bool FreeUnused();

  std::string name, address, hash;
  std::unique_ptr<BundleFile> file;
  std::multimap<std::string, Loaded, std::less<>> loaded;
};

class Assets {
 public:
  /// The open bundles, in the order in which they are searched.
  static const std::vector<std::shared_ptr<Bundle>>& Bundles();
  static Bundle& Add(std::shared_ptr<Bundle> bundle);
  static Bundle& Add(std::string name, std::unique_ptr<BundleFile> file) {
    return Add(std::make_shared<Bundle>(std::move(name), std::move(file)));
  }
  /// Returns the bundle if it is open, or opens it again if some of its assets are still in use. Otherwise
  /// returns null.
  static Bundle* Reopen(std::string_view address, std::string_view hash);
  /// If a bundle was opened from this address without a hash, gives it this one, which the caller has
  /// checked, and returns the bundle. Otherwise returns null.
  static Bundle* AddHashToOpenBundle(std::string_view address, std::string_view hash);
  /// Adds a bundle of texts that a developer or test has written. It is searched before all others.
  static Bundle& AddText(const std::map<std::string, std::string>& files);

  /// Frees the asset as soon as nothing uses it.
  static void Unload(const Resource* asset);
  /// Frees all assets that nothing uses.
  static void FreeUnused();

  /// Spreads loading over several frames. When the time of the current slice is up, loading another asset
  /// throws Ended. The caller catches it and tries again in the next slice, where assets that are already
  /// loaded are found at once. Each slice loads at least one asset.
  class TimeSlice {
   public:
    struct Ended {};
    explicit TimeSlice(double seconds);
    ~TimeSlice();
    TimeSlice(const TimeSlice&) = delete;
    TimeSlice& operator=(const TimeSlice&) = delete;
    bool IsOver() const;

   private:
    friend class Bundle;
    double end;
    bool hasLoadedAsset = false;
  };
};

}  // namespace Engine
