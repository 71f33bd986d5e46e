/*
 * Holds the sprites and colours of one part of an event theme as lists of named values, and fills
 * the gaps from a table of defaults. AddDefaults() first checks the names that are already set
 * against the table, then adds an entry for each name that has a default but no value yet.
 * Sprite() and Colour() read these lists, and use the table only to tell a name without a value
 * from an unknown one, which they log.
 */
#include "game/events/collection/event_theme_part.h"

#include <algorithm>

#include "engine/base/log.h"

namespace com::kvib::qiv::data {

namespace {

// The words are views into `text`, so its characters must outlive them. "ink edge" gives "ink" (0
// to 3) and "edge" (4 to 8). Two blanks in a row give an empty word.
std::vector<std::string_view> SplitAtBlanks(std::string_view text) {
  std::vector<std::string_view> words;
  for (std::size_t start = 0; start < text.size();) {
    const std::size_t end = std::min(text.find(' ', start), text.size());
    words.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  return words;
}

// Null means that there is no entry, which differs from an entry with an empty value. Adding to
// `values` can invalidate the pointer.
template <class V>
const V* FindThemeValue(const std::vector<std::pair<std::string, V>>& values, std::string_view name) {
  for (const auto& [valueName, value] : values)
    if (valueName == name) return &value;
  return nullptr;
}

std::string UnknownNameMessage(std::string_view kind, std::string_view name) {
  return "this part of an event theme has no " + std::string(kind) + " named " + std::string(name);
}

/// `name` is a path, or the name of a sprite in the theme's own folder.
Engine::Asset<Engine::Sprite> LoadDefaultSprite(std::string_view name, const EventThemeDefaults& defaults) {
  const bool isPath = name.find('/') != name.npos;
  const std::string path = isPath ? std::string(name) : (defaults.pictures + '/').append(name);
  auto sprite = Engine::Load<Engine::Sprite>(path);
  if (!sprite) throw std::runtime_error("missing sprite " + path);
  return sprite;
}

}  // namespace

void EventThemeDefaults::Describe(Engine::Description<EventThemeDefaults>& d) {
  using T = EventThemeDefaults;
  d.Fields<&T::pictures, &T::ink, &T::quiet, &T::edge, &T::deep, &T::frame, &T::soft, &T::accent, &T::glow>();
}

void EventThemePart::Describe(Engine::Description<EventThemePart>& d) {
  d.Fields<&EventThemePart::sprites, &EventThemePart::colours>();
}

void EventThemePart::AddDefaults(std::span<const Row> table, const EventThemeDefaults& defaults) {
  // Must come before CheckNames(), because HasName() searches `rows`.
  rows = table;
  CheckNames();
  for (const Row& row : rows) {
    for (const std::string_view name : SplitAtBlanks(row.names)) {
      // An entry without a sprite also counts as set, so it keeps the default out.
      if (!row.sprite.empty() && !FindThemeValue(sprites, name))
        sprites.emplace_back(name, LoadDefaultSprite(row.sprite, defaults));
      // `themeColour` says which member of `defaults` has the colour.
      if (row.themeColour && !FindThemeValue(colours, name))
        colours.emplace_back(name, defaults.*row.themeColour);
      // If a row has both colours, the theme colour wins, as its entry exists by now.
      if (row.colour && !FindThemeValue(colours, name)) colours.emplace_back(name, *row.colour);
    }
  }
}

/// Throws if content has set a name that this part of the theme doesn't have.
void EventThemePart::CheckNames() const {
  for (const auto& [name, sprite] : sprites)
    if (!HasName(Row::Kind::Sprite, name)) throw std::runtime_error(UnknownNameMessage("sprite", name));
  for (const auto& [name, colour] : colours)
    if (!HasName(Row::Kind::Colour, name)) throw std::runtime_error(UnknownNameMessage("colour", name));
}

Engine::Asset<Engine::Sprite> EventThemePart::Sprite(std::string_view name) const {
  if (const auto* sprite = FindThemeValue(sprites, name)) return *sprite;
  if (!HasName(Row::Kind::Sprite, name)) Engine::Log::Error(UnknownNameMessage("sprite", name));
  return {};
}

// True only if the name has an entry that holds no sprite. Sprite() returns an empty asset for a
// missing entry too, so it can't tell the two apart.
bool EventThemePart::OmitsSprite(std::string_view name) const {
  const auto* sprite = FindThemeValue(sprites, name);
  return sprite && !*sprite;
}

std::optional<Engine::Colour> EventThemePart::Colour(std::string_view name) const {
  if (const auto* colour = FindThemeValue(colours, name)) return *colour;
  if (!HasName(Row::Kind::Colour, name)) Engine::Log::Error(UnknownNameMessage("colour", name));
  return {};
}

/// Whether the table that was passed to AddDefaults() has this name.
bool EventThemePart::HasName(Row::Kind kind, std::string_view name) const {
  return std::ranges::any_of(rows, [&](const Row& row) {
    return row.kind == kind && std::ranges::count(SplitAtBlanks(row.names), name) > 0;
  });
}

}  // namespace com::kvib::qiv::data
