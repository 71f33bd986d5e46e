/*
 * Keeps the player's settings as one flat JSON object in memory and mirrors it to a file in the
 * data folder. The first read or change of a setting loads the file; later ones work on memory
 * alone. Changes set a flag, and the two save functions write the whole object when they find it
 * set. Neither of them loads the file, so saving before any setting was used does nothing.
 */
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

class SettingsFile {
 public:
  void Load() {
    if (!path.empty()) return;
    path = Files::DataFolder() + "/settings.json";
    if (!Files::Exists(path) || Read(path)) return;
    // On success this also fills `values`, which Text() turns into the new file below.
    const bool hasOlderCopy = Read(Files::OlderCopy(path));
    Log::Error("can't read the settings in " + path + ", so the file is renamed to " + path + ".broken" +
               (hasOlderCopy ? " and replaced by the previous version" : ""));
    // Without this step, the next write would keep the damaged file as the older copy, in place of
    // the good one.
    Files::Rename(path, path + ".broken");
    if (hasOlderCopy) Files::WriteKeepingOlderCopy(path, Text());
  }

  bool Save() {
    // A write can still fail after it has returned true. If any write has failed, saves the settings again.
    const bool mayBeLost = !path.empty() && Files::HasFailedToSave();
    if (!isChanged && !mayBeLost) return true;
    // Otherwise an open Transaction would hold the settings back, and discard them if it isn't
    // committed.
    const Files::BypassTransaction bypassTransaction;
    isChanged = false;
    framesHeldBack = 0;
    const bool written = Files::WriteKeepingOlderCopy(path, Text());
    saved = Files::WhenSaved();
    return written;
  }
  /// While the disk is busy with the last save, holds changes back for some frames, to save them together.
  void SaveUnlessBusy() {
    if (!isChanged) return;
    const bool isBusy = saved.valid() && saved.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    // The counter only grows in calls that find the disk busy: nine are held back, the tenth saves
    // anyway.
    if (!isBusy || ++framesHeldBack == maxFramesHeldBack) Save();
  }

  Value values = Value::object();
  bool isChanged = false;

 private:
  bool Read(const std::string& file) {
    // With exceptions off, malformed text gives a discarded value, which isn't an object. On
    // failure, `values` stays as it was.
    Value newValues = Value::parse(Files::Read(file).value_or(""), nullptr, false);
    if (!newValues.is_object() ||
        std::any_of(newValues.begin(), newValues.end(), std::mem_fn(&Value::is_structured)))
      return false;
    values = std::move(newValues);
    return true;
  }
  std::string Text() const { return values.dump(2, ' ', false, Value::error_handler_t::replace); }

  static constexpr int maxFramesHeldBack = 10;  // few, as unsaved changes are lost if the game is killed
  std::string path;
  int framesHeldBack = 0;
  std::shared_future<void> saved;
};

SettingsFile& LoadedSettings() {
  SettingsFile& settings = State::Get<SettingsFile>();
  settings.Load();
  return settings;
}

const Value* FindValue(std::string_view key) {
  const Value& values = LoadedSettings().values;
  const auto found = values.find(key);
  return found == values.end() ? nullptr : &*found;
}

void SetValue(std::string_view key, Value value) {
  SettingsFile& settings = LoadedSettings();
  // A new key starts as null, which differs from any number or text, so its first value counts as
  // a change.
  Value& old = settings.values[std::string(key)];
  // JSON numbers compare by value, so 1 equals 1.0. The type check lets SetFloat replace a stored
  // integer 1, which Float() would ignore.
  if (old == value && old.is_number_float() == value.is_number_float()) return;
  old = std::move(value);
  settings.isChanged = true;
}
}  // namespace

std::int64_t Settings::Int(std::string_view key, std::int64_t defaultValue) {
  const Value* value = FindValue(key);
  return value && value->is_number_integer() ? value->get<std::int64_t>() : defaultValue;
}

float Settings::Float(std::string_view key, float defaultValue) {
  const Value* value = FindValue(key);
  return value && value->is_number_float() ? value->get<float>() : defaultValue;
}

std::string Settings::Text(std::string_view key, std::string_view defaultValue) {
  const Value* value = FindValue(key);
  return value && value->is_string() ? value->get<std::string>() : std::string(defaultValue);
}

void Settings::SetInt(std::string_view key, std::int64_t value) { SetValue(key, value); }
void Settings::SetFloat(std::string_view key, float value) { SetValue(key, value); }
void Settings::SetText(std::string_view key, std::string_view value) { SetValue(key, value); }
bool Settings::Has(std::string_view key) { return FindValue(key); }

void Settings::Delete(std::string_view key) {
  SettingsFile& settings = LoadedSettings();
  const auto found = settings.values.find(key);
  if (found == settings.values.end()) return;
  settings.values.erase(found);
  settings.isChanged = true;
}

bool Settings::Save() { return State::Get<SettingsFile>().Save(); }
void Settings::SaveUnlessBusy() { State::Get<SettingsFile>().SaveUnlessBusy(); }

}  // namespace Engine
