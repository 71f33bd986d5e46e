// What the packer's tests share.
#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>

#include "engine/assets/bundle_file.h"
#include "pack/packer.h"
#include "pack/read_file.h"

using Files = std::map<std::string, std::string>;

/// A folder of its own with a small content/.
class Packer : public testing::Test {
 protected:
  // Google Test builds a new fixture for each test, so no test sees another's files. mkdtemp
  // overwrites the X's in place, which is why pattern is a mutable string.
  Packer() {
    std::string pattern = testing::TempDir() + "packXXXXXX";
    folder = mkdtemp(pattern.data());
    options.content = folder + "/content";
    options.assets = folder + "/assets";
    options.work = folder + "/work";
  }
  ~Packer() override { std::filesystem::remove_all(folder); }

  // Replaces files that exist and leaves the others alone, so a test can call it again to change
  // one file between two runs.
  void Write(const Files& files) const {
    for (const auto& [name, text] : files) {
      const std::filesystem::path file = folder + "/content/" + name;
      std::filesystem::create_directories(file.parent_path());
      std::ofstream(file) << text;
    }
  }
  void Remove(const Files& files) const {
    for (const auto& [name, text] : files) std::filesystem::remove(folder + "/content/" + name);
  }
  /// Packs, and returns all mistakes, with paths relative to the folder.
  std::string Pack() const {
    const Pack::Outcome outcome = Pack::Run(options);
    std::string all;
    for (std::string mistake : outcome.mistakes) {
      // Erases each occurrence, as one message can name several files: "<folder>/content/a.svg"
      // becomes "content/a.svg".
      for (std::size_t at; (at = mistake.find(folder + '/')) != mistake.npos;)
        mistake.erase(at, folder.size() + 1);
      all += mistake + '\n';
    }
    // A run can fail without naming a mistake, for example when a checker rejects it. Without this
    // word, that would look like success, which is the empty string.
    if (all.empty() && !outcome.passed) all = "refused";
    return all;
  }
  std::string Packed(const std::string& name) const { return Pack::ReadFile(options.assets + '/' + name); }
  std::unique_ptr<Engine::BundleFile> Open(const std::string& name = "android/game") const {
    return Engine::BundleFile::Open(options.assets + '/' + name);
  }

  std::string folder;
  Pack::Options options;
};
