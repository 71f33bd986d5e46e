// Keeps the packer's products on the disk, so that the next run only makes what has changed.
#pragma once
#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "engine/assets/bundle_file.h"

namespace Pack {

/// The digest of several texts; ("ab", "c") and ("a", "bc") differ.
std::string Digest(const std::vector<std::string_view>& parts);

/// Collects what a job makes.
class Product {
 public:
  void Add(std::string path, Engine::AssetKind kind, std::vector<std::byte> data, std::string source = {});
  /// Adds everything from the product of another job.
  void Add(std::unique_ptr<Engine::BundleFile> part);
  /// Doesn't copy the data, so the data must live until Write() returns.
  void AddBorrowed(std::string path, Engine::AssetKind kind, Engine::Bytes data, std::string source = {}) {
    writer.Add(std::move(path), std::move(source), kind, data);
  }
  bool Write(const std::string& file) { return writer.Write(file); }

 private:
  std::deque<std::vector<std::byte>> ownData;  // a deque, as its items must stay where they are
  std::vector<std::unique_ptr<Engine::BundleFile>> parts;
  Engine::BundleWriter writer;
};

/// Makes a product. `key` is a digest of everything that the product depends on.
struct Job {
  std::string key;
  std::function<void(Product&)> make;
};

/// Keeps the products of jobs as files in a folder. May be used from any thread.
class Store {
 public:
  explicit Store(std::string folder);

  /// Returns the path of the job's product, which is made now if it isn't stored. Throws what the job throws.
  std::string GetOrMakeFile(const Job& job);
  std::unique_ptr<Engine::BundleFile> GetOrMakeProduct(const Job& job);
  /// Protects the job's product from DeleteUnused().
  void MarkUsed(const Job& job);
  /// Removes the products that this run hasn't used, unless another run has used them within `age`.
  void DeleteUnused(std::chrono::seconds age);

 private:
  static std::string FileName(const Job& job);

  std::string folder;
  std::mutex mutex;
  std::set<std::string> used;  // names of files
};

}  // namespace Pack
