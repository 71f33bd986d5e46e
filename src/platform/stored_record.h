// What an embedded service remembers of one profile: a described record in a JSON file of the data folder.
#pragma once
#include "engine/base/log.h"
#include "engine/describe/description.h"
#include "engine/system/files.h"

namespace Platform {

template <class Record>
class StoredRecord {
 public:
  /// A file that is missing or damaged gives a new record.
  explicit StoredRecord(const std::string& fileName) : path(Engine::Files::DataFolder() + '/' + fileName) {
    try {
      if (const auto text = Engine::Files::Read(path)) Engine::FromJsonText(record, *text);
    } catch (const std::exception& error) {
      Engine::Log::Warning(fileName + " can't be read and is begun anew: " + error.what());
      record = {};
    }
  }
  Record* operator->() { return &record; }
  const Record* operator->() const { return &record; }
  /// It takes no part in a Files::Transaction, which may be undone: a store, say, doesn't forget an order
  /// when the game forgets a change of account.
  bool Save() {
    const Engine::Files::PastTransaction past;
    return Engine::Files::Write(path, Engine::ToJsonText(record));
  }

 private:
  std::string path;
  Record record{};
};

}  // namespace Platform
