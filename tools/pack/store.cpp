/*
 * Keeps each job's product in a file whose name is derived from the job's key and the program
 * itself, so a changed key or program leads to a new file. A request marks that name as used, then
 * reuses the file if it opens, or else runs the job and writes its product there. Cleaning up must
 * come after the requests, as it spares the names marked so far.
 */
#include "pack/store.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "engine/system/crypto.h"
#include "pack/read_file.h"

namespace Pack {

namespace {
namespace fs = std::filesystem;

/// Returns a digest of this program. The names of stored files depend on it, so a changed packer repeats all
/// jobs.
const std::string& ProgramDigest() {
  // A static is set up once even if several threads arrive together, so the executable is read and
  // hashed a single time.
  static const std::string digest = Engine::Crypto::Sha256(ReadFile("/proc/self/exe"));
  return digest;
}
}  // namespace

std::string Digest(const std::vector<std::string_view>& parts) {
  std::string joined;
  for (std::string_view part : parts) {
    // The sizes keep the borders between texts: ("ab", "c") gives 2:ab1:c, and ("a", "bc") gives
    // 1:a2:bc.
    joined += std::to_string(part.size()) + ':';
    joined += part;
  }
  return Engine::Crypto::Sha256(joined);
}

void Product::Add(std::string path, Engine::AssetKind kind, std::vector<std::byte> data, std::string source) {
  ownData.push_back(std::move(data));
  AddBorrowed(std::move(path), kind, ownData.back(), std::move(source));
}

void Product::Add(std::unique_ptr<Engine::BundleFile> part) {
  for (const Engine::BundleEntry& entry : part->Entries())
    AddBorrowed(std::string(entry.path), entry.kind, entry.data, std::string(entry.source));
  // The entries added above borrow their data from `part`, so it must live until the product is
  // written.
  parts.push_back(std::move(part));
}

Store::Store(std::string where) : folder(std::move(where)) { fs::create_directories(folder); }

std::string Store::FileName(const Job& job) {
  return Engine::Crypto::Hex(Digest({ProgramDigest(), job.key})).substr(0, 32);
}

void Store::MarkUsed(const Job& job) {
  const std::lock_guard lock(mutex);
  used.insert(FileName(job));
}

std::string Store::GetOrMakeFile(const Job& job) {
  MarkUsed(job);
  const std::string file = folder + '/' + FileName(job);
  if (Engine::BundleFile::Open(file)) {
    // The time of the last use protects the file from other runs. Ignore errors, as it may belong to another
    // user.
    std::error_code ignored;
    fs::last_write_time(file, fs::file_time_type::clock::now(), ignored);
  } else {  // missing or damaged
    Product product;
    job.make(product);
    if (!product.Write(file))
      throw std::runtime_error(folder + ": can't be written: " + std::strerror(errno));
  }
  return file;
}

std::unique_ptr<Engine::BundleFile> Store::GetOrMakeProduct(const Job& job) {
  std::string error;
  auto product = Engine::BundleFile::Open(GetOrMakeFile(job), &error);
  if (!product) throw std::runtime_error(error);
  return product;
}

void Store::DeleteUnused(std::chrono::seconds age) {
  const auto latestDeleted = fs::file_time_type::clock::now() - age;
  // With an age of 3600, an unmarked file last used two hours ago goes, and one used ten minutes
  // ago stays.
  for (const auto& entry : fs::directory_iterator(folder))
    if (!used.contains(entry.path().filename()) && entry.last_write_time() <= latestDeleted)
      fs::remove(entry);
}

}  // namespace Pack
