// Returns the translated text for a value of an enumeration.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/util/enum_service.h"
#include "game/util/string_builder.h"

namespace Vexo {

class ILocalisationService {
 public:
  virtual ~ILocalisationService() = default;

  /// Returns the text for a value. For example, ItemType::Coins has the term "ItemType/Coins".
  template <Engine::Named Term>
  const std::string& Translate(Term termId) const {
    return Find(Engine::TypeName<Term>(), EnumService::ToName(termId));
  }
  /// Writes the term's text into `text`, with up to four arguments in place of {0} to {3}.
  template <Engine::Named Term, class... Arguments>
  std::string_view Translate(Term termId, GCFree::Strings::StringBuilder& text,
                             const Arguments&... arguments) const {
    return text.OverwriteWithFormat(Translate(termId), arguments...).ToString();
  }

 protected:
  virtual const std::string& Find(std::string_view category, std::string_view term) const = 0;
};

class LocalisationService : public SceneBehaviour, public ILocalisationService {
 public:
  static void Describe(Engine::Description<LocalisationService>& d) { d.Base<SceneBehaviour>(); }

 protected:
  void Started() override;
  const std::string& Find(std::string_view category, std::string_view term) const override;
};

}  // namespace Vexo
