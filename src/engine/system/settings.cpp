#include "engine/system/settings.h"

#include <nlohmann/json.hpp>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/files.h"

namespace Engine {

namespace {
using Value = nlohmann::json;

struct Stored {
  Stored() {
    const auto text = Files::Read(path);
    if (!text) return;
    values = Value::parse(*text, nullptr, false);
    if (values.is_object()) return;
    Log::Error(path + " is no settings file; it is kept as " + path + ".broken");
    Files::Write(path + ".broken", *text);
    values = Value::object();
  }
  std::string path = Files::DataFolder() + "/settings.json";
  Value values = Value::object();
  bool changed = false, failed = false;  // since the last attempt to write; at it
};
Stored& Kept() { return State::Part<Stored>(); }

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

bool Settings::Save() {
  Stored& kept = Kept();
  if (!kept.changed && !kept.failed) return true;
  kept.changed = false;
  kept.failed = !Files::Write(kept.path, kept.values.dump(2, ' ', false, Value::error_handler_t::replace));
  return !kept.failed;
}

void Settings::EndFrame() {
  if (Kept().changed) Save();
}

}  // namespace Engine
