// How long the aim line is, and how it looks for each kind of bubble.
#pragma once
#include "engine/render/material.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

class AimLineConfiguration : public Engine::Resource {
 public:
  struct AimLineSetup {
    static void Describe(Engine::Description<AimLineSetup>& d);
    BubbleType typeWhenThisAimLineIsShown = BubbleType::None;  // None: for types without an entry
    Engine::Asset<Engine::Material> materialToUse;
  };
  static void Describe(Engine::Description<AimLineConfiguration>& d);

  /// Copies the materials, because their colour changes during a level.
  void Init() {
    cachedSetup = setup;
    for (AimLineSetup& entry : cachedSetup)
      if (entry.materialToUse) entry.materialToUse = entry.materialToUse->Clone();
  }
  /// Returns null if no entry fits the type.
  Engine::Asset<Engine::Material> MaterialFor(BubbleType type) const {
    for (BubbleType wanted : {type, BubbleType::None})
      for (const AimLineSetup& entry : cachedSetup)
        if (entry.typeWhenThisAimLineIsShown == wanted) return entry.materialToUse;
    return nullptr;
  }
  /// Radius of the circle that is swept along the line. It equals the shot's radius, so that the line shows
  /// the true path.
  float AimLineBoxCastWidth() const { return aimLineBoxCastWidth; }
  float AimLineBounceLength() const { return aimLineBounceLength; }
  bool HasExtendedAimLine(BubbleType type) const {
    return std::find(bubblesWithExtendedAimLine.begin(), bubblesWithExtendedAimLine.end(), type) !=
           bubblesWithExtendedAimLine.end();
  }

 private:
  std::vector<AimLineSetup> setup, cachedSetup;
  float aimLineBoxCastWidth = 0.25f, aimLineBounceLength = 2;
  std::vector<BubbleType> bubblesWithExtendedAimLine;
};

}  // namespace QIV::Gameplay
