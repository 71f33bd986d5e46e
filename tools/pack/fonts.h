// Packs fonts: glyphs as distance fields, and the kerning of pairs. The file fonts.tree describes each font:
//   Quicksand characters=[20-7e a0-17f] spread=0.14
//     truetype/quicksand/Quicksand-Bold.ttf package=fonts-quicksand
//     truetype/noto/NotoSans-Bold.ttf package=fonts-noto-core thinner=0.02
// Fonts have these characters and all others in the game's texts, each from the first file that has it.
// "spread" is how far a distance field extends beyond its letter, as a fraction of the font size.
// "thinner" moves the outline inwards by this fraction of the font size, for letters that are too bold.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Returns a job for each font that fonts.tree describes.
std::vector<Job> PlanFonts(const Source& source, const Content& content);

}  // namespace Pack
