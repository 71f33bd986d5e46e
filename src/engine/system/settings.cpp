#include "engine/system/settings.h"

#include <algorithm>
#include <chrono>
#include <nlohmann/json.hpp>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/files.h"

namespace Engine {

namespace {
using Value = nlohmann::json;

class Stored {
 public:
  void Load() {
    if (!path.empty()) return;
    path = Files::DataFolder() + "/settings.json";
    if (!Files::Exists(path) || Read(path)) return;
    const bool older = Read(Files::OlderCopy(path));
    Log::Error("can't read the settings in " + path + ", so the file is renamed to " + path + ".broken" +
               (older ? " and replaced by the previous version" : ""));
    Files::Rename(path, path + ".broken");
    if (older) Files::WriteKeepingOlderCopy(path, Text());
  }

  bool Save() {
    // A write can still fail after it has returned true. If any write has failed, saves the settings again.
    const bool mayBeLost = !path.empty() && Files::HasFailedToSave();
    if (!changed && !mayBeLost) return true;
    const Files::PastTransaction past;
    changed = false;
    framesHeldBack = 0;
    const bool written = Files::WriteKeepingOlderCopy(path, Text());
    saved = Files::Saved();
    return written;
  }
  /// While the disk is busy with the last save, holds changes back for some frames, to save them together.
  void SaveInTurn() {
    if (!changed) return;
    const bool busy = saved.valid() && saved.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    if (!busy || ++framesHeldBack == mostFramesHeldBack) Save();
  }

  Value values = Value::object();
  bool changed = false;

 private:
  bool Read(const std::string& file) {
    Value read = Value::parse(Files::Read(file).value_or(""), nullptr, false);
    if (!read.is_object() || std::any_of(read.begin(), read.end(), std::mem_fn(&Value::is_structured)))
      return false;
    values = std::move(read);
    return true;
  }
  std::string Text() const { return values.dump(2, ' ', false, Value::error_handler_t::replace); }

  static constexpr int mostFramesHeldBack = 10;  // few, as unsaved changes are lost if the game is killed
  std::string path;
  int framesHeldBack = 0;
  std::shared_future<void> saved;
};

Stored& Kept() {
  Stored& kept = State::Get<Stored>();
  kept.Load();
  return kept;
}

const Value* Find(std::string_view key) {
  const Value& values = Kept().values;
  const auto found = values.find(key);
  return found == values.end() ? nullptr : &*found;
}

void Set(std::string_view key, Value value) {
  Stored& kept = Kept();
  Value& old = kept.values[std::string(key)];
  if (old == value && old.is_number_float() == value.is_number_float()) return;
  old = std::move(value);
  kept.changed = true;
}
}  // namespace

std::int64_t Settings::Int(std::string_view key, std::int64_t otherwise) {
  const Value* value = Find(key);
  return value && value->is_number_integer() ? value->get<std::int64_t>() : otherwise;
}

float Settings::Float(std::string_view key, float otherwise) {
  const Value* value = Find(key);
  return value && value->is_number_float() ? value->get<float>() : otherwise;
}

std::string Settings::Text(std::string_view key, std::string_view otherwise) {
  const Value* value = Find(key);
  return value && value->is_string() ? value->get<std::string>() : std::string(otherwise);
}

void Settings::SetInt(std::string_view key, std::int64_t value) { Set(key, value); }
void Settings::SetFloat(std::string_view key, float value) { Set(key, value); }
void Settings::SetText(std::string_view key, std::string_view value) { Set(key, value); }
bool Settings::Has(std::string_view key) { return Find(key); }

void Settings::Delete(std::string_view key) {
  Stored& kept = Kept();
  const auto found = kept.values.find(key);
  if (found == kept.values.end()) return;
  kept.values.erase(found);
  kept.changed = true;
}

bool Settings::Save() { return State::Get<Stored>().Save(); }
void Settings::EndFrame() { State::Get<Stored>().SaveInTurn(); }

}  // namespace Engine
