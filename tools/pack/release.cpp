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

constexpr const char *shippedFolder = "android", *unshippedFolder = "unshipped";
constexpr const char* versionList = "assetbundleversions.json";
constexpr int versionOfList = 1;

/// Reading a large bundle for this takes a while, so it is done once.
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

}  // namespace

void LayOutRelease(const std::string& folder, const Content& content, const std::vector<std::string>& files,
                   Store& parts) {
  const fs::path shipped = fs::path(folder) / shippedFolder, unshipped = fs::path(folder) / unshippedFolder;
  fs::remove_all(folder);
  fs::create_directories(shipped);
  fs::create_directories(unshipped);
  nlohmann::ordered_json list{{"Version", versionOfList}, {"Platform", "Android"}};
  auto &entries = list["AssetBundlesList"] = nlohmann::ordered_json::array(),
       &ownEntries = list["OwnBundlesList"] = nlohmann::ordered_json::array();
  for (std::size_t i = 0; i < files.size(); ++i) {
    const Bundle& bundle = content.bundles[i];
    const bool ships = content.shipped.CanCopyAssetBundle(bundle.name, QIV::BuildInfo::Platform());
    const fs::path to = (ships ? shipped : unshipped) / bundle.name;
    std::error_code otherDisk;
    fs::create_hard_link(files[i], to, otherDisk);
    if (otherDisk) fs::copy_file(files[i], to);
    if (!ships) continue;
    const std::string hash = Hash(files[i], parts);
    if (!bundle.listed)
      ownEntries.push_back({{"BundleName", bundle.name}, {"BundleHash", hash}});
    else
      entries.push_back({{"BundleName", bundle.name},
                         {"BundleHash", hash},
                         {"BundleSizeInKB", (fs::file_size(to) + 1023) / 1024},
                         {"BundleVersion", bundle.version},
                         {"BundleFileList", FileList(bundle)}});
  }
  std::ofstream out(shipped / versionList);
  out << list.dump(1) << '\n';
  out.close();
  if (!out) throw std::runtime_error((shipped / versionList).string() + ": can't be written");
}

void PlaceRelease(const std::string& folder, const std::string& place) {
  for (const char* part : {shippedFolder, unshippedFolder}) {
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
