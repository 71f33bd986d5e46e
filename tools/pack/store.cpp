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
  static const std::string digest = Engine::Crypto::Sha256(ReadFile("/proc/self/exe"));
  return digest;
}
}  // namespace

std::string Digest(const std::vector<std::string_view>& parts) {
  std::string all;
  for (std::string_view part : parts) {
    all += std::to_string(part.size()) + ':';
    all += part;
  }
  return Engine::Crypto::Sha256(all);
}

void Product::Add(std::string path, Engine::AssetKind kind, std::vector<std::byte> data, std::string source) {
  kept.push_back(std::move(data));
  AddBorrowed(std::move(path), kind, kept.back(), std::move(source));
}

void Product::Add(std::unique_ptr<Engine::BundleFile> part) {
  for (const Engine::BundleEntry& entry : part->Entries())
    AddBorrowed(std::string(entry.path), entry.kind, entry.data, std::string(entry.source));
  parts.push_back(std::move(part));
}

Store::Store(std::string where) : folder(std::move(where)) { fs::create_directories(folder); }

std::string Store::Name(const Job& job) {
  std::string name = Engine::Crypto::Hex(Digest({ProgramDigest(), job.key})).substr(0, 32);
  const std::lock_guard lock(mutex);
  used.insert(name);
  return name;
}

void Store::MarkUsed(const Job& job) { Name(job); }

std::string Store::File(const Job& job) {
  const std::string file = folder + '/' + Name(job);
  if (Engine::BundleFile::Open(file)) {
    std::error_code notOurs;  // ignore this error, as the file may belong to another user
    fs::last_write_time(file, fs::file_time_type::clock::now(), notOurs);
  } else {  // missing or damaged
    Product product;
    job.make(product);
    if (!product.Write(file))
      throw std::runtime_error(folder + ": can't be written: " + std::strerror(errno));
  }
  return file;
}

std::unique_ptr<Engine::BundleFile> Store::Get(const Job& job) {
  std::string fault;
  auto product = Engine::BundleFile::Open(File(job), &fault);
  if (!product) throw std::runtime_error(fault);
  return product;
}

void Store::Forget(std::chrono::seconds age) {
  const auto oldest = fs::file_time_type::clock::now() - age;
  for (const auto& entry : fs::directory_iterator(folder))
    if (!used.contains(entry.path().filename()) && entry.last_write_time() <= oldest) fs::remove(entry);
}

}  // namespace Pack
