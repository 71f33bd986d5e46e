// The themes of collection events. Title data, term categories and theme assets use the same names.
#pragma once
#include "engine/describe/description.h"

namespace QIV::Metagame {

enum class CollectionEventThemeId : std::int32_t { None, Default, Donut, Halloween, Cloud, Picnic, Beach };
Engine::Enum<CollectionEventThemeId::None, CollectionEventThemeId::Beach> Names(CollectionEventThemeId);

}  // namespace QIV::Metagame
