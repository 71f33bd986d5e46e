// One part of a collection event's theme: the named sprites, colours and text materials of one screen.
#pragma once
#include <optional>
#include <span>

#include "engine/render/sprite.h"

namespace com::kvib::qiv::data {

/// The few lines that a theme is written in. All parts take their values from it.
struct EventThemeSheet {
  static void Describe(Engine::Description<EventThemeSheet>& d);

  std::string pictures;  // the folder of its sprites
  Engine::Colour ink;    // text on paper
  Engine::Colour quiet;  // second text on paper
  Engine::Colour edge;   // round the letters on the ribbon
  Engine::Colour deep;   // the darkest tone of the frame
  Engine::Colour frame;
  Engine::Colour soft;    // plates on paper
  Engine::Colour accent;  // the bar's fill
  Engine::Colour glow;
};

/// A text material is the colour of the edge round the letters. Content may replace any value:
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
    std::string_view sprite = {};  // a path; without a folder, in that of the sheet
    Engine::Colour EventThemeSheet::*fromSheet = nullptr;
    std::optional<Engine::Colour> colour = {};
  };
  static void Describe(Engine::Description<EventThemePart>& d);

  /// Gives each name of the table that content has left out its default. Throws when content has set a name
  /// that the table lacks, or when a sprite is missing.
  void Complete(std::span<const Row> table, const EventThemeSheet& sheet);

  /// None when the theme leaves it to the screen; also, with an error in the log, when the part has no such
  /// name.
  Engine::Asset<Engine::Sprite> Sprite(std::string_view name) const;
  /// Content wants no sprite there: `sprites HeaderBackground=`.
  bool OmitsSprite(std::string_view name) const;
  std::optional<Engine::Colour> Colour(std::string_view name) const;

 private:
  bool Lists(Row::Kind kind, std::string_view name) const;

  std::span<const Row> rows;
  std::vector<std::pair<std::string, Engine::Asset<Engine::Sprite>>> sprites;
  std::vector<std::pair<std::string, Engine::Colour>> colours;
};

}  // namespace com::kvib::qiv::data

namespace QIV {
using com::kvib::qiv::data::EventThemePart;
}
