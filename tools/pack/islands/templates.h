// The templates in game/islands/ that the islands' scenes are made from.
#pragma once
#include <map>

#include "pack/islands/island.h"

namespace Pack::Islands {

struct TemplateNeeds;

class Templates {
 public:
  explicit Templates(const Bundle& game);

  /// Returns text for a scene file, such as " +IslandUpgrade islandUpgradeId=major3". The text sets fields of
  /// a behaviour in a copy of the template `name`. Empty if the template doesn't have this behaviour.
  std::string BehaviourText(std::string_view name, const std::string& behaviour,
                            const std::string& fields) const;
  /// Returns the upgrade's own template, or else islands/Upgrade or islands/TintedUpgrade.
  std::string TemplateOf(const Upgrade& upgrade) const;
  /// Returns a text that changes whenever a result of BehaviourText() does. Job::key includes it, so that the
  /// islands are then packed again.
  std::string JobKey() const;

  /// Calls CheckTemplate() for each template on which the code relies, such as islands/Upgrade, and for those
  /// that copy it. Throws "file:line: what is wrong".
  void Check() const;

 private:
  const Model::TextLine& FileOf(std::string_view name) const;
  bool CopiesTemplate(std::string_view path, std::string_view base) const;
  const Model::TextLine* FindOwnOrInherited(const Model::TextLine& templateFile, std::string_view word) const;
  void CheckCamera(const Model::TextLine& templateFile, const Model::TextLine& clip,
                   const TemplateNeeds& needs) const;
  void CheckTemplate(const Model::TextLine& templateFile, const TemplateNeeds& needs) const;

  /// The lines of each file, by its name, such as "Upgrade" for islands/Upgrade.
  std::map<std::string, Model::TextLine, std::less<>> files;
};

/// These functions format values for content files: numbers with at most three decimals, colours as #rrggbb.
std::string ToText(float number);
std::string ToText(Model::Vec3 vector);
std::string ToHex(Model::Vec3 colour);

}  // namespace Pack::Islands
