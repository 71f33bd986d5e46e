// Open bundles and the assets that have come out of them.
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

  /// Finishes in a later frame. The address is that of a file, with or without "file://"; the hash is the one
  /// in the list of versions. Opening an open bundle gives the same bundle.
  static BundleOpening Open(std::string_view address, std::string_view hash);
  /// No more assets are loaded from it; those in use stay.
  void Close();

  const std::string& Name() const { return name; }
  const BundleFile& File() const { return *file; }
  /// The text file at the path: Text("Localization/terms", "csv"). None when there is none.
  const BundleEntry* Text(std::string_view path, std::string_view extension = "tree") const;

  /// As Engine::Load, from this bundle alone.
  template <class T>
  Asset<T> Load(std::string_view path) {
    return dynamic_cast<T*>(Find(path, Detail::MakerOf<T>()));
  }
  Resource* Find(std::string_view path, Detail::AssetMaker maker);

 private:
  friend class Assets;
  friend class Resource;
  struct Loaded {
    Detail::AssetMaker maker;
    Resource* asset;
    Asset<Resource> held;  // the loader's own hold
  };
  void Forget(const Resource& asset);
  void DropHolds(const Resource* only = nullptr);
  bool Trim();

  std::string name, address, hash;
  std::unique_ptr<BundleFile> file;
  std::multimap<std::string, Loaded, std::less<>> loaded;
};

class Assets {
 public:
  /// Open ones; those opened first are asked first.
  static const std::vector<std::shared_ptr<Bundle>>& Bundles();
  static Bundle& Add(std::shared_ptr<Bundle> bundle);
  static Bundle& Add(std::string name, std::unique_ptr<BundleFile> file) {
    return Add(std::make_shared<Bundle>(std::move(name), std::move(file)));
  }
  /// One with this address and hash that is open, or still in use; none when there is none.
  static Bundle* Reopen(std::string_view address, std::string_view hash);
  /// The file at the address has this hash, so an open bundle that came from there without one is the same;
  /// none when there is none.
  static Bundle* Confirm(std::string_view address, std::string_view hash);
  /// Content that developers and tests write on the spot. It is asked before all bundles.
  static Bundle& AddText(const std::map<std::string, std::string>& files);

  /// Drops the loader's hold: the asset goes with its last user.
  static void Unload(const Resource* asset);
  /// Frees all assets without a user.
  static void Trim();

  /// Spreads loading over frames: while it lives, an asset that would begin after the time is up throws Ended
  /// instead. The caller that catches it goes on in the next slice, where what was loaded is found at once.
  /// Each slice loads at least one asset.
  class Slice {
   public:
    struct Ended {};
    explicit Slice(double seconds);
    ~Slice();
    Slice(const Slice&) = delete;
    Slice& operator=(const Slice&) = delete;
    bool Over() const;

   private:
    friend class Bundle;
    double end;
    bool loaded = false;
  };
};

}  // namespace Engine
