// Reports labels whose term is missing. They would be empty, and only players would notice.
#include "engine/scene/content_check.h"
#include "engine/text/terms.h"
#include "engine/ui/text.h"

namespace Engine {

namespace {

void CheckLabelTerms(SceneObject& object, const ContentCheck::Report& report) {
  for (auto& behaviour : object.Behaviours())
    if (const auto* text = dynamic_cast<Text*>(behaviour.get()))
      if (!text->Key().empty() && Terms::Get(text->Key()).empty())
        report(text->LogName() + ": there is no term \"" + text->Key() + '"');
  for (auto& child : object.Children()) CheckLabelTerms(*child, report);
}

const ContentCheck labelTermCheck(&CheckLabelTerms);

}  // namespace

}  // namespace Engine
