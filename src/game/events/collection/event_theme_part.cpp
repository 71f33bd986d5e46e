#include "game/events/collection/event_theme_part.h"

#include <algorithm>

#include "engine/base/log.h"

namespace com::kvib::qiv::data {

namespace {

std::vector<std::string_view> NamesOfRow(const EventThemePart::Row& row) {
  std::vector<std::string_view> names;
  for (std::size_t from = 0; from < row.names.size();) {
    const std::size_t to = std::min(row.names.find(' ', from), row.names.size());
    names.push_back(row.names.substr(from, to - from));
    from = to + 1;
  }
  return names;
}

template <class V>
const V* FindThemeValue(const std::vector<std::pair<std::string, V>>& values, std::string_view name) {
  for (const auto& [key, value] : values)
    if (key == name) return &value;
  return nullptr;
}

std::string NoSuchThemeValue(std::string_view kind, std::string_view name) {
  return "this part of an event theme has no " + std::string(kind) + " named " + std::string(name);
}

}  // namespace

void EventThemeSheet::Describe(Engine::Description<EventThemeSheet>& d) {
  using S = EventThemeSheet;
  d.Fields<&S::pictures, &S::ink, &S::quiet, &S::edge, &S::deep, &S::frame, &S::soft, &S::accent, &S::glow>();
}

void EventThemePart::Describe(Engine::Description<EventThemePart>& d) {
  d.Fields<&EventThemePart::sprites, &EventThemePart::colours>();
}

void EventThemePart::Complete(std::span<const Row> table, const EventThemeSheet& sheet) {
  rows = table;
  for (const auto& [name, sprite] : sprites)
    if (!Lists(Row::Kind::Sprite, name)) throw std::runtime_error(NoSuchThemeValue("sprite", name));
  for (const auto& [name, colour] : colours)
    if (!Lists(Row::Kind::Colour, name)) throw std::runtime_error(NoSuchThemeValue("colour", name));

  for (const Row& row : rows) {
    for (const std::string_view name : NamesOfRow(row)) {
      if (!row.sprite.empty() && !FindThemeValue(sprites, name)) {
        const bool shared = row.sprite.find('/') != std::string_view::npos;
        const std::string path = (shared ? "" : sheet.pictures + '/') + std::string(row.sprite);
        if (!sprites.emplace_back(name, Engine::Load<Engine::Sprite>(path)).second)
          throw std::runtime_error("missing sprite " + path);
      }
      if ((row.fromSheet || row.colour) && !FindThemeValue(colours, name))
        colours.emplace_back(name, row.fromSheet ? sheet.*row.fromSheet : *row.colour);
    }
  }
}

Engine::Asset<Engine::Sprite> EventThemePart::Sprite(std::string_view name) const {
  if (const auto* sprite = FindThemeValue(sprites, name)) return *sprite;
  if (!Lists(Row::Kind::Sprite, name)) Engine::Log::Error(NoSuchThemeValue("sprite", name));
  return {};
}

bool EventThemePart::OmitsSprite(std::string_view name) const {
  const auto* sprite = FindThemeValue(sprites, name);
  return sprite && !*sprite;
}

std::optional<Engine::Colour> EventThemePart::Colour(std::string_view name) const {
  if (const auto* colour = FindThemeValue(colours, name)) return *colour;
  if (!Lists(Row::Kind::Colour, name)) Engine::Log::Error(NoSuchThemeValue("colour", name));
  return {};
}

bool EventThemePart::Lists(Row::Kind kind, std::string_view name) const {
  return std::ranges::any_of(rows, [&](const Row& row) {
    return row.kind == kind && std::ranges::count(NamesOfRow(row), name) > 0;
  });
}

}  // namespace com::kvib::qiv::data
