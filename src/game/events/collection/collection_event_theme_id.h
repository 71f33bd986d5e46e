// The themes of collection events. Their names are those in the title data, of the term categories and of the
// theme assets.
#pragma once
#include "engine/describe/description.h"

namespace QIV::Metagame {

enum class CollectionEventThemeId : std::int32_t { None, Default, Donut, Halloween, Cloud, Picnic, Beach };
Engine::Enum<CollectionEventThemeId::None, CollectionEventThemeId::Beach> Names(CollectionEventThemeId);

}  // namespace QIV::Metagame
