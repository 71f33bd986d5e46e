#include "pack/release.h"

#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <set>

#include "engine/system/crypto.h"
#include "pack/read_file.h"

namespace Pack {

namespace {

namespace fs = std::filesystem;

using Platform = AssetBundleCopyConfiguration::Platform;

constexpr const char *androidFolder = "android", *iOSFolder = "ios", *unshippedFolder = "unshipped";
constexpr const char* versionList = "assetbundleversions.json";
constexpr int versionOfList = 1;

/// Keeps the hash in the store, as reading a large bundle takes a while.
std::string Hash(const std::string& file, Store& parts) {
  const auto product = parts.Get({Digest({"hash", file}), [&file](Product& made) {
                                    const std::string hash =
                                        Engine::Crypto::Hex(Engine::Crypto::Sha256(ReadFile(file)));
                                    const Engine::Bytes bytes = std::as_bytes(std::span(hash).first(32));
                                    made.Add("hash", Engine::AssetKind::Text, {bytes.begin(), bytes.end()});
                                  }});
  return std::string(product->Find("hash", Engine::AssetKind::Text)->Text());
}

std::string FileList(const Bundle& bundle) {
  std::string list;
  for (const Source& source : bundle.sources) list += (list.empty() ? "" : ",") + source.path;
  return list;
}

bool Same(const fs::path& a, const fs::path& b) {
  auto names = [](const fs::path& folder) {
    std::set<fs::path> found;
    for (const auto& entry : fs::directory_iterator(folder)) found.insert(entry.path().filename());
    return found;
  };
  const auto all = names(a);
  return all == names(b) && std::all_of(all.begin(), all.end(), [&](const fs::path& name) {
           return fs::equivalent(a / name, b / name) ||
                  (name == versionList && ReadFile(a / name) == ReadFile(b / name));
         });
}

/// Copies only what can't be linked, as bundles are large.
void LinkOrCopy(const std::string& file, const fs::path& to) {
  std::error_code otherDisk;
  fs::create_hard_link(file, to, otherDisk);
  if (otherDisk) fs::copy_file(file, to);
}

void LayOutFor(Platform platform, const fs::path& shipped, const Content& content,
               const std::vector<std::string>& files, Store& parts) {
  fs::create_directories(shipped);
  nlohmann::ordered_json list{{"Version", versionOfList},
                              {"Platform", Engine::NamesOf<Platform>::Name(platform)}};
  auto &entries = list["AssetBundlesList"] = nlohmann::ordered_json::array(),
       &ownEntries = list["OwnBundlesList"] = nlohmann::ordered_json::array();
  for (std::size_t i = 0; i < files.size(); ++i) {
    const Bundle& bundle = content.bundles[i];
    if (!content.shipped.CanCopyAssetBundle(bundle.name, platform)) continue;
    LinkOrCopy(files[i], shipped / bundle.name);
    const std::string hash = Hash(files[i], parts);
    if (!bundle.listed)
      ownEntries.push_back({{"BundleName", bundle.name}, {"BundleHash", hash}});
    else
      entries.push_back({{"BundleName", bundle.name},
                         {"BundleHash", hash},
                         {"BundleSizeInKB", (fs::file_size(files[i]) + 1023) / 1024},
                         {"BundleVersion", bundle.version},
                         {"BundleFileList", FileList(bundle)}});
  }
  std::ofstream out(shipped / versionList);
  out << list.dump(1) << '\n';
  out.close();
  if (!out) throw std::runtime_error((shipped / versionList).string() + ": can't be written");
}

}  // namespace

void LayOutRelease(const std::string& folder, const Content& content, const std::vector<std::string>& files,
                   Store& parts) {
  fs::remove_all(folder);
  LayOutFor(Platform::Android, fs::path(folder) / androidFolder, content, files, parts);
  LayOutFor(Platform::iOS, fs::path(folder) / iOSFolder, content, files, parts);
  const fs::path unshipped = fs::path(folder) / unshippedFolder;
  fs::create_directories(unshipped);
  for (std::size_t i = 0; i < files.size(); ++i) {
    const std::string& bundle = content.bundles[i].name;
    if (!content.shipped.CanCopyAssetBundle(bundle, Platform::Android) &&
        !content.shipped.CanCopyAssetBundle(bundle, Platform::iOS))
      LinkOrCopy(files[i], unshipped / bundle);
  }
}

void PlaceRelease(const std::string& folder, const std::string& place) {
  for (const char* part : {androidFolder, iOSFolder, unshippedFolder}) {
    const fs::path fresh = fs::path(folder) / part, target = fs::path(place) / part,
                   old = fresh.string() + ".old";
    if (fs::exists(target)) {
      if (Same(fresh, target)) continue;
      fs::rename(target, old);
    }
    fs::rename(fresh, target);
  }
  fs::remove_all(folder);
}

}  // namespace Pack
