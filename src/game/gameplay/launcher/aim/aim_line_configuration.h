// How far the player sees where a shot will fly, and with which line.
#pragma once
#include "engine/render/material.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

class AimLineConfiguration : public Engine::Resource {
 public:
  struct AimLineSetup {
    static void Describe(Engine::Description<AimLineSetup>& d);
    BubbleType typeWhenThisAimLineIsShown = BubbleType::None;  // None: for all others
    Engine::Asset<Engine::Material> materialToUse;
  };
  static void Describe(Engine::Description<AimLineConfiguration>& d);

  /// Play colours copies, so that the materials of the content stay as they are.
  void Init() {
    cachedSetup = setup;
    for (AimLineSetup& entry : cachedSetup)
      if (entry.materialToUse) entry.materialToUse = entry.materialToUse->Clone();
  }
  /// None when there is neither an entry for the type nor one for all others.
  Engine::Asset<Engine::Material> MaterialFor(BubbleType type) const {
    for (BubbleType wanted : {type, BubbleType::None})
      for (const AimLineSetup& entry : cachedSetup)
        if (entry.typeWhenThisAimLineIsShown == wanted) return entry.materialToUse;
    return nullptr;
  }
  /// Radius of what is sent ahead; that of the shot, so that line and flight agree.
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
