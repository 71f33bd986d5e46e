/*
 * Finds a bubble's colour through its coloured interface, if it has one.
 */
#include "game/gameplay/contracts/i_bubble.h"

#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay {

Engine::Colour ColourOf(const IBasicBubbleInfo& bubble, Engine::Colour otherwise) {
  // A static_cast can't go down from a virtual base such as IBasicBubbleInfo.
  const auto* coloured = dynamic_cast<const IColoredBubble*>(&bubble);
  return coloured ? BubbleColorExtension::ToColor(coloured->Color()) : otherwise;
}

}  // namespace QIV::Gameplay
