// The templates in game/islands/ that every made scene is put together from.
#pragma once
#include <map>

#include "pack/islands/island.h"

namespace Pack::Islands {

class Templates {
 public:
  explicit Templates(const Bundle& game);

  /// " +Class fields" when the template has that behaviour somewhere, else nothing: what differs from one
  /// object to the next is filled in for the behaviours that are there.
  std::string Fill(std::string_view name, const std::string& behaviour, const std::string& fields) const;
  /// That of its kind, or the one that its from= names, which must be made from that.
  std::string OfUpgrade(const Upgrade& upgrade) const;
  /// Changes when Fill would answer otherwise.
  std::string Key() const;

  /// The machines have the triggers and events that the behaviours rely on, and the camera stays long enough
  /// for their clips. Throws "file:line: what is wrong".
  void Check() const;

 private:
  const Model::Line& File(std::string_view name) const;
  /// "Upgrade" when its object is made from=islands/Upgrade.
  static std::string Original(const Model::Line& file);
  std::map<std::string, Model::Line, std::less<>> files;
};

/// As content writes them, to a thousandth.
std::string Figure(float number);
std::string Figures(Model::Vec3 vector);
std::string Hex(Model::Vec3 colour);

}  // namespace Pack::Islands
