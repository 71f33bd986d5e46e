#include "game/debug/rack_drawing.h"

#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/level/gameplay_service.h"

namespace QIV::Debug {

using namespace Gameplay;

/// Returns "." for an empty field, the number of its colour for a plain bubble, and "t" with the number of
/// its type for any other bubble. A large bubble has proxies in all but one of its fields. They are drawn as
/// "+".
static std::string DrawField(const RackHexField& field, const BubbleColorTypeConverter& converter) {
  const IBubble* bubble = field.CurrentBubble();
  if (!bubble) return ".";
  if (bubble->IsProxy()) return "+";
  const BubbleType type = bubble->Type();
  if (BubbleTypeExtension::IsBasicColoredType(type))
    return std::to_string(static_cast<int>(converter.Convert(type)));
  return 't' + std::to_string(static_cast<int>(type));
}

std::string DrawRow(GameplayService& level, int row) {
  std::string text;
  for (int column = 0; const RackHexField* field = level.Rack().Item(column, row); ++column)
    text += (column ? " " : "") + DrawField(*field, level.ColorTypeConverter());
  return text;
}

std::string DrawRack(GameplayService& level) {
  std::string text;
  for (int row = 0; row <= level.Rack().LowestNotEmptyRow(); ++row) text += DrawRow(level, row) + '\n';
  return text;
}

}  // namespace QIV::Debug
