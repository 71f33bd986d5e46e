// One part of a collection event's theme: the named sprites, colours and text materials of one screen.
#pragma once
#include <optional>
#include <span>

#include "engine/render/sprite.h"

namespace com::kvib::qiv::data {

/// The default colours and sprites of an event theme. Each screen can replace them.
struct EventThemeDefaults {
  static void Describe(Engine::Description<EventThemeDefaults>& d);

  std::string pictures;  // the folder of the theme's sprites
  Engine::Colour ink;    // text on a light background
  Engine::Colour quiet;  // secondary text on a light background
  Engine::Colour edge;   // outline of letters on the ribbon
  Engine::Colour deep;   // the darkest tone of the frame
  Engine::Colour frame;
  Engine::Colour soft;    // pale panels inside a screen
  Engine::Colour accent;  // the progress bar's fill
  Engine::Colour glow;
};

/// The sprites and colours of one screen in an event theme. A name with "Material" stands for the colour of a
/// text's outline. Content can replace the default values:
///
///   welcomeScreen
///     sprites ForegroundImage=events/donut/tray
///     colours TimerBoxColor=#5a2a1c
class EventThemePart {
 public:
  /// Values of one kind that have the same default. `names` are separated by blanks.
  struct Row {
    enum class Kind { Sprite, Colour };
    Kind kind;
    std::string_view names;
    std::string_view sprite = {};  // a path, or the name of a sprite in the theme's folder
    // At most one of these is set: a colour that differs from theme to theme, or a fixed one.
    Engine::Colour EventThemeDefaults::*themeColour = nullptr;
    std::optional<Engine::Colour> colour = {};
  };
  static void Describe(Engine::Description<EventThemePart>& d);

  /// Adds the table's defaults for names that content has not set. Throws when content has set a name that
  /// the table lacks, or when a sprite is missing.
  void AddDefaults(std::span<const Row> table, const EventThemeDefaults& defaults);

  /// Returns null if the theme doesn't have the sprite. Logs an error if `name` isn't in the table that was
  /// passed to AddDefaults().
  Engine::Asset<Engine::Sprite> Sprite(std::string_view name) const;
  /// Whether content sets this sprite to nothing, as in `sprites HeaderBackground=`.
  bool OmitsSprite(std::string_view name) const;
  std::optional<Engine::Colour> Colour(std::string_view name) const;

 private:
  void CheckNames() const;
  bool HasName(Row::Kind kind, std::string_view name) const;

  std::span<const Row> rows;
  std::vector<std::pair<std::string, Engine::Asset<Engine::Sprite>>> sprites;
  std::vector<std::pair<std::string, Engine::Colour>> colours;
};

}  // namespace com::kvib::qiv::data

namespace QIV {
using com::kvib::qiv::data::EventThemePart;
}
