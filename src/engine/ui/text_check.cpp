// Reports labels whose term is missing. They would be empty, and only players would notice.
#include "engine/scene/content_check.h"
#include "engine/text/terms.h"
#include "engine/ui/text.h"

namespace Engine {

namespace {

void CheckTexts(SceneObject& object, const ContentCheck::Tell& tell) {
  for (auto& behaviour : object.Behaviours())
    if (const auto* text = dynamic_cast<Text*>(behaviour.get()))
      if (!text->Key().empty() && Terms::Get(text->Key()).empty())
        tell(text->Where() + ": there is no term \"" + text->Key() + '"');
  for (auto& child : object.Children()) CheckTexts(*child, tell);
}

const ContentCheck check(&CheckTexts);

}  // namespace

}  // namespace Engine
