// What an embedded service remembers about one profile, in a JSON file of the data folder.
#pragma once
#include "engine/base/log.h"
#include "engine/describe/description.h"
#include "engine/system/files.h"

namespace Platform {

/// The type `Record` needs a Describe function.
template <class Record>
class StoredRecord {
 public:
  /// Begins with a new record if the file is missing or damaged.
  explicit StoredRecord(const std::string& fileName) : path(Engine::Files::DataFolder() + '/' + fileName) {
    try {
      if (const auto text = Engine::Files::Read(path)) Engine::FromJsonText(record, *text);
    } catch (const std::exception& error) {
      Engine::Log::Warning(fileName + " can't be read, so an empty record replaces it: " + error.what());
      record = {};
    }
  }
  Record* operator->() { return &record; }
  const Record* operator->() const { return &record; }
  /// Returns false if the write fails. Bypasses an open Files::Transaction: discarding it must not undo
  /// orders that the player has paid for.
  bool Save() {
    const Engine::Files::BypassTransaction past;
    return Engine::Files::Write(path, Engine::ToJsonText(record));
  }

 private:
  std::string path;
  Record record{};
};

}  // namespace Platform
