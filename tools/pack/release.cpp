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
constexpr int listFormat = 1;

/// Returns the first half of the file's SHA-256 in hexadecimal digits. Keeps the hash in the store, as
/// reading a large bundle takes a while. The stored hash is never outdated, as a bundle with other content
/// has another file name.
std::string HashOf(const std::string& file, Store& hashStore) {
  const auto addHash = [&file](Product& product) {
    const std::string hash = Engine::Crypto::Hex(Engine::Crypto::Sha256(ReadFile(file)));
    const Engine::Bytes firstHalf = std::as_bytes(std::span(hash).first(32));
    product.Add("hash", Engine::AssetKind::Text, {firstHalf.begin(), firstHalf.end()});
  };
  const auto stored = hashStore.GetOrMakeProduct({.key = Digest({"hash", file}), .make = addHash});
  return std::string(stored->Find("hash", Engine::AssetKind::Text)->Text());
}

std::string FileList(const Bundle& bundle) {
  std::string list;
  for (const Source& source : bundle.sources) list += (list.empty() ? "" : ",") + source.path;
  return list;
}

std::set<fs::path> FileNames(const fs::path& folder) {
  std::set<fs::path> names;
  for (const auto& entry : fs::directory_iterator(folder)) names.insert(entry.path().filename());
  return names;
}

/// Whether two folders of a release have the same files. Bundles are links to the packer's store, so
/// unchanged ones are the same file on the disk.
bool HaveSameFiles(const fs::path& a, const fs::path& b) {
  const std::set<fs::path> names = FileNames(a);
  return names == FileNames(b) && std::ranges::all_of(names, [&](const fs::path& name) {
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

/// Fills `folder` with the bundles that ship with the platform's app, and with the list of their versions.
void LayOutForPlatform(Platform platform, const fs::path& folder, const Content& content,
                       const std::vector<std::string>& bundleFiles, Store& hashStore) {
  fs::create_directories(folder);
  nlohmann::ordered_json listed = nlohmann::ordered_json::array(), unlisted = listed;
  for (std::size_t i = 0; i < bundleFiles.size(); ++i) {
    const Bundle& bundle = content.bundles[i];
    if (!content.bundlesInApps.CanCopyAssetBundle(bundle.name, platform)) continue;
    LinkOrCopy(bundleFiles[i], folder / bundle.name);
    const std::string hash = HashOf(bundleFiles[i], hashStore);
    if (!bundle.isInAssetBundlesList)
      unlisted.push_back({{"BundleName", bundle.name}, {"BundleHash", hash}});
    else
      listed.push_back({{"BundleName", bundle.name},
                        {"BundleHash", hash},
                        {"BundleSizeInKB", (fs::file_size(bundleFiles[i]) + 1023) / 1024},
                        {"BundleVersion", bundle.version},
                        {"BundleFileList", FileList(bundle)}});
  }
  const nlohmann::ordered_json versions{{"Version", listFormat},
                                        {"Platform", Engine::NamesOf<Platform>::Name(platform)},
                                        {"AssetBundlesList", listed},
                                        {"OwnBundlesList", unlisted}};
  std::ofstream out(folder / versionList);
  out << versions.dump(1) << '\n';
  out.close();
  if (!out) throw std::runtime_error((folder / versionList).string() + ": can't be written");
}

}  // namespace

void LayOutRelease(const std::string& folder, const Content& content,
                   const std::vector<std::string>& bundleFiles, Store& hashStore) {
  fs::remove_all(folder);
  LayOutForPlatform(Platform::Android, fs::path(folder) / androidFolder, content, bundleFiles, hashStore);
  LayOutForPlatform(Platform::iOS, fs::path(folder) / iOSFolder, content, bundleFiles, hashStore);
  const fs::path unshipped = fs::path(folder) / unshippedFolder;
  fs::create_directories(unshipped);
  for (std::size_t i = 0; i < bundleFiles.size(); ++i) {
    const std::string& bundle = content.bundles[i].name;
    if (!content.bundlesInApps.CanCopyAssetBundle(bundle, Platform::Android) &&
        !content.bundlesInApps.CanCopyAssetBundle(bundle, Platform::iOS))
      LinkOrCopy(bundleFiles[i], unshipped / bundle);
  }
}

/// Moves each old folder away before the new one takes its place. Deletes the old ones last.
void InstallRelease(const std::string& newRelease, const std::string& assets) {
  for (const char* name : {androidFolder, iOSFolder, unshippedFolder}) {
    const fs::path source = fs::path(newRelease) / name, target = fs::path(assets) / name,
                   old = source.string() + ".old";
    if (fs::exists(target)) {
      if (HaveSameFiles(source, target)) continue;
      fs::rename(target, old);
    }
    fs::rename(source, target);
  }
  fs::remove_all(newRelease);
}

}  // namespace Pack
